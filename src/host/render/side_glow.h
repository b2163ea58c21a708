// Fills the window around the game's picture with a soft light in the picture's own colours.
//
//     glow.prepare(picture, place, window);
//     drawing.begin_window_pass(...);
//     glow.draw(place, window);  // draws only around the picture
#pragma once

#include "host/render/board_picture.h"
#include "host/render/owned.h"
#include "host/render/placement.h"

namespace ivra {

class SideGlow {
public:
    explicit SideGlow(Drawing& drawing);

    void prepare(const PictureInfo& picture, const Area& place, const WindowSize& window);
    void draw(const Area& place, const WindowSize& window);

private:
    void draw_picture(HostTexture target, HostProgram program, HostTexture from);

    Drawing& drawing_;
    const Owned<HostProgram> near_means_, far_means_, sides_program_, show_program_;
    // near_ and far_ are tiny copies of the game's picture. sides_ holds the glow that is made from them.
    const Owned<HostTexture> near_, far_, sides_;
    const Owned<HostSampler> smooth_;
    const Owned<HostBuffer> block_;
};

}  // namespace ivra
