// Draws the menu's background: a blurred, dark copy of what the player saw before the menu opened. It fills
// the whole window.
//
//     backdrop.keep(picture);  // when the menu opens
//     backdrop.prepare(window);
//     drawing.begin_window_pass(...);
//     backdrop.draw();
#pragma once

#include "host/render/board_picture.h"
#include "host/render/drawing.h"
#include "host/render/owned.h"
#include "host/render/picture_scaler.h"
#include "host/render/placement.h"
#include "host/render/resizable_picture.h"

namespace ivra {

class Backdrop {
public:
    explicit Backdrop(Drawing& drawing);

    void keep(const PictureInfo& picture);  // if the picture has no texture, draw() does nothing
    void prepare(const WindowSize& window);
    void draw();

private:
    void blur(HostTexture from, HostProgram program, HostTexture to);

    Drawing& drawing_;
    const Owned<HostProgram> across_, down_, show_;
    const Owned<HostSampler> smooth_;
    const Owned<HostBuffer> block_;
    PictureScaler shrink_;
    ResizablePicture kept_, between_;  // small, blurred pictures
    bool is_empty_ = true;
};

}  // namespace ivra
