// In a linked game, each cabinet has a number, which is called its seat. The game keeps the seat in its
// EEPROM, among the settings.
#pragma once

#include <cstdint>
#include <span>

#include "library/game.h"
#include "options/net_link_settings.h"

namespace ivra::gaelco3d {

// Writes the seat that the player chose into the game's settings. If the player wants no link, marks the
// cabinet as standing alone. False if a linked game has no settings yet. The game will then create them, and
// get its seat at the next start.
bool write_seat(std::span<uint8_t> eeprom, const Game& game, const NetLinkSettings& link);

}  // namespace ivra::gaelco3d
