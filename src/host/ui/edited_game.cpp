/*
 * Remembers by name which game is edited and derives the rest from that name when asked. all()
 * builds the sorted list once, find() turns names into places in it, and game() keeps one
 * description until the name or the version of the choices changes. Since all() may also pick the
 * first game, methods that need a name go through it first.
 */
#include "host/ui/edited_game.h"

#include <algorithm>

#include "library/archive/archive.h"
#include "options/known_settings.h"

namespace ivra {

EditedGame::EditedGame(const GameList& games, const Choices& choices, const Game* running)
    : games_(games), choices_(choices), running_(running) {
    if (running) own_ = chosen_ = name_ = running->parent.empty() ? running->name : running->parent;
}

const std::vector<EditedGame::Entry>& EditedGame::all() {
    // The list is built once and not refreshed afterwards. While it is empty, each call tries
    // again.
    if (!all_.empty()) return all_;
    for (const GameList::Row& row : games_.rows()) {
        if (!row.parent.empty()) continue;
        const auto game = game_description(games_, row.name);
        const bool is_running = running_ && row.name == own_;
        all_.push_back(
            {row.name, is_running ? running_->title : row.title, game && game->link_cabinets != 0});
    }
    // The library leaves out games without controls, but such a game can be started by its name.
    if (running_ && std::ranges::count(all_, own_, &Entry::name) == 0)
        all_.push_back({own_, running_->title, running_->link_cabinets != 0});
    std::ranges::stable_sort(all_, {}, [](const Entry& entry) { return name_fold(entry.title); });
    // Without a running or opened game, the first title becomes the edited game, so this must
    // follow the sorting.
    if (name_.empty() && !all_.empty()) own_ = chosen_ = name_ = all_.front().name;
    return all_;
}

size_t EditedGame::find(std::string_view name) {
    return static_cast<size_t>(std::ranges::find(all(), name, &Entry::name) - all().begin());
}

// A name without a description is kept as it is.
void EditedGame::open_for(std::string_view name) {
    const auto game = game_description(games_, name);
    own_ = chosen_ = name_ = game && !game->parent.empty() ? game->parent : std::string(name);
}

void EditedGame::show_one_of(std::span<const size_t> places) {
    const auto is_there = [&](const std::string& name) {
        return std::ranges::count(places, find(name)) != 0;
    };
    // The player's choice comes first, then the game the menu was opened for, then the first
    // place. `places` must not be empty, since front() is the last resort.
    name_ = is_there(chosen_) ? chosen_ : is_there(own_) ? own_ : all()[places.front()].name;
}

const Game& EditedGame::game() {
    // Called for its side effect: it may fill in name_, which is compared next.
    all();
    if (described_ == name_ && choices_version_ == choices_.version()) return game_;
    described_ = name_;
    choices_version_ = choices_.version();
    // name_ holds the parent's name even when a variant runs, so the running game is described by
    // its own name.
    game_ = game_description(games_, runs() ? running_->name : name_).value_or(Game());
    const auto cabinet = player_settings(choices_.settings(), game_.name).cabinet;
    cabinet_choose(game_, cabinet.value_or(game_.default_cabinet));
    return game_;
}

}  // namespace ivra
