// Mixes a board's two sound outputs for the player's speakers.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "base/low_pass.h"
#include "options/run_options.h"

namespace ivra {

class SoundMixer {
public:
    SoundMixer(SoundMode mode, double optional_level);  // the optional board's level in the mix, in dB

    uint32_t channels() const { return mode_ == SoundMode::Quad ? 4 : 2; }
    void set_mode(SoundMode mode, double optional_level);
    // Call this if the optional output drives a woofer. The output is then played like this:
    //     SoundMode::Optional  left channel on both speakers
    //     SoundMode::Mix       left channel on both speakers, without the high notes
    //     SoundMode::Quad      unchanged
    void set_woofer(LowPass low_pass) { woofer_ = low_pass; }

    // Mixes interleaved stereo samples. Returns interleaved samples for all of the mode's channels, valid
    // until the next call.
    std::span<const int16_t> mix(std::span<const int16_t> main, std::span<const int16_t> optional);

private:
    struct Pair {
        int16_t left, right;
    };
    Pair optional_pair(std::span<const int16_t> optional, size_t at);
    int16_t add(int16_t main, int16_t optional) const;

    SoundMode mode_ = SoundMode::Main;
    int32_t optional_gain_ = 0;  // 32,768 is the full level
    std::optional<LowPass> woofer_;
    std::vector<int16_t> mixed_;
};

}  // namespace ivra
