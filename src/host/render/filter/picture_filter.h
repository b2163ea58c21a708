// Shows the game's finished picture in the window, through the player's filter if there is one:
//
//     filter.set_preset(path);                // call this for every frame; only a change costs time
//     filter.show(picture, place, window);
//
// If the preset is broken or the card refuses it, PictureFilter prints one error line and shows the picture
// without a filter.
#pragma once

#include <memory>
#include <string>

#include "host/render/filter/passes.h"
#include "host/render/picture_scaler.h"

namespace ivra {

class PictureFilter {
public:
    explicit PictureFilter(Drawing& drawing) : drawing_(drawing), plain_(drawing) {}

    void set_preset(const std::string& path);  // empty: no filter
    // Draws the picture at `place`. The rest of the window becomes black.
    void show(const PictureInfo& picture, const Area& place, const WindowSize& window);

private:
    void tell();

    Drawing& drawing_;
    PictureScaler plain_;
    std::string preset_;  // remembered even if it was refused, so that it is not tried again in every frame
    std::unique_ptr<FilterPasses> passes_;
    bool is_logged_ = false;  // true if the log already says that the preset works
};

}  // namespace ivra
