// A lever with several positions, such as a cabinet's gear lever.
#pragma once

#include <array>
#include <cstddef>
#include <vector>

#include "host/input/player_devices.h"
#include "options/bound_controls.h"

namespace ivra {

class Lever {
public:
    void read(const BoundControl& control, const PlayerDevices& devices);  // call this once a frame
    size_t position() const { return position_; }

private:
    size_t position_ = 0;
    std::array<bool, 2> was_shifted_{};
    std::vector<bool> was_chosen_;     // true for positions whose key or button was held in the last frame
    bool stands_in_position_ = false;  // true if the joystick's real lever is in a gear, not in neutral
};

}  // namespace ivra
