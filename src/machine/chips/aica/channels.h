// The AICA's 64 channels. Each plays samples from the wave RAM through a filter, two envelopes and a slow
// oscillator, and sends the result to the output and to the effects.
#pragma once

#include <array>
#include <bit>
#include <cstdint>

#include "machine/chips/aica/channel_settings.h"
#include "machine/chips/aica/dsp.h"
#include "machine/chips/aica/envelope.h"
#include "machine/chips/aica/mixing.h"
#include "machine/chips/aica/registers.h"
#include "machine/chips/aica/sound_path.h"
#include "machine/chips/aica/wave_memory.h"

namespace ivra {

namespace aica {

// Calls a function for every channel in a set. A set has one bit for each channel.
template <class Function>
void for_each(uint64_t set, Function function) {
    for (; set != 0; set &= set - 1) function(static_cast<uint32_t>(std::countr_zero(set)));
}

// ADPCM: four bits say how a sample differs from the previous one.
struct Adpcm {
    static constexpr int32_t least_step = 0x7F, most_step = 0x6000;

    int32_t sample = 0;
    int32_t step = least_step;
};

}  // namespace aica

// The part of a channel's state that is not needed for every output sample. The rest is in SoundPath.
struct AicaChannel {
    static constexpr uint32_t first_attenuation = 640, last_heard = 959, silent = 0x1FFF;

    // --- Samples
    uint32_t position = 0;        // index of the current sample
    uint32_t straight_until = 0;  // samples before this index do not need follow_loop()
    int32_t adpcm_step = aica::Adpcm::least_step;
    aica::Adpcm ahead;  // the next sample, decoded from ahead_nibble
    uint32_t ahead_nibble = 0;
    aica::Adpcm before_loop;  // the decoder's state before the loop's first sample
    bool knows_loop = false;
    bool loop_end_reached = false;

    // --- Envelopes
    aica::Stage level_stage = aica::Stage::Release, filter_stage = aica::Stage::Attack;
    uint32_t attenuation = silent;
    uint32_t cutoff = 0;

    template <class Visitor>
    void visit_state(Visitor& v) {  // 28 bytes
        v(position);
        v.range(before_loop.sample, -0x8000, 0x7FFF);
        for (int32_t* step : {&adpcm_step, &before_loop.step})
            v.range(*step, aica::Adpcm::least_step, aica::Adpcm::most_step);
        v(knows_loop, loop_end_reached);
        v.range(level_stage, aica::Stage::Attack, aica::Stage::Release);
        v.range(filter_stage, aica::Stage::Attack, aica::Stage::Release);
        v.range(attenuation, 0, silent);
        v.range(cutoff, 0, 0x1FFF);
    }
};

class AicaChannels {
public:
    AicaChannels(const AicaRegisters& regs, const WaveMemory& memory) : regs_(regs), memory_(memory) {}

    void reset();
    void register_written(uint32_t offset) { changed_ |= uint64_t{1} << offset / aica::channel_size; }
    void all_changed() { changed_ = ~uint64_t{0}; }
    void key();  // turns channels on or off according to their registers

    // Adds one sample of every channel to the output and to the effects' inputs.
    void play(aica::StereoSum& output, AicaDsp::Sends& sends);
    // If true, play() processes the channels together whenever many are active and at most one uses noise.
    // This is faster. In all other cases, play() processes the channels one by one.
    bool at_once = true;

    uint16_t position(uint32_t number) const { return static_cast<uint16_t>(channels_[number].position); }
    uint16_t monitor(uint32_t number, bool filter_envelope) const;
    void clear_loop_end(uint32_t number) { channels_[number].loop_end_reached = false; }

    template <class Visitor>
    void visit_state(Visitor& v) {  // 3,848 bytes
        v(path_, channels_);
        v.gap(4 * aica::channels);
        v(sample_number_, noise_);
        if (v.keeps()) all_changed();
    }

private:
    // --- channels.cpp
    void read_registers();
    void set_up(uint32_t n);
    void start(uint32_t n);
    void stop(uint32_t n);
    void play_at_once(aica::StereoSum& output, AicaDsp::Sends& sends);
    void play_in_turn(aica::StereoSum& output, AicaDsp::Sends& sends);
    bool in(uint64_t set, uint32_t n) const { return set >> n & 1; }

    // --- envelopes.cpp, with the slow oscillator
    void move_envelopes(uint32_t n);
    void move_level(uint32_t n);
    void move_filter(uint32_t n);
    int32_t volume(uint32_t n);
    uint32_t level_wave(uint32_t n);
    uint32_t pitch_with_vibrato(uint32_t n);

    // --- samples.cpp
    void next_samples();  // moves every channel on to the sample that its phase has reached
    void next_samples(uint32_t n);
    void next_sample(uint32_t n);
    void follow_loop(uint32_t n);
    void load_samples(uint32_t n);
    void load_pcm(uint32_t n, uint32_t ahead);
    void load_adpcm(uint32_t n, uint32_t ahead);
    uint32_t nibble(uint32_t n, uint32_t number) const;
    uint32_t next_noise() { return noise_ = noise_ * 1103515245 + 12345; }

    const AicaRegisters& regs_;
    const WaveMemory& memory_;
    aica::SoundPath path_{};
    std::array<AicaChannel, aica::channels> channels_;
    uint32_t sample_number_ = 0;  // counts output samples, to time the envelopes
    uint32_t noise_ = 0;

    // --- Decoded registers, and sets with one bit per channel
    std::array<AicaChannelSettings, aica::channels> settings_;
    uint64_t changed_ = ~uint64_t{0};  // channels whose registers must be read again
    uint64_t sounding_ = 0;
    uint64_t noisy_ = 0;
    uint64_t tremolo_ = 0;  // channels whose level is changed by the slow oscillator
    uint64_t vibrato_ = 0;  // channels whose pitch is changed by the slow oscillator
};

}  // namespace ivra
