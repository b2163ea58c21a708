// Runs a board without a screen. Prints its speed as a multiple of the real board's, and how long each of its
// parts takes per frame.
#pragma once

#include <cstdio>

#include "machine/frame_inputs.h"

namespace ivra {

template <class Board>
void bench(Board& board, unsigned frames, const FrameInputs& inputs = {}) {
    const auto before = board.part_times();
    for (unsigned i = 0; i < frames; ++i) board.run_frame(inputs);
    const auto after = board.part_times();

    const double seconds = after.total() - before.total();
    std::printf("%u frames: %.1f times real time, %.2f ms a frame:", frames,
                frames * static_cast<double>(board.frame_period()) / 1e9 / seconds, seconds * 1000 / frames);
    for (unsigned i = 0; i < after.names.size(); ++i) {
        const auto part = static_cast<decltype(after)::Part>(i);
        std::printf(" %s %.3f", after.names[i], (after.seconds(part) - before.seconds(part)) * 1000 / frames);
    }
    std::printf("\n");
}

}  // namespace ivra
