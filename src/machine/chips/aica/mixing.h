// Volumes and panning, as channels, effects and external inputs share them.
#pragma once

#include <cstdint>

namespace ivra::aica {

struct Stereo {
    int16_t left = 0, right = 0;
};

// A factor of 3 or 4 and a shift: steps of 3 dB.
struct Gain {
    uint8_t factor = 0, shift = 0;

    int32_t operator()(int32_t sample) const { return factor * sample >> shift; }
};

// Of a send with a level of 0 (off) to 15 (loudest), further lowered by as many steps.
constexpr Gain send_gain(uint32_t level, uint32_t lowered = 0) {
    const uint32_t steps = 15 - level + lowered, shift = steps / 2 + 2;
    if (level == 0 || shift > 15) return {};
    return {static_cast<uint8_t>(4 - steps % 2), static_cast<uint8_t>(shift)};
}

struct StereoGain {
    Gain left, right;
};

// `pan`: 1 to 15 lower the left side, 17 to 31 the right one; 15 and 31 silence it.
constexpr StereoGain panned_gain(uint32_t level, uint32_t pan) {
    const uint32_t steps = pan % 16 == 15 ? 32 : pan % 16;
    return {send_gain(level, pan < 16 ? steps : 0), send_gain(level, pan < 16 ? 0 : steps)};
}

struct StereoSum {
    int32_t left = 0, right = 0;

    void add(int32_t sample, StereoGain gain) {
        left += gain.left(sample);
        right += gain.right(sample);
    }
};

}  // namespace ivra::aica
