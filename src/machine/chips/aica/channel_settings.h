// A channel's registers, decoded for playing.
#pragma once

#include <array>
#include <cstdint>

#include "machine/chips/aica/envelope.h"
#include "machine/chips/aica/mixing.h"
#include "machine/chips/aica/registers.h"

namespace ivra {

namespace aica {

enum class Format : uint8_t { Pcm16, Pcm8, Adpcm, AdpcmStream };
enum class Wave : uint8_t { Saw, Square, Triangle, Noise };

}  // namespace aica

struct AicaChannelSettings {
    AicaChannelSettings() = default;
    AicaChannelSettings(const AicaRegisters& regs, uint32_t channel);

    // --- Samples
    aica::Format format;
    bool noise;
    bool is_adpcm;
    bool loops;
    uint32_t start;                 // address in the wave RAM
    uint32_t loop_start, loop_end;  // in samples
    uint32_t pitch;                 // added to the phase for each output sample

    // --- Slow oscillator
    uint32_t lfo_speed;
    bool lfo_held;
    aica::Wave pitch_wave, level_wave;
    uint8_t pitch_depth, level_depth;  // 0 (none) to 7

    // --- Envelopes, by their stage
    std::array<aica::EnvelopeRate, 4> level_rates, filter_rates;
    uint32_t decay_level;
    bool attack_ends_at_loop;
    std::array<uint16_t, 5> cutoffs;  // the filter's cutoff at the start, then the target of each stage

    // --- Output
    bool filtered;
    uint8_t resonance;
    bool full_level;       // ignores the envelope and the attenuation
    uint32_t attenuation;  // 64 steps halve the level
    aica::StereoGain output;
    int32_t effect;
    uint8_t effect_input;
};

}  // namespace ivra
