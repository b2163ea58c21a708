#include <SDL3/SDL.h>

#include <cstdio>
#include <span>
#include <string>
#include <vector>

#include "app/start.h"
#include "base/fatal.h"
#include "base/folders.h"
#include "base/log.h"
#include "library/rom_sections.h"
#include "options/command_line.h"
#include "options/known_settings.h"
#include "platform/signals.h"

namespace {

using namespace ivra;

void print_banner() {
    std::printf("Ivra v" IVRA_VERSION
                "\nFree software under the GNU General Public License, version 3 or later. No warranty.\n");
}

void show_fatal_box(const char* text) {
    SDL_ShowSimpleMessageBox(SDL_MESSAGEBOX_ERROR, "Ivra stopped", text, nullptr);
}

// Reads all files of a game, as a start of it does, and tells whether they are complete. The program's
// status.
int check_game(const RunOptions& options, const GameList& games) {
    const char* name = options.game.c_str();
    if (!games.find(name)) {
        std::fprintf(stderr, "ERROR: failed to load '%s': game name not in game list\n", name);
        return 1;
    }
    RomFinder finder(options.rom_dir, options.bios_dir);
    if (!game_load_roms(games, finder, name)) {
        std::fprintf(stderr, "ERROR: failed to load '%s': can't load game files\n", name);
        return 1;
    }
    std::printf("%s: complete\n", name);
    return 0;
}

// Looks for the files of every game, without reading them.
int check_games(const RunOptions& options, const GameList& games) {
    RomFinder finder(options.rom_dir, options.bios_dir);
    const std::vector<std::string> names = games.names();
    size_t complete = 0;
    for (const std::string& name : names) {
        if (end_asked()) return 0;
        if (!game_files_complete(games, finder, name)) continue;
        std::printf("%s: complete\n", name.c_str());
        ++complete;
    }
    std::printf("games: %zu of %zu complete\n", complete, names.size());
    return 0;
}

}  // namespace

int main(int count, char** arguments) {
    take_signals();
    const CommandLine command_line = parse_command_line(std::span(arguments, count));
    if (command_line.outcome == CommandLine::Outcome::Version) {
        std::printf("Ivra v" IVRA_VERSION "\n");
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
    Settings settings;
    load_settings(settings, given, games);
    const RunOptions options = make_game_settings(given, settings);
    log_once_reset(options.verbose || env_flag("IVRA_LOG_REPEATS"));
    return options.game.empty() ? check_games(options, games) : check_game(options, games);
}
