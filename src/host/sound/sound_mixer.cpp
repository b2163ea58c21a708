/*
 * Turns a frame of both boards' stereo sound into what the speakers get. mix() takes its length
 * from the main board's samples, fetches each matching pair through optional_pair(), and lets the
 * mode decide what goes into mixed_. That buffer is cleared and refilled by each call.
 */
#include "host/sound/sound_mixer.h"

#include <cmath>

#include "base/bytes.h"

namespace ivra {

SoundMixer::SoundMixer(SoundMode mode, double optional_level) {
    set_mode(mode, optional_level);
}

void SoundMixer::set_mode(SoundMode mode, double optional_level) {
    mode_ = mode;
    // Turns decibels into a factor with 15 fractional bits: 0 dB gives 32768, and -6 dB gives
    // 16423.
    optional_gain_ = static_cast<int32_t>(std::lround(std::pow(10, optional_level / 20) * 32768));
}

std::span<const int16_t> SoundMixer::mix(std::span<const int16_t> main, std::span<const int16_t> optional) {
    mixed_.clear();
    for (size_t i = 0; i + 1 < main.size(); i += 2) {
        const Pair first{main[i], main[i + 1]}, second = optional_pair(optional, i);
        switch (mode_) {
            case SoundMode::Main: mixed_.insert(mixed_.end(), {first.left, first.right}); break;
            case SoundMode::Optional: mixed_.insert(mixed_.end(), {second.left, second.right}); break;
            case SoundMode::Mix:
                mixed_.insert(mixed_.end(), {add(first.left, second.left), add(first.right, second.right)});
                break;
            case SoundMode::Quad:
                mixed_.insert(mixed_.end(), {first.left, first.right, second.left, second.right});
                break;
        }
    }
    return mixed_;
}

SoundMixer::Pair SoundMixer::optional_pair(std::span<const int16_t> optional, size_t at) {
    // Where the optional samples end early or are absent, silence takes their place, so the main
    // sound keeps its full length.
    const Pair pair = at + 1 < optional.size() ? Pair{optional[at], optional[at + 1]} : Pair{};
    if (!woofer_ || mode_ == SoundMode::Quad) return pair;
    const int16_t mono = mode_ == SoundMode::Mix ? woofer_->filter(pair.left) : pair.left;
    return {mono, mono};
}

int16_t SoundMixer::add(int16_t main, int16_t optional) const {
    // The product needs 64 bits: at 7 dB, a full-scale sample times the gain no longer fits in 32.
    return limit_16(main + (int64_t{optional_gain_} * optional >> 15));
}

}  // namespace ivra
