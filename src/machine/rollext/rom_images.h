// The contents of a game's ROM chips, prepared for the parts of the board that read them.
#pragma once

#include <cstdint>
#include <vector>

#include "base/zeroed_memory.h"
#include "library/game.h"

namespace ivra::rollext {

// Missing bytes are 0xFF.
std::vector<uint8_t> program_rom(const Game& game);  // 16 MB
std::vector<uint8_t> flash_rom(const Game& game);    // 4 MB

// 16,384 rows of 2,048 texels. Missing texels are 0.
ZeroedVector<uint8_t> texture_sheet(const Game& game);

}  // namespace ivra::rollext
