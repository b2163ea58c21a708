#include "host/ui/library/games.h"

#include <algorithm>
#include <utility>

#include "library/archive/archive.h"

namespace ivra {

namespace {

std::vector<LibraryGame> games_of(const GameList& list, const std::string& failed) {
    std::vector<LibraryGame> games;
    for (const GameList::Row& row : list.rows())
        games.push_back({row.name, row.title, row.mach, row.parent, {}, {}, row.name == failed});
    std::ranges::stable_sort(games, {}, [](const LibraryGame& game) { return name_fold(game.title); });
    return games;
}

// Copies the games' entries for the search thread.
std::vector<JsonOwner> entries_of(const std::vector<LibraryGame>& games, const GameList& list) {
    std::vector<JsonOwner> entries;
    for (const LibraryGame& game : games) entries.emplace_back(json_deep_copy(list.find(game.name)));
    return entries;
}

}  // namespace

LibraryGames::LibraryGames(const GameList& list, LibraryFolders folders, const std::string& failed)
    : folders_(std::move(folders)),
      games_(games_of(list, failed)),
      search_(entries_of(games_, list), folders_) {}

bool LibraryGames::take_news() {
    // Call take_found() first. In the opposite order, a new search could start between the two calls. The
    // library would then briefly show new results with an old list of missing folders.
    std::vector<LibrarySearch::Found> all_found = search_.take_found();
    const auto missing_before = std::exchange(missing_folders_, search_.missing_folders());
    bool has_changed = missing_folders_ != missing_before;
    for (LibrarySearch::Found& found : all_found) {
        LibraryGame& game = games_[found.game];
        if (game.missing == found.missing && game.picture == found.picture) continue;
        if (game.missing && game.missing != found.missing) game.has_failed = false;  // the game may start now
        game.missing = std::move(found.missing);
        game.picture = std::move(found.picture);
        has_changed = true;
    }
    return has_changed;
}

std::vector<const LibraryGame*> LibraryGames::shown(const LibrarySettings& settings) const {
    std::vector<const LibraryGame*> shown;
    for (const LibraryGame& game : games_) {
        const bool is_missing = game.missing && !game.missing->empty();
        const bool is_hidden =
            (settings.owned_only && is_missing) || (!settings.variants && !game.parent.empty()) ||
            (!settings.systems.empty() && !std::ranges::count(settings.systems, game.system));
        if (!is_hidden) shown.push_back(&game);
    }
    return shown;
}

}  // namespace ivra
