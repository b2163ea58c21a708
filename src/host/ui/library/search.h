// The search for the games' chips and title pictures. Sets can be large and their disk slow, so it has a
// thread that nobody waits for, not even the end of the program: it shares nothing with others but what it
// has found.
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
    // The games by their entries in the games list.
    LibrarySearch(std::vector<JsonOwner> games, const LibraryFolders& folders);
    ~LibrarySearch();
    LibrarySearch(const LibrarySearch&) = delete;
    LibrarySearch& operator=(const LibrarySearch&) = delete;

    // Looks for all of them. Asked while it does, it does so once more afterwards. What has not changed since
    // the last time is not read again.
    void start();

    struct Found {
        size_t game;
        std::vector<std::string> missing;
        std::shared_ptr<const MenuImage> picture;
    };
    std::vector<Found> take_found();

    // The folders of games and BIOS sets that did not exist at the last look.
    std::vector<std::string> missing_folders() const;

private:
    struct Work;
    const std::shared_ptr<Work> work_;  // the thread's, too
};

}  // namespace ivra
