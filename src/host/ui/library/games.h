// The games that the library shows. What costs time, looking for their chips and reading their pictures, is a
// thread's work: the games are there at once, and the rest comes while the player looks at them.
#pragma once

#include <atomic>
#include <cstdint>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <thread>
#include <vector>

#include "host/render/menu_picture.h"
#include "library/game_list.h"
#include "options/known_settings.h"

namespace ivra {

struct LibraryGame {
    std::string name, title, system;
    std::string parent;
    std::optional<std::vector<std::string>> missing;  // chips, a line each; nothing: not looked for yet
    std::shared_ptr<const MenuImage> picture;         // none: its title as a text
};

struct LibraryFolders {
    std::string roms, bios, artwork;

    bool operator==(const LibraryFolders&) const = default;
};

class LibraryGames {
public:
    // Nobody changes the list meanwhile.
    LibraryGames(const GameList& list, LibraryFolders folders);
    ~LibraryGames();
    LibraryGames(const LibraryGames&) = delete;
    LibraryGames& operator=(const LibraryGames&) = delete;

    const std::vector<LibraryGame>& all() const { return games_; }  // by title
    const LibraryFolders& folders() const { return folders_; }

    // Those that the settings let through.
    std::vector<const LibraryGame*> shown(const LibrarySettings& settings) const;

    // Takes over what the thread has found. True when there was something.
    bool take_news();

private:
    struct News {
        size_t game;
        std::vector<std::string> missing;
        std::shared_ptr<const MenuImage> picture;
    };
    void look(const std::vector<LibraryGame>& games);

    const GameList& list_;
    const LibraryFolders folders_;
    std::vector<LibraryGame> games_;

    std::mutex lock_;  // guards the news
    std::vector<News> news_;
    std::atomic<bool> stops_ = false;
    std::thread thread_;
};

}  // namespace ivra
