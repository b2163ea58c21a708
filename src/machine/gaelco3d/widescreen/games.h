// The games that can have a wider picture, and the patches for their programs and data.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "machine/gaelco3d/rom_images.h"
#include "machine/gaelco3d/widescreen/models.h"

namespace ivra::gaelco3d {

// Values in a program that depend on the picture's width.
enum class WideValue : uint8_t {
    Word,       // the value in WidePatch::word
    HalfWidth,  // half the width in pixels, in the lower half of the word
    // The next four values are TMS32031 floats. The eye is 400 pixels in front of the picture.
    HalfWidthAhead,   // half the width / 400
    HeightForWidth,   // height / width
    SidePlaneAhead,   // -cos(half the horizontal field of view)
    SidePlaneAcross,  // -sin(half the horizontal field of view)
    // The whole width in pixels, for the main processor. Negative if the value that it replaces is negative.
    WidthBothWays,
};

struct WidePatch {
    enum class Memory : uint8_t { MainProgram, GeometryData, GeometryRam };

    Memory memory;
    uint32_t place;     // a byte address in MainProgram, a word address in the other memories
    uint32_t original;  // the value without the patch
    WideValue value;
    uint32_t word = 0;  // for WideValue::Word

    // Returns the value for a picture of 640 columns with `columns` more on each side. Returns the original
    // value if `columns` is 0.
    uint32_t value_for(uint32_t columns) const;
};

struct WideGame {
    struct Landscape {
        // The table of models contains offsets. `number` is an index in this table, and `place` is the
        // model's offset from the start of the table.
        uint32_t number, place;
    };
    struct Constant {
        uint32_t place, original;  // address in the TMS32031's RAM, and the program's own value
        WideValue value;
    };
    struct Range {
        uint32_t begin, end;
    };

    uint32_t models;  // address of the table of models
    Range free;       // unused words of the ROM
    uint32_t free_word;
    ModelLayout layout;
    float strip_width, tile_width;
    std::vector<Landscape> landscapes;  // also used to recognise the game
    std::vector<Constant> constants;
    bool has_widths = false;  // the main processor's program has widths to change
};
std::span<const WideGame> known_wide_games();

struct WidePatches {
    std::vector<WidePatch> patches;
    std::vector<uint32_t> textures;  // the landscapes' textures, sorted
};
// Empty for an unknown game, or if its data is not as expected.
WidePatches find_wide_patches(const RomImages& roms, std::span<const WideGame> known = known_wide_games());

}  // namespace ivra::gaelco3d
