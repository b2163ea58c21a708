// The sound latch's four channels after their filters: two for the speakers, and two for woofers.
#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "base/bytes.h"
#include "machine/rollext/output_filter.h"

namespace ivra::rollext {

class SoundOutput {
public:
    explicit SoundOutput(double rate)
        : filters_{OutputFilter(speaker_stages, rate), OutputFilter(speaker_stages, rate),
                   OutputFilter(woofer_stages, rate), OutputFilter(woofer_stages, rate)} {}

    void begin_frame() { speakers_.clear(), woofers_.clear(); }
    void take_sample(const std::array<uint8_t, 8>& latch) {
        for (size_t channel = 0; channel < filters_.size(); ++channel) {
            const auto sample = load_be<int16_t>(&latch[2 * channel]);
            (channel < 2 ? speakers_ : woofers_).push_back(filters_[channel].filter(sample));
        }
    }

    // Pairs of left and right samples since the frame began.
    const std::vector<int16_t>& speakers() const { return speakers_; }
    const std::vector<int16_t>& woofers() const { return woofers_; }

private:
    std::array<OutputFilter, 4> filters_;
    std::vector<int16_t> speakers_, woofers_;
};

}  // namespace ivra::rollext
