// The axes and buttons that common wheels use for pedals, paddles, start and select.
#pragma once

#include <cstdint>

#include "host/input/player_devices.h"

namespace ivra {

// The parts of the wheel with these USB ids. All empty for an unknown device.
WheelParts known_wheel_parts(uint16_t vendor, uint16_t product);

}  // namespace ivra
