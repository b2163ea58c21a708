// A test pattern for the texture chips. `texels` has the same pattern in plain rows.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "library/game.h"
#include "machine/gaelco3d/rom_images.h"

namespace ivra::gaelco3d {

// Builds a pattern of 4096 by 4096 texels with a map of transparent ones, and spreads both over
// five chip images in game(). The plain rows stay available, so a test can look a texel up
// directly and compare it with what is read through the chips. textures() and roms() build this
// large data once and share it.
struct TestTextures {
    static constexpr uint32_t columns = 4096, rows = 4096;

    std::vector<uint8_t> texels = std::vector<uint8_t>(size_t{columns} * rows);
    // True for transparent texels. Only the first page has any.
    std::vector<bool> hidden = std::vector<bool>(size_t{columns} * 1024);

    TestTextures() {
        for (uint32_t row = 0; row < rows; ++row) {
            for (uint32_t column = 0; column < columns; ++column) {
                // Blocks of 4 by 4 texels count up, and every second square of 16 by 16 is
                // inverted: row 4, column 8 gives 0x12, but row 4, column 24 gives 0x16 ^ 0xFF =
                // 0xE9.
                const bool dark = (row / 16 + column / 16) % 2;
                texels[size_t{columns} * row + column] =
                    static_cast<uint8_t>((row / 4 % 16 * 16 + column / 4 % 16) ^ (dark ? 0xFF : 0));
                if (row < 1024)
                    hidden[size_t{columns} * row + column] = row / 8 % 5 == 0 && column / 8 % 3 == 0;
            }
        }
    }

    // In each square of 2 by 2 texels, every texel is on a different chip.
    Game game() const {
        constexpr uint32_t chips[2][2] = {{2, 0}, {3, 1}};  // [row % 2][column % 2]
        std::vector<std::vector<uint8_t>> parts(4, std::vector<uint8_t>(texels.size() / 4));
        for (uint32_t row = 0; row < rows; ++row)
            for (uint32_t column = 0; column < columns; ++column)
                parts[chips[row % 2][column % 2]][size_t{row / 2} * 2048 + column / 2] =
                    texels[size_t{columns} * row + column];
        std::vector<uint8_t> mask(hidden.size() / 8);
        // The mask holds four strips of 1,024 columns one after the other, with 128 bytes for each
        // row. Row 1, column 1032 is a = 0x1408, which becomes bit 0 of byte 0x20081.
        for (uint32_t a = 0; a < hidden.size(); ++a)
            if (hidden[a])
                mask[((a >> 5) & 0x1FF80) | ((a << 7) & 0x60000) | ((a >> 3) & 0x7F)] |=
                    static_cast<uint8_t>(1 << (a & 7));
        Game game;
        for (size_t chip = 0; chip < parts.size(); ++chip)
            game.roms.emplace_back("texture" + std::to_string(chip), std::move(parts[chip]));
        game.roms.emplace_back("texmask", std::move(mask));
        return game;
    }
};

inline const TestTextures& textures() {
    static const TestTextures made;
    return made;
}
inline const RomImages& roms() {
    static const Game game = textures().game();
    static const RomImages images(game);
    return images;
}

}  // namespace ivra::gaelco3d
