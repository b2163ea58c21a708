/*
 * Launches a Hikaru game in one call and cleans up after it. Building KeptMemories loads the saved
 * files into the board. The clock message, the EEPROM setup and the seat follow, because they
 * depend on what was loaded. After the run, the memories can be dumped for study, and the files
 * are finished before the result is decided.
 */
#include <cstdio>

#include "app/hikaru_cabinet.h"
#include "app/launch.h"
#include "base/environment.h"
#include "base/files.h"
#include "base/folders.h"
#include "host/render/hikaru/picture.h"
#include "host/run/cards.h"
#include "machine/hikaru/hikaru.h"
#include "options/cabinet_link.h"

namespace ivra {

using namespace hikaru;

namespace {

// Into the current folder.
void write_dumps(const Hikaru& board) {
    for (const Hikaru::NamedMemory& memory : board.memories())
        write_file_replacing(board.game_name() + "-" + memory.name + ".bin", memory.bytes);
    // An empty state means there is nothing to dump for the network board.
    if (const auto network_board = board.network_board_state(); !network_board.empty())
        write_file_replacing(board.game_name() + "-netbd.bin", network_board);
}

void set_up_cabinet(Hikaru& board, const Game& game, const NetLinkSettings& link, bool is_new) {
    for (KeptMemory& memory : board.kept_memories()) {
        if (memory.name != "mie_eeprom") continue;
        // The memory must hold at least MieEeprom::extent bytes, because first() has no result for
        // a shorter span.
        const auto eeprom = std::span(memory.bytes).first<MieEeprom::extent>();
        if (is_new) set_up_new_cabinet(eeprom, game);
        set_up_link(eeprom, game, link);
        // Hands the edited settings back to the board. Without a new cabinet or a link change,
        // these are the bytes it already had.
        board.restore_memory(memory);
    }
}

void tell_clock(const Hikaru& board, const std::string& path, bool was_loaded) {
    // An empty path means that the clock is not kept, so there is nothing to tell.
    if (path.empty()) return;
    if (was_loaded)
        std::printf("AICA: clock file '%s': %d s ahead of the host\n", path.c_str(), board.clock_lead());
    else
        std::printf("AICA: clock file '%s' not found: the time of the host\n", path.c_str());
}

}  // namespace

RunEnd run_hikaru(const Host& host, const RunOptions& options, const Game& game) {
    if (!Hikaru::can_run(game)) return RunEnd::NotStarted;
    Options board_options = read_options(options.verbose);
    board_options.link = choose_link(read_net_link_settings(host.settings), game);
    const bool dumps = env_flag("IVRA_DUMPS");
    Hikaru board(game, board_options);

    const std::string folder = saves_path(game.name, options.saves_dir);
    if (folder.empty())
        std::printf("saves: none\n");
    else
        std::printf("saves: '%s'\n", folder.c_str());
    KeptMemories kept(board, folder,
                      [&](const std::string& memory) { return board_options.kept_file(folder, memory); });
    tell_clock(board, board_options.kept_file(folder, "clock"), kept.was_loaded("clock"));
    // An EEPROM that came from no file counts as a new cabinet. Settings that were loaded are not
    // replaced by those of the games list.
    set_up_cabinet(board, game, board_options.link, !kept.was_loaded("mie_eeprom"));
    set_up_seat(board, game, board_options.link, !board_options.kept_file(folder, "nvram").empty());

    hand_out_card(board.card_reader(), path_join(folder, "cards"), host.settings, game.name);

    const auto is_held = [&](uint32_t key) { return host.keyboard.is_held(key); };
    host.display.attach({.title = game.title,
                         .picture = std::make_unique<Picture>(picture_options(game.name, is_held)),
                         .wide_columns = game.widescreen ? screen_width : 0});
    const RunEnd end = run_board(host, options, game, board, kept);
    host.display.detach();

    if (dumps) write_dumps(board);
    // finish() stands first so that it runs after every game, even if no restart is wanted. A
    // restart is refused if the files could not be written, because the new start would not find
    // the settings.
    if (kept.finish() || !board.wants_restart()) return end;
    std::fprintf(stderr, "ERROR: '%s': its settings could not be kept: not started again\n",
                 game.name.c_str());
    return RunEnd::NotStarted;
}

}  // namespace ivra
