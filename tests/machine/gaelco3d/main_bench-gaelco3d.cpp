// How many times as fast as the real board the test game runs on this computer, without a screen, and where
// the main thread's time of a frame goes:
//
//     bench-gaelco3d [FRAMES [GAME [SCALE]]]
//
// "picture" is what is left to do when a frame ends; the board's own picture is drawn by other threads until
// then. From a scale of 2 on the graphics card would draw it.
#include <cstdio>
#include <cstdlib>

#include "machine/gaelco3d/gaelco3d.h"
#include "machine/gaelco3d/test_game.h"

using namespace ivra;

int main(int count, char** arguments) {
    const unsigned frames = count > 1 ? static_cast<unsigned>(std::atoi(arguments[1])) : 1200;
    const Game game = test_game(count > 2 ? arguments[2] : "proving");
    if (game.name.empty() || !Gaelco3d::can_run(game)) return 2;
    FrameInputs inputs;
    if (count > 3) inputs.picture.scale = static_cast<uint32_t>(std::atoi(arguments[3]));

    Gaelco3d board(game, {.measure = true});
    const auto before = board.part_times();
    for (unsigned i = 0; i < frames; ++i) board.run_frame(inputs);
    const auto after = board.part_times();

    const double seconds = after.total() - before.total();
    std::printf("%u frames: %.1f times real time, %.2f ms a frame:", frames,
                frames * static_cast<double>(board.frame_period()) / 1e9 / seconds, seconds * 1000 / frames);
    for (unsigned i = 0; i < gaelco3d::Parts::Count; ++i) {
        const auto part = static_cast<gaelco3d::Parts::Part>(i);
        std::printf(" %s %.3f", after.names[part],
                    (after.seconds(part) - before.seconds(part)) * 1000 / frames);
    }
    std::printf("\n");
}
