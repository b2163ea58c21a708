#include <SDL3/SDL.h>

#include <cstdio>
#include <cstdlib>
#include <span>
#include <string>
#include <vector>

#include "app/launch.h"
#include "app/start.h"
#include "base/environment.h"
#include "base/fatal.h"
#include "base/folders.h"
#include "base/text.h"
#include "base/version.h"
#include "host/render/renderer_fatal.h"
#include "options/command_line.h"
#include "options/known_settings.h"
#include "platform/signals.h"

namespace {

using namespace ivra;

constexpr const char* own_game = "lantern";  // what plays when no game is named

void print_banner() {
    std::printf(
        "Ivra v%s\nFree software under the GNU General Public License, version 3 or later. No warranty.\n",
        version);
}

void show_fatal_box(const char* text) {
    SDL_ShowSimpleMessageBox(SDL_MESSAGEBOX_ERROR, "Ivra stopped", text, nullptr);
}

// The chosen game, and after it those that a test wants to see too, each up to its last frame.
std::vector<std::string> games_to_run(const RunOptions& options) {
    std::vector<std::string> names = {options.game.empty() ? own_game : options.game};
    const std::string more = env_text("IVRA_GAMES_TEST");
    for (const std::string_view name : split_list(more)) names.emplace_back(name);
    return names;
}

// The program's status.
int run_games(const Host& host, RunOptions options) {
    for (const std::string& name : games_to_run(options)) {
        RunEnd end;
        do {
            end = run_game(host, options, name);
            options.load_state.clear();  // this and the next were meant for the first run
            options.save_frames.clear();
        } while (end == RunEnd::Restart);
        if (end == RunEnd::NotStarted) return 1;
        if (end != RunEnd::FrameLimit) return 0;
    }
    return 0;
}

}  // namespace

int main(int count, char** arguments) {
    take_signals();
    const CommandLine command_line = parse_command_line(std::span(arguments, count));
    if (command_line.outcome == CommandLine::Outcome::Version) {
        std::printf("Ivra v%s\n", version);
        return 0;
    }
    RunOptions given = command_line.options;
    given.log_file = start_log(given);
    if (env_flag_or("IVRA_STOP_BOX", true)) set_fatal_hook(show_fatal_box);
    print_banner();
    if (command_line.outcome != CommandLine::Outcome::Parsed) {
        std::fputs(usage_text(arguments[0]).c_str(), stdout);
        return command_line.outcome == CommandLine::Outcome::Help ? 0 : 1;
    }

    GameList games;
    if (!find_game_list(games)) return 1;
    if (const std::string folder = portable_dir(); !folder.empty()) {
        std::printf("portable: the files of this Ivra in '%s'\n", folder.c_str());
    }
    SDL_InitSubSystem(SDL_INIT_VIDEO);  // the names of keys follow the keyboard's layout
    Settings settings;
    const std::string settings_file = load_settings(settings, given, games);
    Choices choices(settings, settings_file, given);

    const std::unique_ptr<Display> display = make_display(choices.run());
    if (!display) return 1;
    Keyboard keyboard;
    GamepadSystem gamepads;
    try {
        return run_games({games, choices, *display, keyboard, gamepads}, choices.run());
    } catch (const RendererFailed&) {
        std::abort();  // while there is a display: it could not end what it draws
    }
}
