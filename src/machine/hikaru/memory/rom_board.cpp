/*
 * Finds the ROM data behind a bank address. place() turns the address into a chip image, a
 * position in it and the number of bytes that follow without a break, and the other lookups build
 * on that. They keep two cases apart: a bank without a socket, and a socket whose image has no
 * data at that position.
 */
#include "machine/hikaru/memory/rom_board.h"

#include <algorithm>

#include "base/bytes.h"
#include "machine/hikaru/memory/mem_ctl.h"

namespace ivra::hikaru {

RomBoard::RomBoard(const Game& game)
    : present_(game.has_rom_board),
      eprom_mib_(game.eprom_mb),
      eproms_(game_section_data(game, "eprom")),
      mask_roms_(game_section_data(game, "maskrom")) {
    if (!present_) return;
    eprom_banks_ = {0x10, 0x13};
    mask_rom_banks_ = {0x20, 0x2F};
}

// An EPROM bank contains two chips. Their contents repeat until the bank's 16 MiB are full.
RomBoard::Place RomBoard::place(uint32_t bank_address) const {
    const uint32_t bank = bank_number(bank_address), offset = bank_address % bank_bytes;
    if (!present_) return {};
    if (eprom_banks_.has(bank)) {
        // With 2 MiB chips, a bank shows 4 MiB four times. Bank address 0x11500000 is then
        // position 0x500000 in the image, with 0x300000 bytes left before the contents repeat.
        const uint32_t shown = (eprom_mib_ == 2 ? 4 : 8) << 20;
        return {eproms_, size_t{shown} * (bank - eprom_banks_.first) + offset % shown,
                shown - offset % shown};
    }
    if (mask_rom_banks_.has(bank))
        return {mask_roms_, size_t{bank_bytes} * (bank - mask_rom_banks_.first) + offset,
                bank_bytes - offset};
    return {};
}

bool RomBoard::has_socket(uint32_t bank_address) const {
    // Inside a known bank at least one byte is always left, so 0 can only mean that there is no
    // socket.
    return place(bank_address).left != 0;
}

std::span<const uint8_t> RomBoard::bytes_from(uint32_t bank_address) const {
    const auto [chips, position, left] = place(bank_address);
    if (position >= chips.size()) return {};
    return chips.subspan(position, std::min(left, chips.size() - position));
}

uint64_t RomBoard::read(uint32_t bank_address, uint32_t size) const {
    const auto [chips, position, left] = place(bank_address);
    constexpr uint64_t nothing_there = 0xDEADBEEFDEADBEEF;
    if (left == 0) return load_le_value(&nothing_there, size);
    // A read that is not wholly inside the image gives 0, even if its first bytes are there.
    return position + size <= chips.size() ? load_le_value(&chips[position], size) : 0;
}

}  // namespace ivra::hikaru
