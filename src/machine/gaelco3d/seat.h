// A game that links cabinets keeps the number of its own cabinet, the seat, among the settings in its EEPROM.
#pragma once

#include <cstdint>
#include <span>

#include "library/game.h"
#include "options/net_link_settings.h"

namespace ivra::gaelco3d {

// Writes the seat that the player chose, or marks the cabinet as standing alone. False if a linked game has
// no settings yet: it first has to write them, and gets its seat at the next start.
bool write_seat(std::span<uint8_t> eeprom, const Game& game, const NetLinkSettings& link);

}  // namespace ivra::gaelco3d
