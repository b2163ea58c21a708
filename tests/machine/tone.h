// Measures the tone in a board's sound.
#pragma once

#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <vector>

namespace ivra {

struct Tone {
    int loudness = 0;
    double hertz = 0;
};

// Measures the left side (0) or the right side (1) of interleaved stereo samples. `rate` is the sample rate.
inline Tone tone_in(const std::vector<int16_t>& pairs, unsigned side, double rate) {
    Tone tone;
    unsigned rises = 0;
    for (size_t i = 2 + side; i < pairs.size(); i += 2) {
        tone.loudness = std::max(tone.loudness, std::abs(int{pairs[i]}));
        rises += pairs[i - 2] < 0 && pairs[i] >= 0;
    }
    tone.hertz = rises * rate / (static_cast<double>(pairs.size()) / 2);
    return tone;
}

}  // namespace ivra
