// Games that link cabinets keep among the settings in their EEPROM which of them they run on: their seat.
#pragma once

#include <cstdint>
#include <span>

#include "library/game.h"
#include "options/net_link_settings.h"

namespace ivra::gaelco3d {

// Writes the seat that the player chose, also that the cabinet stands alone. False for a linked game that was
// never switched on: it has first to write its settings, and is told at its next start.
bool write_seat(std::span<uint8_t> eeprom, const Game& game, const NetLinkSettings& link);

}  // namespace ivra::gaelco3d
