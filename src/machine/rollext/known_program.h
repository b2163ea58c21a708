// What the board knows of single programs: where they keep things in their memory.
#pragma once

#include <cstdint>
#include <optional>
#include <span>

#include "machine/gaelco/control_range.h"

namespace ivra::rollext {

// How many columns of the picture the program fills. Left alone until it is set up.
void set_picture_width(std::span<uint8_t> ram, uint32_t columns);

// What shakes the vehicle: up to 63.5 in either direction, and sometimes beyond.
double jolt(std::span<const uint8_t> ram);

// What the game has seen of its wheel. Nothing while there is none, and in other programs.
std::optional<ControlRange> wheel_range(std::span<const uint8_t> ram);
void set_wheel_range(std::span<uint8_t> ram, const ControlRange& range);

}  // namespace ivra::rollext
