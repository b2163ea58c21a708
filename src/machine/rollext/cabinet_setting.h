// A game's settings in its EEPROM. There are two copies, each with a checksum. In some games, one byte of the
// settings selects the kind of cabinet.
#pragma once

#include <cstdint>
#include <span>

#include "library/game.h"

namespace ivra::rollext {

// Writes the chosen cabinet into the game's settings. Settings that were changed for another cabinet get
// their standard values back.
void write_cabinet(std::span<uint8_t> eeprom, const Game& game);

}  // namespace ivra::rollext
