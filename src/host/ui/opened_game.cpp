#include "host/ui/opened_game.h"

#include <algorithm>
#include <cstdio>
#include <filesystem>

#include "base/text.h"

namespace ivra {

std::optional<ChosenGame> opened_game(const FileDialog::Answer& answer, const GameList& games,
                                      std::string& message) {
    if (!answer.error.empty()) {
        std::fprintf(stderr, "ERROR: no file picker: %s\n", answer.error.c_str());
        message = "No file picker on this system";
        return {};
    }
    if (answer.path.empty()) return {};
    const std::filesystem::path file = answer.path;
    std::string name = file.stem().string();
    std::ranges::transform(name, name.begin(), [](char c) { return c >= 'A' && c <= 'Z' ? c + 32 : c; });
    if (games.find(name)) return ChosenGame{name, file.parent_path().string()};
    std::fprintf(
        stderr, "ERROR: '%s' is not a known game: the archive must have the game's MAME name (braveff.zip)\n",
        answer.path.c_str());
    message = file.filename().string() + ": not a game Ivra knows";
    return {};
}

}  // namespace ivra
