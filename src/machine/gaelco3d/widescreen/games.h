// The games that can have a wider picture, and what has to be changed in their programs and data for that.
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
    Word,            // the patch's own `word`
    HalfWidth,       // half the width in pixels, in the lower half of the word
    HalfWidthAhead,  // half the width divided by the eye's distance of 400 pixels, as a float of the TMS32031
    HeightForWidth,  // the picture's height divided by its width, also as a float
    // Half the horizontal field of view: the angle between straight ahead and the picture's left or right
    // edge.
    SidePlaneAhead,   // the angle's cosine, negated
    SidePlaneAcross,  // the angle's sine, negated
    // The whole width in pixels, for the main processor. It is negative if the original value is negative.
    WidthBothWays,
};

struct WidePatch {
    enum class Memory : uint8_t { MainProgram, GeometryData, GeometryRam };

    Memory memory;
    uint32_t place;     // the address of a byte in the program, or of a word elsewhere
    uint32_t original;  // the value without the patch
    WideValue value;
    uint32_t word = 0;  // for WideValue::Word

    // The value for a picture of 640 columns with `columns` added on each side. For 0, the original.
    uint32_t value_for(uint32_t columns) const;
};

struct WideGame {
    struct Landscape {
        uint32_t number, place;  // the model's index in the table of models, and its offset from the table
    };
    struct Constant {
        uint32_t place, original;  // address in the processor's RAM, and the program's value
        WideValue value;
    };
    struct Range {
        uint32_t begin, end;
    };

    uint32_t models;  // where the table of models begins
    Range free;       // unused words of the ROM
    uint32_t free_word;
    ModelLayout layout;
    float strip_width, tile_width;
    std::vector<Landscape> landscapes;  // they also identify the game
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
