// What the menu shows at one moment. host/menu_kit makes it on the main thread and never changes it
// afterwards. So the drawing thread can safely draw it, as often as needed.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <vector>

#include "host/render/drawing.h"
#include "host/render/image.h"
#include "host/render/placement.h"

namespace ivra {

// A picture on a page, or the letters of a font. The image stays on the graphics card while a page holds a
// pointer to it, so keep the pointers to images that will be shown again. To change an image, make a new one.
struct MenuImage {
    Image image;
    Filter filter = Filter::Linear;
};

struct MenuVertex {
    std::array<float, 2> place;  // pixels from the window's top left
    std::array<float, 2> texel;  // position in the image, from 0 to 1
    uint32_t colour;             // red in the lowest byte, then green, blue and alpha
};

struct MenuDraw {
    uint32_t image = 0;  // index in MenuPicture::images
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
