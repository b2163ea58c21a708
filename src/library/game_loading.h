// Reads a game's chips on a thread of its own. Sets can be large and their disk slow, so nobody has to wait
// for it, not even the end of the program.
//
//     GameLoading loading(games, "race", {run.rom_dir, run.bios_dir, run.opened_dir});
//     while (!loading.has_ended(16ms)) ...  // or it is left
//     std::optional<Game> game = loading.take();
#pragma once

#include <chrono>
#include <future>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "library/game.h"
#include "library/game_list.h"

namespace ivra {

struct GameFolders {
    std::string roms, bios;
    std::string opened;  // where the player has opened this game's archive
};

class GameLoading {
public:
    GameLoading(const GameList& list, std::string_view name, const GameFolders& folders);
    ~GameLoading();  // the thread reads no more files, and says nothing any more
    GameLoading(const GameLoading&) = delete;
    GameLoading& operator=(const GameLoading&) = delete;

    bool has_ended(std::chrono::milliseconds patience) const;

    // What game_load_roms gives. Waits for it.
    std::optional<Game> take() { return game_.get(); }

private:
    struct Work;
    const std::shared_ptr<Work> work_;  // the thread's, too
    std::future<std::optional<Game>> game_;
};

}  // namespace ivra
