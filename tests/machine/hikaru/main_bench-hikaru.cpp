// How many times as fast as the real board a game runs on this computer, without a screen, and where the time
// of a frame goes:
//
//     bench-hikaru [FRAMES [GAME ROMS-FOLDER]]
//
// Without a name it is Ivra's own game.
#include <cstdio>
#include <cstdlib>

#include "library/rom_sections.h"
#include "machine/hikaru/hikaru.h"

using namespace ivra;
using namespace ivra::hikaru;

int main(int count, char** arguments) {
    const unsigned frames = count > 1 ? static_cast<unsigned>(std::atoi(arguments[1])) : 1200;
    const char* const name = count > 2 ? arguments[2] : "lantern";
    const char* const roms = count > 3 ? arguments[3] : IVRA_SOURCE_DIR "/data/roms";

    GameList games;
    RomFinder finder(roms, "");
    if (!games.load(IVRA_SOURCE_DIR "/data/ivra-games.json")) return 2;
    const auto game = game_load_roms(games, finder, name);
    if (!game || !Hikaru::can_run(*game)) return 2;

    Options options = read_options(false);
    options.statistics = true;
    Hikaru board(*game, options);
    const PartTimes before = board.part_times();
    for (unsigned i = 0; i < frames; ++i) board.run_frame({});
    const PartTimes after = board.part_times();

    const double seconds = after.total() - before.total();
    std::printf("%u frames: %.1f times real time, %.2f ms a frame:", frames,
                frames * static_cast<double>(board.frame_period()) / 1e9 / seconds, seconds * 1000 / frames);
    for (unsigned i = 0; i < PartTimes::Parts; ++i) {
        const auto part = static_cast<PartTimes::Part>(i);
        std::printf(" %s %.3f", PartTimes::names[i],
                    (after.seconds(part) - before.seconds(part)) * 1000 / frames);
    }
    std::printf("\n");
}
