// Linked cabinets are numbered. The number is called the cabinet's seat, and is one of the game's settings in
// the EEPROM.
#pragma once

#include <cstdint>
#include <span>

#include "library/game.h"
#include "options/net_link_settings.h"

namespace ivra::gaelco3d {

// Writes the seat that the player chose into the game's settings. If the player wants no link, sets the game
// to run unlinked. Returns false if a linked game has no settings yet. The game then creates them, and gets
// its seat at the next start.
bool write_seat(std::span<uint8_t> eeprom, const Game& game, const NetLinkSettings& link);

}  // namespace ivra::gaelco3d
