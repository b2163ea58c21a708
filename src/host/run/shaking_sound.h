// The sound that shakes the seat of the cabinet. A player's pad vibrates with this sound.
#pragma once

#include <cstdint>
#include <vector>

#include "base/low_pass.h"
#include "library/game.h"
#include "machine/board.h"

namespace ivra {

// The sound of the second sound board, which shakes the seat. If nothing is wired to that board, the low
// notes of the main sound are used instead.
class ShakingSound {
public:
    ShakingSound(const Game& game, uint32_t rate);  // `rate`: sample pairs per second

    // Returns the sound of the last frame in interleaved stereo. Valid until the next call.
    const std::vector<int16_t>& of(const Board& board);

private:
    const bool takes_low_notes_;
    std::vector<int16_t> low_notes_;
    LowPass woofer_;
};

}  // namespace ivra
