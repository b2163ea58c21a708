// After each frame, the Hikaru passes a scene to the renderer. The scene has the new display list, if there
// is one, and two layers of plain pixels. It also has the settings for combining 3D pictures and layers, and
// the changes in texture memory.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <vector>

#include "machine/board.h"
#include "machine/hikaru/gpu/display_list.h"

namespace ivra::hikaru {

// The settings of a layer. They are read from the display side's registers at the end of each frame.
struct Layer {
    uint32_t x0 = 0, y0 = 0, x1 = 0, y1 = 0;
    uint32_t format = 0;  // 0: 16 bits per pixel, 8: 32 bits per pixel
    uint32_t enabled = 0;
    uint32_t keyed = 0;  // 1 if the layer's transparent pixels are not drawn
    uint32_t above = 0;  // 1 if the layer is above the 3D picture
};

// 480 rows of 640 words, copied from the framebuffer memory. They start at the layer's first corner.
using LayerWords = std::array<uint32_t, screen_width * screen_height>;

struct Texels {
    struct Copy {
        TexelArea area;
        std::vector<uint16_t> texels;  // row by row
    };
    std::vector<Copy> copies;        // the new texels of all areas that have changed
    std::vector<TexelArea> written;  // areas that have changed; textures that overlap them are out of date
};

// The screen's newest pictures, which are saved with a state. `counters` says which picture is on the screen,
// and which picture comes next.
struct SavedPictures : ScreenPictures {
    static constexpr size_t picture_bytes = screen_width * screen_height * 4;

    // Each picture has four bytes per pixel: red, green, blue and alpha. Its bottom row comes first.
    std::array<std::vector<uint8_t>, 5> pictures;
    std::array<uint32_t, 4> counters{};
};

struct Scene : BoardScene {
    uint32_t frame = 0;
    bool is_loaded = false;  // true after loading a state; the saved picture then stays on the screen

    // The display list of a new picture. Null if the previous picture stays.
    std::shared_ptr<const DisplayList> list;
    // Settings of the newest picture. They stay the same in scenes without a new display list.
    uint32_t fb_blending = 0;
    uint32_t fb_combiner = 0;
    std::array<uint8_t, 4> clear_colour{};

    std::array<Layer, 4> layers;  // only the first two layers are shown
    bool keyed_3d = false;        // true if the layers behind the 3D picture show through its empty parts
    // The pixels of the first two layers. If a layer has not changed, its pointer is the same as in the last
    // scene.
    std::array<std::shared_ptr<const LayerWords>, 2> layer_words;

    Texels texels;
};

}  // namespace ivra::hikaru
