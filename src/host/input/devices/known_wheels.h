// Which axes and buttons are the pedals, paddles and buttons of common wheels.
#pragma once

#include <cstdint>

#include "host/input/player_devices.h"

namespace ivra {

// By USB vendor and product; all empty for other devices.
WheelParts known_wheel_parts(uint16_t vendor, uint16_t product);

}  // namespace ivra
