// The game whose settings the pages for single games show and change: the one that the menu was opened for,
// until the player chooses another in the strip of games.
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
    // `running`: none in the library.
    EditedGame(const GameList& games, const Choices& choices, const Game* running);

    struct Entry {
        std::string name, title;
        bool links;  // to other cabinets
    };
    // By title. Variants share their parent's settings and stand for it while they run.
    const std::vector<Entry>& all();
    size_t place() { return find(name_); }     // of the edited game; all().size(): there are none
    size_t own_place() { return find(own_); }  // of the one that the menu was opened for
    void choose(size_t place) { chosen_ = name_ = all().at(place).name; }
    void open_for(std::string_view name);  // as the library does, also with a variant
    // For a page that is about these games alone. Where the chosen one is none of them, another is edited
    // there, but the next page goes on with the player's choice.
    void show_one_of(std::span<const size_t> places);

    // Without its chips, and in the cabinet that the player chose for its next start.
    const Game& game();
    bool runs() const { return running_ && name_ == own_; }

private:
    size_t find(std::string_view name);

    const GameList& games_;
    const Choices& choices_;
    const Game* const running_;
    std::vector<Entry> all_;
    std::string own_, chosen_, name_;  // as entries have them; name_: the edited one

    Game game_;
    std::string described_;  // whose description that is
    uint32_t choices_version_ = 0;
};

}  // namespace ivra
