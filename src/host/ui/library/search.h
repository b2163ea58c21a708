// Searches for the games' chips and title pictures. The files can be large and the disk slow, so nothing
// waits for the search's thread, not even the end of the program. The thread shares only its results.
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

    // Searches for all games. If a search is already running, another one follows. Files that have not
    // changed are not read again.
    void start();

    struct Found {
        size_t game;
        std::vector<std::string> missing;
        std::shared_ptr<const MenuImage> picture;
    };
    std::vector<Found> take_found();

    // Which of the folders for games and BIOS files were missing at the last search.
    std::vector<std::string> missing_folders() const;

private:
    struct Work;
    const std::shared_ptr<Work> work_;  // shared with the thread
};

}  // namespace ivra
