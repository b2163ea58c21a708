// The games list: which games there are, how their ROM images are put together, and what their cabinets have.
#pragma once

#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "library/game.h"
#include "library/json.h"

namespace ivra {

class GameList {
public:
    // Empties the list, then loads the player's games list from the file. If the file is not valid, prints an
    // error line and returns false. The list then stays empty.
    bool load(const std::string& path);
    bool has_players_list() const { return has_players_list_; }

    // Adds the games of another list. Games that are already in this list do not change. Prints an error line
    // and returns false if the file is not valid.
    bool add(const std::string& path);

    // Why the last file was not valid. This is the text that was printed after "ERROR: ".
    const std::string& fault() const { return fault_; }

    // Returns the game's entry, or null if the list has no such game. The list owns the entry.
    const json_t* find(std::string_view name) const;

    struct Row {
        std::string name;
        std::string title;
        std::string mach;
        std::string parent;
    };
    using Reader = std::optional<Game> (*)(const json_t* entry, std::string_view name);
    // Calls `read` to turn the game's entry into a Game. Later calls for the same game return the same result
    // without reading the entry, so that faults in the entry are printed only once.
    std::optional<Game> description(std::string_view name, Reader read) const;

    // Returns a copy that contains only this game, for use on another thread.
    GameList with_only(std::string_view name) const;

    std::vector<std::string> names() const;  // the short names of all games
    std::vector<Row> rows() const;           // all games that have controls, in the order of the files

private:
    JsonOwner games_;  // the entries of all games, without duplicates
    bool has_players_list_ = false;
    std::string fault_;
    std::unordered_map<std::string_view, const json_t*> by_name_;
    mutable std::map<std::string, std::optional<Game>, std::less<>> descriptions_;
};

}  // namespace ivra
