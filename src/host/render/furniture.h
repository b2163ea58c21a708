// What the window shows around the game's picture: a bezel, a glow in the picture's own colours, a light
// gun's border. All are drawn within a pass that draws into the window.
#pragma once

#include <cstdint>

#include "host/render/bezel.h"
#include "host/render/board_picture.h"
#include "host/render/drawing.h"
#include "host/render/placement.h"

namespace ivra {

class Furniture {
public:
    explicit Furniture(Drawing& drawing);
    ~Furniture();
    Furniture(const Furniture&) = delete;
    Furniture& operator=(const Furniture&) = delete;

    void set_bezel(const Image* image);  // between passes; none: takes it away

    // Computes the glow of this picture, before the window's pass.
    void prepare_glow(const PictureInfo& picture, const Area& place, const WindowSize& window);

    void draw_bezel(const WindowSize& window);
    void draw_glow(const Area& place, const WindowSize& window);  // as prepared; the picture is left free
    void draw_border(const Area& place, uint32_t thickness);      // within the area's edges

private:
    struct Glow;

    Drawing& drawing_;
};

}  // namespace ivra
