// The seat: which of the linked cabinets a game runs on. Games keep it among their own settings.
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

// The cabinet's seat, from 1 on. 0: the cabinet keeps the seat that it had.
unsigned seat_number(const NetLinkSettings& link);

// Writes the seat into the game's settings, and logs it. Seats are counted from 1. False, with nothing
// changed, if the game has not written its settings yet, or if they hold no seat.
bool write_seat(const LinkSeat& place, unsigned seat, SeatMemories memories);

// True if the game has completely written its settings and their copy.
bool has_whole_settings(std::span<const uint8_t> backup_ram);

}  // namespace ivra::hikaru
