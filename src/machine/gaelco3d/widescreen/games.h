// The games whose programs can be given a wider picture, and where in their chips that is done.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "machine/gaelco3d/rom_images.h"
#include "machine/gaelco3d/widescreen/models.h"

namespace ivra::gaelco3d {

// What a program has to know of the picture's width.
enum class WideValue : uint8_t {
    Word,             // another word
    HalfWidth,        // in pixels, in the lower half of the word
    HalfWidthAhead,   // from an eye 400 pixels away, as the TMS32031's floats
    HeightForWidth,   // the same for the picture's shape
    SidePlaneAhead,   // the plane between what is seen and what is not
    SidePlaneAcross,  // of it the other part
    WidthBothWays,    // in pixels, to the right or to the left, for the main processor
};

struct WidePatch {
    enum class Memory : uint8_t { MainProgram, GeometryData, GeometryRam };

    Memory memory;
    uint32_t place;     // a byte of the program, or a word
    uint32_t original;  // what stands there in the chips, or was written by the program
    WideValue value;
    uint32_t word = 0;  // the other one

    // For so many columns added on each side of a picture of 640. Without any, the original.
    uint32_t value_for(uint32_t columns) const;
};

struct WideGame {
    struct Landscape {
        uint32_t number, place;  // of the model, in the table of models and from there on
    };
    struct Constant {
        uint32_t place, original;  // in the processor's RAM
        WideValue value;
    };
    struct Range {
        uint32_t begin, end;
    };

    uint32_t models;  // where the table begins
    Range free;       // words that nothing needs
    uint32_t free_word;
    ModelLayout layout;
    float strip_width, tile_width;
    std::vector<Landscape> landscapes;  // they tell the game from others
    std::vector<Constant> constants;
    bool has_widths = false;  // in the main processor's program
};
std::span<const WideGame> known_wide_games();

struct WidePatches {
    std::vector<WidePatch> patches;
    std::vector<uint32_t> textures;  // of the landscapes, sorted
};
// Nothing for a game that is none of them, or that is not as it should be.
WidePatches find_wide_patches(const RomImages& roms, std::span<const WideGame> known = known_wide_games());

}  // namespace ivra::gaelco3d
