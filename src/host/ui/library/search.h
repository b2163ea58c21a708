// Searches for the games' chips and title pictures in a separate thread. The search can take a long time, so
// Ivra never waits for the thread, not even when the player quits.
#pragma once

#include <cstddef>
#include <memory>
#include <string>
#include <vector>

#include "host/render/menu_picture.h"
#include "library/json.h"

namespace ivra {

struct LibraryFolders {
    std::string roms, bios, artwork;

    bool operator==(const LibraryFolders&) const = default;
};

class LibrarySearch {
public:
    // `games`: entries of the games list.
    LibrarySearch(std::vector<JsonOwner> games, const LibraryFolders& folders);
    ~LibrarySearch();
    LibrarySearch(const LibrarySearch&) = delete;
    LibrarySearch& operator=(const LibrarySearch&) = delete;

    // Checks all games. If a search is already running, a new search follows. Unchanged files are not read
    // again.
    void start();

    struct Found {
        size_t game;
        std::vector<std::string> missing;
        std::shared_ptr<const MenuImage> picture;
    };
    std::vector<Found> take_found();

    // The folders for games and BIOS files that did not exist at the last search.
    std::vector<std::string> missing_folders() const;

private:
    struct Work;
    const std::shared_ptr<Work> work_;  // shared with the thread
};

}  // namespace ivra
