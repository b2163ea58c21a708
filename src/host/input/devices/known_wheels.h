// Which axes and buttons are the pedals, paddles and buttons of common wheels.
#pragma once

#include <cstdint>

#include "host/input/player_devices.h"

namespace ivra {

// The parts of the wheel with these USB ids. All empty for an unknown device.
WheelParts known_wheel_parts(uint16_t vendor, uint16_t product);

}  // namespace ivra
