/*
 * Runs game_load_roms() on a detached thread and hands over its result through a future.
 */
#include "library/game_loading.h"

#include <thread>

#include "library/rom_sections.h"

namespace ivra {

struct GameLoading::Work {
    // Copies everything on the caller's thread, so the new thread never touches the caller's list.
    Work(const GameList& games, std::string_view game, const GameFolders& folders)
        : list(games.with_only(game)), name(game), finder(folders.roms, folders.bios, folders.opened) {}

    const GameList list;
    const std::string name;
    RomFinder finder;
    std::promise<std::optional<Game>> loaded;
};

GameLoading::GameLoading(const GameList& list, std::string_view name, const GameFolders& folders)
    : work_(std::make_shared<Work>(list, name, folders)), game_(work_->loaded.get_future()) {
    // The captured pointer keeps Work alive until the thread ends, even if the GameLoading is
    // destroyed first.
    std::thread([work = work_] {
        work->loaded.set_value(game_load_roms(work->list, work->finder, work->name));
    }).detach();
}

GameLoading::~GameLoading() {
    work_->finder.stop();
}

bool GameLoading::has_ended(std::chrono::milliseconds patience) const {
    return game_.wait_for(patience) == std::future_status::ready;
}

}  // namespace ivra
