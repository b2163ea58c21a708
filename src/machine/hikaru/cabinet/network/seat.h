// Each linked cabinet has a number, its seat. The game stores the seat in its own settings.
#pragma once

#include <cstdint>
#include <span>

#include "library/game.h"
#include "library/settings_block.h"
#include "options/net_link_settings.h"

namespace ivra::hikaru {

struct SeatMemories {
    std::span<uint8_t, 2 * settings_page_bytes> mie_eeprom;
    std::span<uint8_t> backup_ram;
};

// The cabinet's seat, counted from 1. Returns 0 if the seat in the game's settings should stay as it is.
unsigned seat_number(const NetLinkSettings& link);

// Writes the cabinet's seat, counted from 1, to `place` in the game's settings, and prints it. Returns false
// and changes nothing if the game has not written its settings yet, or if `place` is outside the settings.
bool write_seat(const LinkSeat& place, unsigned seat, SeatMemories memories);

// The backup RAM contains the game's settings twice. True if the game has finished writing both copies.
bool has_whole_settings(std::span<const uint8_t> backup_ram);

}  // namespace ivra::hikaru
