// What the board knows of single programs: where they keep some of their variables.
#pragma once

#include <cstdint>
#include <optional>
#include <span>

#include "machine/gaelco/control_range.h"

namespace ivra::rollext {

// Sets how many columns of the picture the program fills, once the program itself has set a number.
void set_picture_width(std::span<uint8_t> ram, uint32_t columns);

// How hard the vehicle is shaken: up to 63.5 in either direction, and sometimes beyond.
double jolt(std::span<const uint8_t> ram);

// The range that the game has seen of its wheel. Empty until there is one, and for other programs.
std::optional<ControlRange> wheel_range(std::span<const uint8_t> ram);
void set_wheel_range(std::span<uint8_t> ram, const ControlRange& range);

}  // namespace ivra::rollext
