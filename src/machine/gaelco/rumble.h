// The strength of a gamepad's rumble, from 0 to 65,535.
#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>

namespace ivra {

inline uint16_t rumble_strength(double part) {
    return static_cast<uint16_t>(std::lround(65535 * std::min(part, 1.0)));
}

// Returns the next frame's strength. It rises to `wanted` at once, but falls by only a quarter of the
// difference per frame.
inline uint16_t follow_rumble(uint16_t before, uint16_t wanted) {
    return static_cast<uint16_t>(std::max<uint32_t>(wanted, (3u * before + wanted) / 4));
}

}  // namespace ivra
