// The board of the cabinet in driving_game.h. A test says what it puts out.
#pragma once

#include "host/run/test_board.h"

namespace ivra {

class DrivingBoard : public TestBoard {
public:
    std::vector<uint8_t> bits = {0, 0};

    std::span<const uint8_t> outputs() const override { return bits; }
    // To the drive board, in the second byte.
    void command(uint8_t command) {
        bits[1] = 0;
        for (int bit = 0; bit < 8; ++bit) bits[1] |= (command >> bit & 1) << (7 - bit);
    }
};

}  // namespace ivra
