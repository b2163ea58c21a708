// The pace of the AICA's envelopes.
#pragma once

#include <algorithm>
#include <cstdint>

namespace ivra::aica {

enum class Stage : uint8_t { Attack, Decay1, Decay2, Release };

// An envelope moves in steps. A higher `rate_` makes it faster:
//   - Up to 47, all steps are small. A higher rate makes them more frequent.
//   - From 48 on, there is a step at every second sample. A higher rate makes the steps larger.
class EnvelopeRate {
public:
    EnvelopeRate() = default;
    // `rate`: the value in a register, 0 to 31. If it is 0, the envelope never moves.
    EnvelopeRate(uint32_t rate, uint32_t faster) : rate_(rate == 0 ? 0 : std::min(rate * 2 + faster, 60u)) {
        if (rate_ != 0) wait_ = rate_ > 47 ? 1 : (1u << shift()) - 1;
    }

    static bool any_moves(uint32_t sample_number) { return sample_number % 2 == 0; }
    bool moves(uint32_t sample_number) const {
        if ((sample_number & wait_) != 0) [[likely]]
            return false;
        if (rate_ > 47) return true;
        // Only every 2^shift()-th sample gets here. Of eight such samples, the envelope moves at five, six,
        // seven or all eight. `chances` has a byte for each of these four cases, with one bit per sample.
        constexpr uint32_t chances = 0xFFFDDDD5;
        return rate_ != 0 && (chances >> ((rate_ - 1) % 4 * 8 + (sample_number >> shift() & 7)) & 1) != 0;
    }

    // The size of the envelope's steps, as an exponent of 2: 0 to 3 mean 1, 2, 4 or 8 times the smallest
    // step.
    uint32_t step_exponent(uint32_t sample_number) const {
        if (rate_ <= 47) return 0;
        const uint32_t step = rate_ - 48;
        return step / 4 + (step % 4 > (sample_number >> 1 & 1) ? 1 : 0);
    }

private:
    uint32_t shift() const { return 12 - (rate_ - 1) / 4; }

    uint32_t rate_ = 0;
    uint32_t wait_ = ~0u;  // the envelope can only move if sample_number & wait_ is 0
};

}  // namespace ivra::aica
