#include <SDL3/SDL.h>

#include <cstdio>
#include <cstdlib>
#include <optional>
#include <span>
#include <string>
#include <utility>
#include <vector>

#include "app/launch.h"
#include "app/start.h"
#include "base/environment.h"
#include "base/fatal.h"
#include "base/folders.h"
#include "base/text.h"
#include "base/version.h"
#include "host/render/renderer_fatal.h"
#include "host/ui/library/library.h"
#include "options/command_line.h"
#include "options/known_settings.h"
#include "platform/program.h"
#include "platform/signals.h"

namespace {

using namespace ivra;

void print_banner() {
    std::printf(
        "Ivra v%s\nFree software under the GNU General Public License, version 3 or later. No warranty.\n",
        version);
}

ChosenGame choose_game(const Host& host, const std::string& last, const std::string& failed) {
    Game no_game;
    no_game.is_played = false;
    Controls controls(host.keyboard, host.gamepads, no_game, host.choices.settings());
    return Library({host.games, host.choices, host.display, host.keyboard, controls, host.dialog}, last,
                   failed)
        .run();
}

bool wants_stop_box() {
    return env_flag_or("IVRA_STOP_BOX", true);
}

void show_fatal_box(const char* text) {
    end_at_once_when_asked();
    SDL_ShowSimpleMessageBox(SDL_MESSAGEBOX_ERROR, "Ivra stopped", text, nullptr);
}

// Shows the reason in a message box, because many players start Ivra without a terminal. With "-r", shows no
// box: a frontend would hang until somebody closed the box. Returns the exit status.
int fail_to_start(const RunOptions& given, std::string reason) {
    if (!given.log_file.empty()) reason += "\n\nThe log: " + given.log_file;
    if (wants_stop_box() && given.game.empty()) show_fatal_box(reason.c_str());
    return 1;
}

// Plays a game, and starts it again after each RunEnd::Restart.
RunEnd play(const Host& host, const ChosenGame& game) {
    while (true) {
        RunOptions options = host.choices.run();
        options.opened_dir = game.folder;
        const RunEnd end = run_game(host, options, game.name);
        host.choices.forget_states();
        if (end != RunEnd::Restart) return end;
    }
}

// Plays the game named on the command line, then the games listed in IVRA_GAMES_TEST. Each game ends at the
// frame limit. Returns the exit status, or empty if the player closed a game without quitting Ivra.
std::optional<int> play_named_games(const Host& host, ChosenGame& played) {
    std::vector<std::string> names = {host.choices.run().game};
    const std::string more = env_text("IVRA_GAMES_TEST");
    for (const std::string_view name : split_list(more)) names.emplace_back(name);
    for (const std::string& name : names) {
        played = {name};
        const RunEnd end = play(host, played);
        if (end == RunEnd::NotStarted) return 1;
        if (end == RunEnd::Quit) return 0;
        if (end != RunEnd::FrameLimit) return {};
    }
    return 0;
}

// Shows the library again after each game, until the player quits.
int play_from_library(const Host& host, ChosenGame played) {
    std::string failed;
    while (true) {
        ChosenGame next = std::exchange(host.next_game, {});
        if (next.name.empty()) next = choose_game(host, played.name, failed);
        if (next.name.empty()) return 0;
        played = next;
        const RunEnd end = play(host, played);
        if (end == RunEnd::Quit) return 0;
        failed = end == RunEnd::NotStarted ? played.name : "";
    }
}

int play_games(const Host& host) {
    ChosenGame played;
    if (!host.choices.run().game.empty()) {
        if (const auto status = play_named_games(host, played)) return *status;
    }
    return play_from_library(host, played);
}

// Saves the window's size for the next start.
void keep_window_size(Choices& choices, const WindowSize& size) {
    choices.change({{"display", "window", std::to_string(size.width) + "x" + std::to_string(size.height)}});
}

}  // namespace

int main(int count, char** arguments) {
    take_signals();
    find_home();
    const CommandLine command_line = parse_command_line(std::span(arguments, count));
    if (command_line.outcome == CommandLine::Outcome::Version) {
        std::printf("Ivra v%s\n", version);
        return 0;
    }
    RunOptions given = command_line.options;
    given.log_file = start_log(given);
    if (wants_stop_box()) set_fatal_hook(show_fatal_box);
    print_banner();
    if (command_line.outcome != CommandLine::Outcome::Parsed) {
        std::fputs(usage_text(arguments[0]).c_str(), stdout);
        return command_line.outcome == CommandLine::Outcome::Help ? 0 : 1;
    }

    GameList games;
    if (std::string trouble; !find_game_list(games, trouble)) return fail_to_start(given, trouble);
    if (const std::string folder = portable_dir(); !folder.empty()) {
        std::printf("portable: the files of this Ivra in '%s'\n", folder.c_str());
    }
    SDL_SetAppMetadata("Ivra", version, nullptr);  // the desktop's mixer saves Ivra's volume under this name
    SDL_InitSubSystem(SDL_INIT_VIDEO);  // reads the keyboard's layout, which decides the names of keys
    Settings settings;
    const std::string settings_file = load_settings(settings, given, games);
    Choices choices(settings, settings_file, given);

    const std::unique_ptr<Display> display = make_display(choices.run());
    if (!display)
        return fail_to_start(given,
                             "Ivra cannot draw on this computer.\n"
                             "It needs a graphics card and a driver with OpenGL 4.1 or newer.");
    Keyboard keyboard;
    GamepadSystem gamepads;
    try {
        FileDialog dialog;
        ChosenGame next_game;
        const int status = play_games({games, choices, *display, keyboard, gamepads, dialog, next_game});
        choices.save();  // tries again if the file could not be written, as on a full disk
        const WindowSize window = display->wanted_size();
        if (window != chosen_window_size(choices.run().display) && !given.window_given)
            keep_window_size(choices, window);
        return status;
    } catch (const RendererFailed&) {
        std::abort();  // don't return: the display's destructor needs a working graphics card
    }
}
