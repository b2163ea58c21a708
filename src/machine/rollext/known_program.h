// Variables of known programs, which Ivra reads and changes in the board's RAM.
#pragma once

#include <cstdint>
#include <optional>
#include <span>

#include "machine/gaelco/control_range.h"

namespace ivra::rollext {

// Sets the width of the picture that the program draws. No-op until the program has set a width itself.
void set_picture_width(std::span<uint8_t> ram, uint32_t columns);

// How hard the vehicle is shaken: usually up to 63.5 in either direction, but sometimes more.
double jolt(std::span<const uint8_t> ram);

// The range in which the game has seen its wheel move. Empty if the program is unknown, or if the game has
// not set up the range yet.
std::optional<ControlRange> wheel_range(std::span<const uint8_t> ram);
void set_wheel_range(std::span<uint8_t> ram, const ControlRange& range);

}  // namespace ivra::rollext
