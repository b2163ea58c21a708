// How many times as fast as the real board the test game runs on this computer, without a screen, and where
// the main thread's time of a frame goes:
//
//     bench-rollext [FRAMES [SCALE]]
//
// "chip" is all of the TMS320C82, "picture" what is left to do when a frame ends. From a scale of 2 on the
// graphics card would draw it.
#include <cstdlib>

#include "machine/bench.h"
#include "machine/rollext/rollext.h"
#include "machine/rollext/test_game.h"

using namespace ivra;

int main(int count, char** arguments) {
    const unsigned frames = count > 1 ? static_cast<unsigned>(std::atoi(arguments[1])) : 600;
    const Game game = slope_game();
    if (game.name.empty()) return 2;
    FrameInputs inputs;
    if (count > 2) inputs.picture.scale = static_cast<uint32_t>(std::atoi(arguments[2]));

    Rollext board(game, {.measure = true});
    bench(board, frames, inputs);
}
