// Linked cabinets are numbered. The number is called the cabinet's seat, and is one of the game's settings in
// the EEPROM.
#pragma once

#include <cstdint>
#include <span>

#include "library/game.h"
#include "options/net_link_settings.h"

namespace ivra::gaelco3d {

// Stores the player's choice in the game's settings: the cabinet's seat, or no link. Returns false if the
// seat could not be stored, because the game has no settings yet. In that case, the game creates its settings
// in this run, and Ivra stores the seat at the next start.
bool write_seat(std::span<uint8_t> eeprom, const Game& game, const NetLinkSettings& link);

}  // namespace ivra::gaelco3d
