// The game's settings in its EEPROM: two copies, each with its sum. One byte of them can select the cabinet.
#pragma once

#include <cstdint>
#include <span>

#include "library/game.h"

namespace ivra::rollext {

// Writes the chosen cabinet's setting, and resets that of one that was chosen before.
void write_cabinet(std::span<uint8_t> eeprom, const Game& game);

}  // namespace ivra::rollext
