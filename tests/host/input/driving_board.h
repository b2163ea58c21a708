// The board for driving_game(). Tests set its outputs and the command to its drive board.
#pragma once

#include "host/run/test_board.h"

namespace ivra {

class DrivingBoard : public TestBoard {
public:
    std::vector<uint8_t> bits = {0};
    std::optional<int> commanded = 0;

    std::span<const uint8_t> outputs() const override { return bits; }
    std::optional<int> wheel_force() const override { return commanded; }
    std::optional<int> commanded_force() const override { return commanded; }
};

}  // namespace ivra
