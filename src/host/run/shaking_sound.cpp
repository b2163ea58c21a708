#include "host/run/shaking_sound.h"

#include <algorithm>
#include <cmath>

namespace ivra {

ShakingSound::ShakingSound(const Game& game)
    : takes_low_notes_(game.option_vibration && game.cabinet_woofer && option_board_unwired(game)) {}

const std::vector<int16_t>& ShakingSound::of(const Board& board) {
    if (!takes_low_notes_) return board.sound_samples(1);
    filter(board.sound_samples(0));
    return low_notes_;
}

// A Butterworth filter of the second order, which lets pass what lies below 120 Hz at 44,100 samples a
// second.
void ShakingSound::filter(const std::vector<int16_t>& samples) {
    constexpr double b0 = 7.220309641753521e-05, b1 = 1.4440619283507042e-04, b2 = b0;
    constexpr double a1 = -1.9758222020741687, a2 = 0.9761110144598387;
    low_notes_.resize(samples.size());
    for (size_t i = 0; i + 1 < samples.size(); i += 2) {
        const double x = (samples[i] + samples[i + 1]) / 2;
        const double y = b0 * x + b1 * x1_ + b2 * x2_ - a1 * y1_ - a2 * y2_;
        x2_ = std::exchange(x1_, x);
        y2_ = std::exchange(y1_, y);
        low_notes_[i] = low_notes_[i + 1] = static_cast<int16_t>(std::clamp(std::lround(y), -32768L, 32767L));
    }
}

}  // namespace ivra
