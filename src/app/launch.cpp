/*
 * Takes a game from its name to its end. run_game() loads it and settles the cabinet and sound,
 * run_machine() builds the machine around its kept memories, and run_board() loads a first state
 * if one is asked for and plays. The memories are saved on the normal way out, and also from hooks
 * that run when the program is about to die. A RunEnd travels back up through all these steps.
 */
#include "app/launch.h"

#include <algorithm>
#include <cstdio>
#include <variant>

#include "app/loading.h"
#include "base/environment.h"
#include "base/fatal.h"
#include "base/folders.h"
#include "base/log.h"
#include "host/render/renderer_fatal.h"
#include "host/run/save_states.h"
#include "options/known_settings.h"
#include "platform/x_errors.h"

namespace ivra {

namespace {

void choose_cabinet(Game& game, const Settings& settings) {
    // The player's choice goes before the default of the game.
    const std::string cabinet = player_settings(settings, game.name).cabinet.value_or(game.default_cabinet);
    if (cabinet_choose(game, cabinet) && cabinet != "standard") std::printf("cabinet: %s\n", cabinet.c_str());
}

bool load_first_state(const std::string& path, Board& board, Display& display) {
    // No path counts as success. A state that was asked for but can't be loaded stops the run
    // before play.
    if (path.empty()) return true;
    if (!SaveStates(board, display).load(path)) return false;
    std::printf("loaded state '%s', frame %u\n", path.c_str(), board.frame_count());
    return true;
}

std::unique_ptr<AudioOutput> open_sound(const GameStart& start, const Board& board) {
    const RunOptions& options = start.options;
    // A null result means that the game runs without sound: no mode is set, the run is
    // unthrottled, or the output can't be opened.
    if (!start.sound.mode) return nullptr;
    if (options.unthrottled) {
        // Told only to a player who asked for a sound mode, since the two options contradict each
        // other.
        if (options.sound_mode_given) std::fprintf(stderr, "sound: not with -u\n");
        return nullptr;
    }
    auto sound = AudioOutput::open({.mode = *start.sound.mode,
                                    .optional_level = start.sound.level_db,
                                    .device = options.sound_device,
                                    .rate = board.sound_rate()});
    if (!sound) return nullptr;
    sound->set_volume(options.volume);
    if (start.game.woofer) sound->set_woofer(start.sound.woofer_cutoff);
    if (start.sound.mode == SoundMode::Mix && start.sound.level_db != 0)
        std::printf("sound: the optional board at %+g dB in the mix\n", start.sound.level_db);
    return sound;
}

RunEnd play(const GameStart& start, Board& board, KeptMemories& kept) {
    const auto& [host, options, sound, game] = start;
    Controls controls(host.keyboard, host.gamepads, game, host.choices.settings());
    // GameRun decides when to call this. `at_once` skips the quiet time that watch() otherwise
    // waits for.
    const auto keep = [&](bool at_once) { kept.watch(std::chrono::steady_clock::now(), at_once); };
    GameRun run({.game = game,
                 .games = host.games,
                 .choices = host.choices,
                 .keyboard = host.keyboard,
                 .board = board,
                 .display = host.display,
                 .controls = controls,
                 .shaking_sound = ShakingSound(game, board.sound_rate()),
                 .dialog = host.dialog,
                 .next_game = host.next_game,
                 .options = options,
                 .sound = open_sound(start, board),
                 .sound_file = sound_capture(board.sound_rate()),
                 .keep_memories = keep});
    const auto keep_at_once = [&] {
        // A board can ask for its changes to be dropped. The files then go back to their contents
        // before the run.
        if (board.should_revert_memories())
            kept.put_back();
        else
            kept.keep_last_frame();
    };
    // Setting an empty hook returns the earlier one. The new hook saves the memories first and
    // then calls the earlier hook, if there was one.
    const FatalHook hook = set_fatal_hook({});
    set_fatal_hook([&](const char* text) {
        keep_at_once();
        if (hook) hook(text);
    });
    std::printf("Running\n");
    RunEnd end;
    try {
        end = run.run();
    } catch (const RendererFailed&) {
        // The hook refers to local variables of this function, so it must be replaced before the
        // function is left, here and after a normal end. The memories are saved here because
        // run_machine() doesn't reach its finish() when the exception passes through.
        set_fatal_hook(hook);
        keep_at_once();
        throw;
    }
    set_fatal_hook(hook);
    return end;
}

// Returns the folder in which this game's memories are saved, and prints it. Empty if nothing is saved.
std::string saves_folder(const RunOptions& options, const Game& game) {
    const std::string folder = saves_path(game.name, options.saves_dir);
    if (folder.empty())
        std::printf("saves: none\n");
    else
        std::printf("saves: '%s'\n", folder.c_str());
    return folder;
}

RunEnd run_machine(const GameStart& start) {
    const std::unique_ptr<Machine> machine = make_machine(start);
    if (!machine) return RunEnd::NotStarted;
    Board& board = machine->board();
    const std::string folder = saves_folder(start.options, start.game);
    // Loads the saved files into the board, so it must come after make_machine() and before
    // set_up(), which asks what was loaded.
    KeptMemories kept(board, folder,
                      [&](const std::string& memory) { return machine->kept_file(folder, memory); });
    // Declared after `kept`, which its function uses, so it is destroyed first.
    const BeforeServerLoss keep_at_once([&] { kept.keep_last_frame(); });
    machine->set_up(kept, folder, start.host);

    Display& display = start.host.display;
    display.set_options(start.options);  // some changed settings take effect only when a game starts
    // Must come before run_board(), which needs the picture for loading a state as well as for
    // playing.
    display.attach({.title = start.game.title,
                    .picture = machine->picture(start.host),
                    .wide_columns = start.game.widescreen ? machine->picture_columns() : 0});
    const RunEnd end = run_board(start, board, kept);
    machine->ended();
    // Saves the memories before detach() draws. If drawing fails, the program ends at once.
    const bool is_kept = kept.finish();
    display.detach();

    // A restart finds its settings in the saved files. If they weren't all written, the run ends
    // as NotStarted rather than starting without them.
    if (is_kept || !board.wants_restart()) return end;
    std::fprintf(stderr, "ERROR: '%s': its settings could not be kept: not started again\n",
                 start.game.name.c_str());
    return RunEnd::NotStarted;
}

}  // namespace

RunEnd run_game(const Host& host, const RunOptions& options, const std::string& name) {
    log_once_reset(options.verbose || env_flag("IVRA_LOG_REPEATS"));
    auto loaded = load_game(host, options, name);
    // load_game() gives either a Game or the reason to stop, such as Quit or OtherGame, which goes
    // to the caller unchanged.
    if (const RunEnd* const end = std::get_if<RunEnd>(&loaded)) return *end;
    // Refers into `loaded`, which lives until the end of this function. The machine may therefore
    // keep references to the game.
    Game& game = std::get<Game>(loaded);
    // Comes before the sound settings and the machine, which both read `game`.
    choose_cabinet(game, host.choices.settings());
    report_game_settings(host.choices.settings(), game, host.games);
    const GameSound sound = game_sound_settings(options, game, host.choices.settings());
    const RunEnd end = run_machine({host, options, sound, game});
    if (const uint32_t left_out = log_once_take_left_out(); left_out != 0)
        std::printf("log: %u lines that repeat left out (all of them: -v or IVRA_LOG_REPEATS=1)\n", left_out);
    return end;
}

RunEnd run_board(const GameStart& start, Board& board, KeptMemories& kept) {
    const auto& [host, options, sound, game] = start;
    const bool is_ready = load_first_state(options.load_state, board, host.display);
    const RunEnd end = is_ready ? play(start, board, kept) : RunEnd::NotStarted;
    std::printf("Finalizing\n");
    return end;
}

}  // namespace ivra
