/*
 * Returns the second sound board's samples as they are, or mixes the main sound to mono and
 * low-pass filters it for games without that board's wiring.
 */
#include "host/run/shaking_sound.h"

namespace ivra {

ShakingSound::ShakingSound(const Game& game, uint32_t rate)
    : takes_low_notes_(game.optional_vibration && game.cabinet_woofer && optional_board_unwired(game)),
      woofer_(120, rate) {}

const std::vector<int16_t>& ShakingSound::of(const Board& board) {
    if (!takes_low_notes_) return board.sound_samples(1);
    const std::vector<int16_t>& main = board.sound_samples(0);
    low_notes_.resize(main.size());
    for (size_t i = 0; i + 1 < main.size(); i += 2) {
        // The sum is computed as int, so 30000 and 30000 give 30000 without overflow.
        const auto both = static_cast<int16_t>((main[i] + main[i + 1]) / 2);
        low_notes_[i] = low_notes_[i + 1] = woofer_.filter(both);
    }
    return low_notes_;
}

}  // namespace ivra
