/*
 * Prepares the log, the games list and the settings before the first game. main() calls
 * start_log() first, when no settings are loaded yet, so it peeks at single values in the file.
 * load_settings() comes last, because it needs the finished games list for the aliases and the
 * defaults. Both find the settings file through settings_path(), so they agree on which file it
 * is.
 */
#include "app/start.h"

#include <algorithm>
#include <cstdio>
#include <filesystem>
#include <vector>

#include "base/environment.h"
#include "base/files.h"
#include "base/folders.h"
#include "base/log.h"
#include "base/settings_file.h"
#include "base/text.h"
#include "options/hotkeys.h"
#include "options/known_settings.h"

namespace ivra {

namespace {

std::string settings_path(const RunOptions& command_line) {
    return env_path("IVRA_CONFIG", command_line.settings_file, "ivra.ini");
}

std::string home_folder() {
    const std::string home = env_text("HOME");
    // Without HOME, the paths built from this are relative to the current folder.
    return home.empty() ? "." : home;
}

void add_name(std::string& list, const std::string& name) {
    list += (list.empty() ? "" : ", ") + name;
}

// The absolute path. Empty if the current folder no longer exists.
std::string whole_path(const std::string& path) {
    std::error_code error;
    // Given an error code, absolute() reports a failure there and doesn't throw.
    // lexically_normal() then removes the "." part: "./ivra-games.json" in "/home/a" becomes
    // "/home/a/ivra-games.json".
    const auto whole = std::filesystem::absolute(path, error).lexically_normal();
    return error ? std::string() : whole.string();
}

// Prints where the player can put a games list of their own.
void log_places(const std::vector<std::string>& candidates) {
    std::string places;
    for (const std::string& candidate : candidates) {
        const std::string path = whole_path(candidate), place = "'" + path + "'";
        // The search includes the quotes, so a path isn't mistaken for the tail of a longer one,
        // as "/ivra-games.json" is of "/home/a/ivra-games.json". A place that comes up twice, such
        // as when Ivra starts in the home folder, is listed once.
        if (!path.empty() && places.find(place) == places.npos) add_name(places, place);
    }
    const std::string installed_page = own_data("GAMES.md");
    const std::string page = installed_page.empty() ? "GAMES.md" : "'" + installed_page + "'";
    std::printf(
        "games list: none of your own, so only Ivra's game is there. %s describes one; it can be %s\n",
        page.c_str(), places.c_str());
}

}  // namespace

std::string start_log(const RunOptions& command_line) {
    const std::string settings = settings_path(command_line);
    // One of the three is enough: the command line, the settings file or the environment variable.
    log_once_reset(command_line.verbose || peek_setting(settings, "log", "verbose") == "on" ||
                   env_flag("IVRA_LOG_REPEATS"));
    const std::string folder = expand_home(peek_setting(settings, "paths", "log"));
    const std::string path = env_path("IVRA_LOG", path_join(folder, "ivra.log"), "ivra.log");
    return log_start(path) ? path : std::string();
}

bool find_game_list(GameList& games, std::string& trouble) {
    // The order is the priority, because the first candidate that exists wins. The error message
    // below also relies on it: it describes the second entry as the place next to the program. The
    // two home entries keep that index valid even if data_dirs() is empty.
    std::vector<std::string> candidates = {"./ivra-games.json"};
    for (const std::string& folder : data_dirs()) candidates.push_back(path_join(folder, "ivra-games.json"));
    candidates.push_back(path_join(home_folder(), "ivra-games.json"));
    candidates.push_back(path_join(home_folder(), ".local/share/ivra/ivra-games.json"));

    const std::string own = own_data("ivra-games.json");
    const auto is_players = [&](const std::string& path) {
        std::error_code error;
        // A link to a missing file counts as there, so it goes on to load() and isn't passed over
        // in silence.
        const bool is_there = std::filesystem::exists(path, error) || is_broken_link(path);
        // Ivra's own list can also be in one of these places, and must not be taken for the
        // player's. If the comparison fails, for example because `own` is empty, equivalent()
        // returns false and the candidate counts as the player's.
        return is_there && !std::filesystem::equivalent(path, own, error);
    };
    const auto players = std::ranges::find_if(candidates, is_players);
    const bool has_players = players != candidates.end();
    const std::string& path = has_players ? *players : own;
    if (path.empty()) {
        trouble = format_text("game list not found in '%s', next to the program ('%s') or in '%s'",
                              candidates.front().c_str(), candidates[1].c_str(), candidates.back().c_str());
        std::fprintf(stderr, "ERROR: %s\nERROR: failed to load the game list\n", trouble.c_str());
        return false;
    }
    if (!(has_players ? games.load(path) : games.add(path))) {
        std::fprintf(stderr, "ERROR: failed to load the game list\nthe game list: '%s'\n", path.c_str());
        trouble = games.fault() + "\n\nThe games list: " + whole_path(path);
        return false;
    }
    std::printf("loading game list from '%s'\n", path.c_str());
    // Without a player's list, Ivra's own is already loaded above. With one, Ivra's own is added
    // second.
    if (!has_players)
        log_places(candidates);
    else if (!own.empty())
        games.add(own);
    std::string left_out;
    for (const std::string& name : games.names()) {
        game_description(games, name);  // prints any mistakes in the game's entry
        // This only collects names for the message below; the game stays in `games`.
        if (!json_object_get(games.find(name), "controls")) add_name(left_out, name);
    }
    if (!left_out.empty())
        std::printf("games list: without \"controls\", and so not in the library: %s\n", left_out.c_str());
    return true;
}

std::string load_settings(Settings& settings, const RunOptions& command_line, const GameList& games) {
    // Done before the early return, so the aliases are there even without a usable settings file.
    for (const GameList::Row& row : games.rows()) {
        if (!row.parent.empty()) settings.aliases.emplace(row.name, row.parent);
    }
    const std::string path = settings_path(command_line);
    if (path.empty() || !settings.load(path)) return {};
    std::printf("settings: '%s'\n", path.c_str());
    report_settings(settings);
    // Must follow load(), because the pad button comes from the hotkeys in the loaded settings.
    settings.defaults = default_settings(games, Hotkeys::load(settings).pad_button);
    settings.complete_file(path);
    return path;
}

}  // namespace ivra
