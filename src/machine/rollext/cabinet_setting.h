// A game's settings in its EEPROM. There are two copies, each with a checksum. In some games, one byte of the
// settings selects the kind of cabinet.
#pragma once

#include <cstdint>
#include <span>

#include "library/game.h"

namespace ivra::rollext {

// Makes the game's settings select the chosen cabinet. If a setting still selects a different cabinet, it is
// reset to its standard value.
void write_cabinet(std::span<uint8_t> eeprom, const Game& game);

}  // namespace ivra::rollext
