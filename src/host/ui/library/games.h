// The games in the library. The list is ready at once. A search in the background then looks for the games'
// chips and pictures.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "host/ui/library/search.h"
#include "library/game_list.h"
#include "options/known_settings.h"

namespace ivra {

struct LibraryGame {
    std::string name, title, system;
    std::string parent;
    // One line for each missing chip. Not set until the search has checked the game.
    std::optional<std::vector<std::string>> missing;
    std::shared_ptr<const MenuImage> picture;  // null if the title is shown instead
    bool has_failed = false;                   // the game failed to start
};

class LibraryGames {
public:
    // `failed`: a game that did not start, or empty.
    LibraryGames(const GameList& list, LibraryFolders folders, const std::string& failed = "");

    const std::vector<LibraryGame>& all() const { return games_; }  // sorted by title
    const LibraryFolders& folders() const { return folders_; }
    const std::vector<std::string>& missing_folders() const { return missing_folders_; }

    // The games that the settings don't hide.
    std::vector<const LibraryGame*> shown(const LibrarySettings& settings) const;

    // Searches again, in case files have changed. The old results stay until take_news() replaces them.
    void rescan() { search_.start(); }

    // Updates the games with new search results. Returns true if anything has changed.
    bool take_news();

private:
    const LibraryFolders folders_;
    std::vector<LibraryGame> games_;
    std::vector<std::string> missing_folders_;
    LibrarySearch search_;
};

}  // namespace ivra
