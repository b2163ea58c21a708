/*
 * Looks for a picture under its exact name first, then reads the folder to find the name in
 * another case, and at last repeats both steps for the fallback game.
 */
#include "library/artwork.h"

#include <filesystem>

#include "base/folders.h"
#include "base/text.h"

namespace ivra {

std::string find_artwork(const std::string& folder, std::string_view game, std::string_view kind,
                         std::string_view fallback_game) {
    if (folder.empty()) return {};
    const std::string name = std::string(game).append("_").append(kind).append(".png");
    std::error_code error, ignored;
    if (std::string direct = path_join(folder, name); std::filesystem::is_regular_file(direct, ignored)) {
        return direct;
    }
    const std::string wanted = lower_ascii(name);
    // An unreadable folder sets `error`, which ends the loop as if nothing was found.
    std::filesystem::directory_iterator entry(folder, error);
    for (; !error && entry != std::filesystem::directory_iterator(); entry.increment(error)) {
        if (lower_ascii(entry->path().filename().string()) == wanted && entry->is_regular_file(ignored)) {
            return entry->path().string();
        }
    }
    // The inner call gets no fallback of its own, so the search goes at most one level deeper.
    return fallback_game.empty() ? "" : find_artwork(folder, fallback_game, kind, {});
}

}  // namespace ivra
