// Runs the test game without a screen. Prints its speed as a multiple of the real board's, and what the main
// thread spends its time on:
//
//     bench-gaelco3d [FRAMES [GAME [SCALE]]]
//
// "picture" is the time that the main thread waits for the picture at the end of a frame. Other threads draw
// most of the picture earlier. With a SCALE of 2 or more, the picture is left to the graphics card, which
// this program doesn't use.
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
