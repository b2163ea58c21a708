// Runs the test game without a screen. Prints its speed on this computer, as a multiple of the real board's,
// and where the main thread's time goes:
//
//     bench-gaelco3d [FRAMES [GAME [SCALE]]]
//
// "picture" is how long the picture takes to finish after a frame's end; other threads draw most of it during
// the frame. With a SCALE of 2 or more nothing is drawn, since that would be the graphics card's work.
#include <cstdlib>

#include "machine/bench.h"
#include "machine/gaelco3d/gaelco3d.h"
#include "machine/gaelco3d/test_game.h"

using namespace ivra;

int main(int count, char** arguments) {
    const unsigned frames = count > 1 ? static_cast<unsigned>(std::atoi(arguments[1])) : 1200;
    const Game game = test_game(count > 2 ? arguments[2] : "proving");
    if (game.name.empty() || !Gaelco3d::can_run(game)) return 2;
    FrameInputs inputs;
    if (count > 3) inputs.picture.scale = static_cast<uint32_t>(std::atoi(arguments[3]));

    Gaelco3d board(game, {.statistics = true});
    bench(board, frames, inputs);
}
