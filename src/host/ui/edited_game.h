// The game whose settings the menu shows. At first, this is the game that the menu was opened for. The player
// can pick another game in the strip of games.
#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "library/game.h"
#include "library/game_list.h"
#include "options/choices.h"

namespace ivra {

class EditedGame {
public:
    // `running`: null while the player is in the game library.
    EditedGame(const GameList& games, const Choices& choices, const Game* running);

    struct Entry {
        std::string name, title;
        bool links;  // the game can link cabinets
    };
    // All games, sorted by title. Variants are left out, because they share their parent game's settings. If
    // a variant is running, its parent is listed under the variant's title.
    const std::vector<Entry>& all();
    size_t place() { return find(name_); }     // index of the edited game; all().size() if there are no games
    size_t own_place() { return find(own_); }  // index of the game that the menu was opened for
    void choose(size_t place) { chosen_ = name_ = all().at(place).name; }
    void open_for(std::string_view name);  // called by the library; `name` may be a variant of a game
    // Call this for a page that applies only to some games. `places` are the indices of these games in all().
    // If the player has chosen any other game, this page edits one of these games instead, and the other
    // pages keep the player's choice.
    void show_one_of(std::span<const size_t> places);

    // The edited game, without its ROMs, but with the cabinet that the player has chosen for the next start.
    const Game& game();
    bool runs() const { return running_ && name_ == own_; }

private:
    size_t find(std::string_view name);

    const GameList& games_;
    const Choices& choices_;
    const Game* const running_;
    std::vector<Entry> all_;
    // own_ is the name of the game that the menu was opened for. chosen_ is the player's choice, and name_ is
    // the game that is being edited.
    std::string own_, chosen_, name_;

    Game game_;
    std::string described_;  // name of the game in game_
    uint32_t choices_version_ = 0;
};

}  // namespace ivra
