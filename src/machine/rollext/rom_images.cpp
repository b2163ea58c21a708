#include "machine/rollext/rom_images.h"

#include <algorithm>
#include <span>

namespace ivra::rollext {

// Reverses the bytes of each 32-bit word, because the ROM chip has the lowest byte first.
std::vector<uint8_t> program_rom(const Game& game) {
    const auto chip = game_section_data(game, "rom0");
    std::vector<uint8_t> rom(16 << 20, 0xFF);
    const size_t size = std::min(chip.size() & ~size_t{3}, rom.size());
    for (size_t i = 0; i < size; ++i) rom[i] = chip[i ^ 3];
    return rom;
}

std::vector<uint8_t> flash_rom(const Game& game) {
    const auto chip = game_section_data(game, "flash");
    std::vector<uint8_t> rom(chip.begin(), chip.end());
    rom.resize(4 << 20, 0xFF);
    return rom;
}

// The first two chips contain the even rows, and the last two contain the odd rows. In each pair, the first
// chip has the even columns, and the second has the odd columns.
ZeroedVector<uint8_t> texture_sheet(const Game& game) {
    constexpr size_t row_texels = 2048, rows = 16384;
    ZeroedVector<uint8_t> sheet(row_texels * rows);
    for (const size_t chip : {0, 1, 2, 3}) {
        constexpr const char* names[] = {"texture0", "texture1", "texture2", "texture3"};
        const auto bytes = game_section_data(game, names[chip]);
        for (size_t i = 0; i < std::min(bytes.size(), sheet.size() / 4); ++i) {
            const size_t row = i / (row_texels / 2) * 2 + chip / 2;
            sheet[row * row_texels + i % (row_texels / 2) * 2 + chip % 2] = bytes[i];
        }
    }
    return sheet;
}

}  // namespace ivra::rollext
