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
#include "host/render/menu_picture.h"
#include "host/render/owned.h"
#include "host/render/resizable_picture.h"

namespace ivra {

class MenuPainter {
public:
    explicit MenuPainter(Drawing& drawing);

    // If the picture is null, nothing is drawn. Taking the same picture again costs nothing.
    void take(std::shared_ptr<const MenuPicture> picture);
    void draw();
    // Draws the menu into a new black picture instead of the window. The picture has no texture if there is
    // no menu.
    ResizablePicture draw_into_picture();

private:
    struct KeptTexture {
        std::shared_ptr<const MenuImage> image;
        Owned<HostTexture> texture;
    };
    struct Binding {
        HostTexture texture;
        HostSampler sampler;
    };

    HostTexture texture(const std::shared_ptr<const MenuImage>& image);
    void draw(const Area& viewport, const std::function<Area(const Area&)>& place);

    Drawing& drawing_;
    const Owned<HostProgram> program_;
    const Owned<HostBuffer> vertices_, indices_, block_;
    const Owned<HostSampler> samplers_[3];  // indexed by Filter
    std::vector<KeptTexture> textures_;
    std::vector<Binding> bindings_;  // indexed like MenuPicture::images
    std::shared_ptr<const MenuPicture> picture_;
};

}  // namespace ivra
