/*
 * Turns a game's ROM sections into what the board's parts read. The program and the geometry data
 * are copied into zeroed buffers of fixed size, while the other sections stay spans into the
 * game's own data.
 */
#include "machine/gaelco3d/rom_images.h"

#include <algorithm>
#include <cstring>
#include <string>

namespace ivra::gaelco3d {

namespace {

std::span<const uint8_t> first_of(std::span<const uint8_t> bytes, size_t most) {
    return bytes.first(std::min(bytes.size(), most));
}

// The program's bytes alternate between the chips.
ZeroedVector<uint8_t> program_of(const Game& game) {
    const size_t chips = game_section_data(game, "program2").empty() ? 2 : 4;
    ZeroedVector<uint8_t> program(RomImages::program_bytes);
    for (size_t chip = 0; chip < chips; ++chip) {
        const auto bytes = game_section_data(game, "program" + std::to_string(chip));
        // Byte 3 of chip 1 lands at 7 with two chips, and at 13 with four. Bytes past the
        // program's end are dropped.
        for (size_t i = 0; i < bytes.size() && i * chips + chip < program.size(); ++i)
            program[i * chips + chip] = bytes[i];
    }
    return program;
}

std::vector<std::span<const uint8_t>> textures_of(const Game& game) {
    std::vector<std::span<const uint8_t>> chips;
    for (size_t chip = 0; chip < 8; ++chip)
        chips.push_back(first_of(game_section_data(game, "texture" + std::to_string(chip)),
                                 RomImages::texture_chip_bytes));
    // One chip among the last four is enough to keep all eight, with empty spans for absent ones,
    // so each chip keeps its index.
    const bool has_second_half =
        std::any_of(chips.begin() + 4, chips.end(), [](const auto& chip) { return !chip.empty(); });
    if (!has_second_half) chips.resize(4);
    return chips;
}

}  // namespace

RomImages::RomImages(const Game& game)
    : program(program_of(game)),
      geometry_data(geometry_words),
      geometry_boot(game_section_data(game, "boot")),
      sound(game_section_data(game, "adsp")),
      kick_program(game_section_data(game, "pic")),
      textures(textures_of(game)),
      texture_mask(first_of(game_section_data(game, "texmask"), texture_mask_bytes)) {
    const auto data = first_of(game_section_data(game, "tms"), geometry_words * sizeof(uint32_t));
    // An empty span may hold a null pointer, which memcpy must not get even for 0 bytes.
    if (!data.empty()) std::memcpy(geometry_data.data(), data.data(), data.size());
}

}  // namespace ivra::gaelco3d
