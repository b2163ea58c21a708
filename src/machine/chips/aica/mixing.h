// Volume and panning, shared by channels, effects and external inputs.
#pragma once

#include <cstdint>

namespace ivra::aica {

struct Stereo {
    int16_t left = 0, right = 0;
};

// The product, shifted right by `shift` and rounded down.
constexpr int32_t scaled(int32_t value, int32_t factor, unsigned shift) {
    return static_cast<int32_t>(static_cast<uint64_t>(int64_t{value} * factor) >> shift);
}

constexpr unsigned gain_bits = 15;  // full volume is a gain of 1 << 15
// Returns the gain for a `level` from 0 (off) to 15 (full volume), turned down by `lowered` levels. Every two
// levels halve the gain.
constexpr int32_t send_gain(uint32_t level, uint32_t lowered = 0) {
    const uint32_t steps = 15 - level + lowered, halvings = steps / 2;
    if (level == 0 || halvings > 13) return 0;
    return (4 - static_cast<int32_t>(steps % 2)) << (13 - halvings);
}

struct StereoGain {
    int32_t left = 0, right = 0;
};

// With a `pan` of 0 or 16, the sides are equally loud. 1 to 14 turn down the left side, and 15 switches it
// off. 17 to 30 turn down the right side, and 31 switches it off.
constexpr StereoGain panned_gain(uint32_t level, uint32_t pan) {
    const uint32_t steps = pan % 16 == 15 ? 32 : pan % 16;
    return {send_gain(level, pan < 16 ? steps : 0), send_gain(level, pan < 16 ? 0 : steps)};
}

struct StereoSum {
    int32_t left = 0, right = 0;

    void add(int32_t sample, StereoGain gain) {
        left += scaled(sample, gain.left, gain_bits);
        right += scaled(sample, gain.right, gain_bits);
    }
};

}  // namespace ivra::aica
