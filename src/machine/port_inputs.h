// A cabinet's controls as boards with plain input ports read them. Which control goes where stands in the
// games list.
#pragma once

#include <array>
#include <cstdint>

#include "library/game.h"
#include "machine/frame_inputs.h"

namespace ivra {

struct PortInputs {
    std::array<uint16_t, 4> words{};  // a closed switch is a 1; "3.7" in the list is bit 7 of word 3
    std::array<uint8_t, 4> analog = {0x80, 0x80, 0x80, 0x80};  // by channel
};

// Coins, the test and service buttons and sticks that kick are left to the board: each has its own way.
PortInputs port_inputs(const Game& game, const CabinetInputs& cabinet);

}  // namespace ivra
