// The sound that shakes a player's pad as it shakes the seat of the cabinet.
#pragma once

#include <cstdint>
#include <vector>

#include "base/low_pass.h"
#include "library/game.h"
#include "machine/board.h"

namespace ivra {

// Where the cabinet's second sound board drives the seat, that is its sound. Where nothing is wired to it,
// the seat takes the low notes of the main one.
class ShakingSound {
public:
    ShakingSound(const Game& game, uint32_t rate);  // pairs a second

    // Of the frame just run, interleaved stereo. It stands until the next call.
    const std::vector<int16_t>& of(const Board& board);

private:
    const bool takes_low_notes_;
    std::vector<int16_t> low_notes_;
    LowPass woofer_;
};

}  // namespace ivra
