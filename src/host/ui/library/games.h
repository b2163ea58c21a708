// The games that the library shows. They are there at once; what costs time, looking for their chips and
// reading their pictures, comes while the player looks at them.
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
    std::optional<std::vector<std::string>> missing;  // chips, a line each; nothing: not looked for yet
    std::shared_ptr<const MenuImage> picture;         // none: its title as a text
    bool has_failed = false;                          // to start
};

class LibraryGames {
public:
    // `failed`: one that did not start, or empty.
    LibraryGames(const GameList& list, LibraryFolders folders, const std::string& failed = "");

    const std::vector<LibraryGame>& all() const { return games_; }  // by title
    const LibraryFolders& folders() const { return folders_; }
    const std::vector<std::string>& missing_folders() const { return missing_folders_; }

    // Those that the settings let through.
    std::vector<const LibraryGame*> shown(const LibrarySettings& settings) const;

    // For files that may have come, gone or changed. Until it is known, all stays as it is.
    void rescan() { search_.start(); }

    // Takes over what was found. True when something is other than before.
    bool take_news();

private:
    const LibraryFolders folders_;
    std::vector<LibraryGame> games_;
    std::vector<std::string> missing_folders_;
    LibrarySearch search_;
};

}  // namespace ivra
