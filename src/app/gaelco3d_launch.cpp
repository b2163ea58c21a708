/*
 * Runs one Gaelco 3D game from board to finish in a single call. The board is built first,
 * KeptMemories then loads its files into it, and the seat is written on top of what was loaded.
 * The picture stays attached to the display while run_board() plays.
 */
#include <cstdio>

#include "app/launch.h"
#include "base/environment.h"
#include "base/folders.h"
#include "host/render/gaelco3d/picture.h"
#include "machine/gaelco3d/gaelco3d.h"
#include "options/cabinet_link.h"

namespace ivra {

RunEnd run_gaelco3d(const Host& host, const RunOptions& options, const Game& game) {
    if (!Gaelco3d::can_run(game)) return RunEnd::NotStarted;
    const NetLinkSettings link = choose_link(read_net_link_settings(host.settings), game);
    RunOptions sound_options = options;
    // Unless IVRA_TURNS says otherwise, skip_waiting is true. Ranges are kept if the game learns
    // them and the player wants to keep the calibration.
    Gaelco3d board(
        game, {.verbose = options.verbose,
               .skip_waiting = env_flag_or("IVRA_TURNS", true),
               .keep_ranges = game.learns_range && player_settings(host.settings, game.name).keep_calibration,
               .woofer_cutoff = game_sound_settings(sound_options, game, host.settings).woofer_cutoff,
               .link = link});

    const std::string folder = saves_path(game.name, options.saves_dir);
    KeptMemories kept(board, folder,
                      [&](const std::string& memory) { return path_join(folder, memory + ".bin"); });
    // Must come after `kept` is built, or a loaded file could replace the seat.
    board.write_seat(link);
    host.display.attach({.title = game.title,
                         .picture = std::make_unique<gaelco3d::Picture>(),
                         .wide_columns = game.widescreen ? 576U : 0U});
    const RunEnd end = run_board(host, options, game, board, kept);
    host.display.detach();
    (void)kept.finish();  // it has told what could not be kept
    return end;
}

}  // namespace ivra
