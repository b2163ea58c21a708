/*
 * Turns the file picker's answer into a game to start. An answer with an error or without a path
 * ends early; otherwise the file's name, without folder and extension, is looked up in the game
 * list. The player gets a short message, while stderr gets the details.
 */
#include "host/ui/opened_game.h"

#include <cstdio>
#include <filesystem>

#include "base/text.h"

namespace ivra {

namespace {

// Finds the game for an archive's name. Prefers an exact match, but otherwise ignores case. Empty if there is
// no such game.
std::string game_of_archive(const std::string& name, const GameList& games) {
    if (games.find(name)) return name;
    const std::string lowered = lower_ascii(name);
    if (games.find(lowered)) return lowered;
    for (std::string& game : games.names())
        if (lower_ascii(game) == lowered) return std::move(game);
    return {};
}

}  // namespace

std::optional<ChosenGame> opened_game(const FileDialog::Answer& answer, const GameList& games,
                                      std::string& message) {
    // Comes before the path check, so that a failed picker whose path is empty is not taken for a
    // cancel, which gives no message.
    if (!answer.error.empty()) {
        std::fprintf(stderr, "ERROR: no file picker: %s\n", answer.error.c_str());
        message = "No file picker on this system";
        return {};
    }
    if (answer.path.empty()) return {};
    const std::filesystem::path file = answer.path;
    // stem() drops only the last extension: "/games/BRAVEFF.zip" gives "BRAVEFF", which then
    // matches a listed "braveff".
    const std::string name = game_of_archive(file.stem().string(), games);
    if (!name.empty()) return ChosenGame{name, file.parent_path().string()};
    std::fprintf(
        stderr, "ERROR: '%s' is not a known game: the archive must have the game's MAME name (braveff.zip)\n",
        answer.path.c_str());
    message = file.filename().string() + ": not a game Ivra knows";
    return {};
}

}  // namespace ivra
