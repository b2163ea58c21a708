// Reads a game's chips on a separate thread, because this can take a while. You can destroy a GameLoading or
// end the program while the thread is still running.
//
//     GameLoading loading(games, "race", {run.rom_dir, run.bios_dir, run.opened_dir});
//     while (!loading.has_ended(16ms)) ...  // the player may also leave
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
    std::string opened;  // the folder of the archive that the player opened; may be empty
};

class GameLoading {
public:
    GameLoading(const GameList& list, std::string_view name, const GameFolders& folders);
    ~GameLoading();  // tells the thread to stop, but does not wait for it
    GameLoading(const GameLoading&) = delete;
    GameLoading& operator=(const GameLoading&) = delete;

    bool has_ended(std::chrono::milliseconds patience) const;

    // Waits for the result of game_load_roms(), and returns it.
    std::optional<Game> take() { return game_.get(); }

private:
    struct Work;
    const std::shared_ptr<Work> work_;  // shared with the thread
    std::future<std::optional<Game>> game_;
};

}  // namespace ivra
