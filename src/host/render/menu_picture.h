// What the menu shows at one moment. It never changes after host/menu_kit has made it on the main thread, so
// MenuPainter can draw it on any Drawing, as often as needed.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <vector>

#include "host/render/drawing.h"
#include "host/render/image.h"
#include "host/render/placement.h"

namespace ivra {

// Letters, or a picture that a page shows. The image stays on the card as long as a page holds a pointer to
// it. So a page should keep its pointers to images that it will show again. To change an image, make a new
// one.
struct MenuImage {
    Image image;
    Filter filter = Filter::Linear;
};

struct MenuVertex {
    std::array<float, 2> place;  // pixels from the window's top left
    std::array<float, 2> texel;  // fractions of the image
    uint32_t colour;             // red in the lowest byte, then green, blue and alpha
};

struct MenuDraw {
    uint32_t image = 0;  // in MenuPicture::images
    Area clip;
    uint32_t first_index = 0, index_count = 0;
};

struct MenuPicture {
    WindowSize window;  // the size that the picture was made for
    std::vector<std::shared_ptr<const MenuImage>> images;
    std::vector<MenuVertex> vertices;
    std::vector<uint32_t> indices;  // three for each triangle
    std::vector<MenuDraw> draws;
};

}  // namespace ivra
