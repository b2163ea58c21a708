// Runs a game without a screen. Prints its speed compared with a real board, and how long each part of the
// board takes per frame:
//
//     bench-hikaru [FRAMES [GAME ROMS-FOLDER]]
//
// By default it runs Ivra's own game.
#include <cstdlib>

#include "library/listed_game.h"
#include "machine/bench.h"
#include "machine/hikaru/hikaru.h"

using namespace ivra;
using namespace ivra::hikaru;

int main(int count, char** arguments) {
    const unsigned frames = count > 1 ? static_cast<unsigned>(std::atoi(arguments[1])) : 1200;
    const char* const name = count > 2 ? arguments[2] : "lantern";
    const char* const roms = count > 3 ? arguments[3] : IVRA_SOURCE_DIR "/data/roms";

    const Game game = listed_game(IVRA_SOURCE_DIR "/data/ivra-games.json", roms, name);
    if (!Hikaru::can_run(game)) return 2;

    Options options = read_options(false);
    options.statistics = true;
    Hikaru board(game, options);
    bench(board, frames);
}
