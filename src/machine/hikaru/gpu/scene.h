// What the Hikaru hands to the renderer after each frame: a display list if one was finished, the two layers
// of plain pixels, the settings for combining the 3D picture with these layers, and what has changed in
// texture memory since the previous scene.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <vector>

#include "machine/board.h"
#include "machine/hikaru/gpu/display_list.h"

namespace ivra::hikaru {

// A layer as the display side's registers describe it at the end of a frame.
struct Layer {
    uint32_t x0 = 0, y0 = 0, x1 = 0, y1 = 0;
    uint32_t format = 0;  // 0: 16 bits a pixel, 8: 32 bits
    uint32_t enabled = 0;
    uint32_t keyed = 0;  // only pixels whose alpha is set cover the picture
    uint32_t above = 0;  // above the 3D picture
};

// 480 rows of 640 words, copied from the framebuffer memory. They start at the layer's first corner.
using LayerWords = std::array<uint32_t, screen_width * screen_height>;

struct Texels {
    struct Copy {
        TexelArea area;
        std::vector<uint16_t> texels;  // row after row
    };
    std::vector<Copy> copies;        // the new texels, wherever texture memory has changed
    std::vector<TexelArea> written;  // areas that have changed; textures that overlap them are out of date
};

// The screen's newest pictures, which are saved with a state. `counters` says which picture is on the screen,
// and which comes next.
struct SavedPictures : ScreenPictures {
    static constexpr size_t picture_bytes = screen_width * screen_height * 4;

    std::array<std::vector<uint8_t>, 5> pictures;  // red, green, blue, alpha; the bottom row first
    std::array<uint32_t, 4> counters{};
};

struct Scene : BoardScene {
    uint32_t frame = 0;
    bool is_loaded = false;  // from a state: the picture stays as it was saved, and no time has passed

    // The display list of a new picture. Null if the previous picture stays.
    std::shared_ptr<const DisplayList> list;
    // Settings of the newest picture, even if its display list was in an earlier scene.
    uint32_t fb_blending = 0;
    uint32_t fb_combiner = 0;
    std::array<uint8_t, 4> clear_colour{};

    std::array<Layer, 4> layers;  // the first two are shown
    bool keyed_3d = false;        // the layers below can be seen where the 3D picture is empty
    // The words of the first two layers; the same pointers as in the last scene if nothing has changed.
    std::array<std::shared_ptr<const LayerWords>, 2> layer_words;

    Texels texels;
};

}  // namespace ivra::hikaru
