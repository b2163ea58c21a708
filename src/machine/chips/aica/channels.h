// The AICA's 64 channels. Each plays samples from the wave RAM through a filter, two envelopes and a slow
// oscillator, and sends the result to the output and to the effects.
#pragma once

#include <array>
#include <cstdint>

#include "machine/chips/aica/channel_settings.h"
#include "machine/chips/aica/dsp.h"
#include "machine/chips/aica/envelope.h"
#include "machine/chips/aica/mixing.h"
#include "machine/chips/aica/registers.h"
#include "machine/chips/aica/wave_memory.h"

namespace ivra {

namespace aica {

// ADPCM: four bits make a sample out of the one before.
struct Adpcm {
    static constexpr int32_t least_step = 0x7F, most_step = 0x6000;

    int32_t sample = 0;
    int32_t step = least_step;

    Adpcm after(uint32_t nibble) const;
};

// A low-pass filter that follows the cutoff.
struct Filter {
    int32_t y1 = 0, y2 = 0;  // what came out last
    int32_t rest = 0;        // what rounding left over
    // Of the cutoff and resonance used last.
    uint32_t key = ~0u;
    int32_t b, a1, a2;

    int32_t pass(int32_t sample, uint32_t cutoff, uint32_t resonance);
    void tune(uint32_t cutoff, uint32_t resonance);

    template <class Visitor>
    void visit_state(Visitor& v) {
        for (int32_t* output : {&y1, &y2}) v.range(*output, -0x80000, 0x7FFFF);
        v.range(rest, -0x3FFFFFFF, 0);
    }
};

}  // namespace aica

struct AicaChannel {
    static constexpr uint32_t silent = 0x1FFF, last_heard = 959;
    static constexpr uint32_t one_sample = 0x40000;  // of the phase

    uint32_t phase = 0;     // within the current sample
    uint32_t position = 0;  // the current sample's number
    int32_t current = 0, next = 0;
    int32_t adpcm_step = aica::Adpcm::least_step;
    aica::Adpcm before_loop;  // what its first sample is made of
    bool knows_loop = false;
    bool loop_end_reached = false;

    aica::Stage level_stage = aica::Stage::Release, filter_stage = aica::Stage::Attack;
    uint32_t attenuation = silent;
    uint32_t cutoff = 0;
    uint32_t lfo_phase = 0;
    aica::Filter filter;

    void stop();

    template <class Visitor>
    void visit_state(Visitor& v) {  // 60 bytes
        v(phase, position);
        for (int32_t* sample : {&current, &next, &before_loop.sample}) v.range(*sample, -0x8000, 0x7FFF);
        for (int32_t* step : {&adpcm_step, &before_loop.step})
            v.range(*step, aica::Adpcm::least_step, aica::Adpcm::most_step);
        v(knows_loop, loop_end_reached);
        v.range(level_stage, aica::Stage::Attack, aica::Stage::Release);
        v.range(filter_stage, aica::Stage::Attack, aica::Stage::Release);
        v.range(attenuation, 0, silent);
        v.range(cutoff, 0, 0x1FFF);
        v(lfo_phase, filter);
        v.gap(4);
    }
};

class AicaChannels {
public:
    AicaChannels(const AicaRegisters& regs, const WaveMemory& memory) : regs_(regs), memory_(memory) {}

    void reset();
    void register_written(uint32_t offset) { changed_ |= uint64_t{1} << offset / aica::channel_size; }
    void all_changed() { changed_ = ~uint64_t{0}; }
    void key();  // on or off, as every channel's register says

    // Adds up one sample of all channels.
    void play(aica::StereoSum& output, AicaDsp::Sends& sends);

    const AicaChannel& operator[](uint32_t number) const { return channels_[number]; }
    uint16_t monitor(uint32_t number, bool filter_envelope) const;
    void clear_loop_end(uint32_t number) { channels_[number].loop_end_reached = false; }

    template <class Visitor>
    void visit_state(Visitor& v) {
        v(channels_, sample_number_, noise_);
        all_changed();
    }

private:
    // --- channels.cpp
    void read_registers();
    uint32_t level_lfo(const AicaChannel& channel, const AicaChannelSettings& settings);
    uint32_t bent_pitch(const AicaChannel& channel, const AicaChannelSettings& settings);
    void move_level(AicaChannel& channel, const AicaChannelSettings& settings) const;
    void move_filter(AicaChannel& channel, const AicaChannelSettings& settings) const;
    void advance(AicaChannel& channel, const AicaChannelSettings& settings);
    void next_sample(AicaChannel& channel, const AicaChannelSettings& settings);

    // --- samples.cpp
    void fetch(AicaChannel& channel, const AicaChannelSettings& settings);
    void fetch_adpcm(AicaChannel& channel, const AicaChannelSettings& settings, uint32_t ahead);
    uint32_t next_noise() { return noise_ = noise_ * 1103515245 + 12345; }

    const AicaRegisters& regs_;
    const WaveMemory& memory_;
    std::array<AicaChannel, aica::channels> channels_;
    std::array<AicaChannelSettings, aica::channels> settings_;
    uint64_t changed_ = ~uint64_t{0};  // whose registers were written since they were read last
    uint32_t sample_number_ = 0;       // paces the envelopes
    uint32_t noise_ = 0;
};

}  // namespace ivra
