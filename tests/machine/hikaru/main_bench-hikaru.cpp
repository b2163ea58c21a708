// How many times as fast as the real board a game runs on this computer, without a screen, and where the time
// of a frame goes:
//
//     bench-hikaru [FRAMES]
#include <cstdio>
#include <cstdlib>

#include "machine/hikaru/scripted_board.h"

int main(int count, char** arguments) {
    using namespace ivra;
    const unsigned frames = count > 1 ? static_cast<unsigned>(std::atoi(arguments[1])) : 600;
    ScriptedBoard test({}, {}, {.statistics = true});
    const PartTimes before = test.board.part_times();
    test.run_frames(frames);
    const PartTimes after = test.board.part_times();
    const double seconds = after.total() - before.total();
    std::printf("%u frames: %.1f times real time, %.2f ms a frame\n", frames,
                frames * static_cast<double>(test.board.frame_period()) / 1e9 / seconds,
                seconds * 1000 / frames);
}
