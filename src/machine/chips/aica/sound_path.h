// Computes what each channel adds to an output sample. A channel interpolates between two of its own samples,
// filters the result and scales it for each output. Every value is an array with one element per channel, so
// that the compiler can vectorise loops over the channels.
#pragma once

#include <emmintrin.h>

#include <algorithm>
#include <array>
#include <cstdint>

#include "machine/chips/aica/mixing.h"
#include "machine/chips/aica/registers.h"

namespace ivra::aica {

template <class T>
using Row = std::array<T, channels>;

struct SoundPath {
    static constexpr unsigned volume_bits = 21;
    static constexpr int32_t full_volume = 1 << volume_bits;
    static constexpr uint32_t one_sample = 0x40000;  // how far the phase moves from one sample to the next

    // --- The progress of each channel
    Row<uint32_t> phase;  // the position between `current` and `next`
    Row<int32_t> current, next;
    Row<uint32_t> lfo_phase;
    Row<int32_t> y1, y2, rest;  // the filter's last two outputs and its rounding error

    // --- Set by registers and envelopes
    Row<uint32_t> pitch, lfo_speed, lfo_runs;  // lfo_runs: all ones or 0
    Row<int32_t> filtered, b, a1, a2, keeps_rest;
    Row<int32_t> volume, left, right, effect;

    int32_t interpolate(uint32_t n) const {
        const auto between = static_cast<int32_t>(phase[n] >> 4 & 0x3FFF);
        return (current[n] + (between * (next[n] - current[n]) >> 14)) * 16;
    }
    int32_t filter(uint32_t n, int32_t sample);
    void tune_filter(uint32_t n, uint32_t cutoff, uint32_t resonance);
    int32_t amplify(uint32_t n, int32_t sample) const { return scaled(sample, volume[n], volume_bits); }
    int32_t to_left(uint32_t n, int32_t sample) const { return scaled(sample, left[n], gain_bits); }
    int32_t to_right(uint32_t n, int32_t sample) const { return scaled(sample, right[n], gain_bits); }
    int32_t to_effect(uint32_t n, int32_t sample) const { return scaled(sample, effect[n], gain_bits); }

    void restart(uint32_t n) {
        phase[n] = lfo_phase[n] = 0;
        current[n] = next[n] = y1[n] = y2[n] = rest[n] = 0;
    }
    void advance(uint32_t n) {
        phase[n] += pitch[n];
        lfo_phase[n] = (lfo_phase[n] + lfo_speed[n]) & lfo_runs[n];
    }

    // Returns the set of channels that have reached their next sample, and subtracts `one_sample` from their
    // phases.
    uint64_t reach_samples() {
        uint64_t set = 0;
        for (uint32_t n = 0; n < channels; n += 4) {
            const auto place = reinterpret_cast<__m128i*>(&phase[n]);
            const __m128i phases = _mm_loadu_si128(place);
            const __m128i reached = _mm_cmpgt_epi32(phases, _mm_set1_epi32(one_sample - 1));
            _mm_storeu_si128(place,
                             _mm_sub_epi32(phases, _mm_and_si128(reached, _mm_set1_epi32(one_sample))));
            set |= uint64_t(_mm_movemask_ps(_mm_castsi128_ps(reached))) << n;
        }
        return set;
    }

    template <class Visitor>
    void visit_state(Visitor& v) {  // 28 bytes per channel
        for (uint32_t& place : phase) v.index(place, one_sample);
        v(lfo_phase);
        for (Row<int32_t>* samples : {&current, &next})
            for (int32_t& sample : *samples) v.range(sample, -0x8000, 0x7FFF);
        for (Row<int32_t>* outputs : {&y1, &y2})
            for (int32_t& output : *outputs) v.range(output, -0x80000, 0x7FFFF);
        for (int32_t& left_over : rest) v.range(left_over, -0x3FFFFFFF, 0);
    }
};

// Computes the filter even if the channel doesn't use it, because this avoids branches.
inline int32_t SoundPath::filter(uint32_t n, int32_t sample) {
    const int64_t sum =
        int64_t{a1[n]} * y1[n] - int64_t{b[n]} * sample - int64_t{a2[n]} * y2[n] - (rest[n] & keeps_rest[n]);
    const auto whole = static_cast<int32_t>(static_cast<uint64_t>(sum) >> 30);
    const int32_t output = std::clamp(whole, -0x80000, 0x7FFFF);
    const auto choose = [on = filtered[n]](int32_t yes, int32_t no) { return (yes & on) | (no & ~on); };
    rest[n] = choose(-(static_cast<int32_t>(sum) & 0x3FFFFFFF), rest[n]);
    y2[n] = choose(y1[n], y2[n]);
    y1[n] = choose(output, y1[n]);
    return choose(output, sample);
}

}  // namespace ivra::aica
