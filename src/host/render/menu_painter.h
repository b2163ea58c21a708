// Draws the menu's pictures over whatever the window shows.
//
//     painter.take(picture);
//     drawing.begin_window_pass(...);
//     painter.draw();
#pragma once

#include <functional>
#include <memory>
#include <vector>

#include "host/render/board_picture.h"
#include "host/render/drawing.h"
#include "host/render/menu_picture.h"

namespace ivra {

class MenuPainter {
public:
    explicit MenuPainter(Drawing& drawing);
    ~MenuPainter();
    MenuPainter(const MenuPainter&) = delete;
    MenuPainter& operator=(const MenuPainter&) = delete;

    // None: nothing is drawn. The same one again costs nothing.
    void take(std::shared_ptr<const MenuPicture> picture);
    void draw();
    // The same on black in a picture of its own, which whoever asks forgets.
    PictureInfo draw_apart();

private:
    struct KeptTexture {
        std::shared_ptr<const MenuImage> image;
        HostTexture texture;
    };
    struct Binding {
        HostTexture texture;
        HostSampler sampler;
    };

    void forget_unused();
    HostTexture texture(const std::shared_ptr<const MenuImage>& image);
    void draw(const Area& viewport, const std::function<Area(const Area&)>& place);

    Drawing& drawing_;
    const HostProgram program_;
    const HostBuffer vertices_, indices_, block_;
    const HostSampler samplers_[3];  // by Filter
    std::vector<KeptTexture> textures_;
    std::vector<Binding> bindings_;  // of the picture's images, by their numbers
    std::shared_ptr<const MenuPicture> picture_;
};

}  // namespace ivra
