/*
 * Reads games lists from JSON files, merges them and answers questions about single games. Each
 * file goes through read_list(), which checks the version, the names and the parents in that order
 * and then fills in the clones; only a list that passes everything is merged. The merge keeps one
 * entry per name, and the name index holds pointers and text views into those entries, so the
 * entry array must keep them alive. Descriptions are made from the entries on demand and
 * remembered, also when reading them failed.
 */
#include "library/game_list.h"

#include <algorithm>
#include <cstdio>
#include <set>

#include "base/files.h"
#include "base/text.h"
#include "library/game_entry.h"

namespace ivra {
namespace {

constexpr uint32_t list_version = 2;

json_t* find_game(const json_t* games, std::string_view name) {
    for (json_t* game : JsonElements(games))
        if (json_text(game, "name") == name) return game;
    return nullptr;
}

bool is_control(char c) {
    // Where char is signed, the bytes of a UTF-8 letter are negative. Without the cast they would
    // be less than 0x20 and count as control characters.
    return static_cast<unsigned char>(c) < 0x20 || c == 0x7F;
}

// Names of games, sets and chips become parts of paths, which must not lead out of the player's folders.
bool is_file_name(std::string_view name) {
    // Refusing a dot at the front rules out ".." as well as "."; a name such as "a..b" is still
    // valid, because without a slash it cannot leave its folder.
    return !name.empty() && name.front() != '.' && name.find_first_of("/\\") == name.npos &&
           std::ranges::none_of(name, is_control);
}

// Returns the first name in the game's entry that cannot be used as a file name. Empty if all names are
// valid. A missing chip name is not reported here, but later, when Ivra looks for the game's files.
std::optional<std::string_view> find_bad_name(const json_t* game) {
    // "cloneof" and "set" are optional, so an empty text passes here, and so does a value that is
    // not a string, which json_text() turns into an empty text.
    const auto bad_set = [](std::string_view set) { return !set.empty() && !is_file_name(set); };
    if (!is_file_name(json_text(game, "name"))) return json_text(game, "name");
    if (bad_set(json_text(game, "cloneof"))) return json_text(game, "cloneof");
    for (const json_t* section : JsonElements(json_object_get(game, "sections"))) {
        for (const json_t* chip : JsonElements(json_object_get(section, "data"))) {
            const json_t* name = json_object_get(chip, "name");
            // A chip name that is present but empty is bad too. The result is then an optional
            // that holds an empty text, which differs from the empty optional at the end, so
            // callers must test the optional and not the text.
            if (json_is_string(name) && !is_file_name(json_text(name))) return json_text(name);
            if (bad_set(json_text(chip, "set"))) return json_text(chip, "set");
        }
    }
    return {};
}

std::string printable(std::string_view text) {
    std::string shown(text);
    std::ranges::replace_if(shown, is_control, '?');
    return shown;
}

// These functions return error lines, or an empty text if nothing is wrong.

std::string fault_of_version(const json_t* root) {
    const json_t* version = json_object_get(root, "version");
    if (!json_is_integer(version)) {
        // Names the quotes because a version written as "2" is a string and ends up here, although
        // it looks right to the player.
        const std::string right = std::to_string(list_version) + ", without quotes";
        return "the game list has no version number\n" + json_fault(root, "version", right);
    }
    if (json_integer_value(version) == list_version) return {};
    return format_text("invalid game list version: found %u, expected %u",
                       static_cast<uint32_t>(json_integer_value(version)), list_version);
}

std::string fault_of_games(const json_t* games) {
    size_t number = 0;
    for (const json_t* game : JsonElements(games)) {
        // Counts from 1 and goes into the message, since an entry without a valid name can only be
        // found by its position.
        ++number;
        for (const char* key : {"name", "mach"}) {
            if (json_is_string(json_object_get(game, key))) continue;
            const std::string fault = json_fault(
                game, key,
                key[0] == 'n' ? "the game's short name" : "the board that runs the game, such as hikaru");
            return "failed to parse rom list\ngame " + std::to_string(number) + " of the list, '" +
                   printable(json_text(game, "name")) + "': " + fault;
        }
    }
    // Runs after the loop above, so every entry is known to have a text as its name.
    for (const json_t* game : JsonElements(games)) {
        if (const auto name = find_bad_name(game))
            return place_of(printable(json_text(game, "name"))) + ": '" + printable(*name) +
                   "' cannot be the name of a file";
    }
    return {};
}

// Clones inherit missing members from their parents, but never the title or the ROM sections.
std::string complete_clones(const json_t* games) {
    for (json_t* clone : JsonElements(games)) {
        if (!json_object_get(clone, "parent")) continue;
        const std::string_view name = json_text(clone, "name");
        const std::string_view parent_name = json_text(clone, "parent");
        json_t* parent = find_game(games, parent_name);
        // A parent may not have a parent itself. So this loop never changes an entry that others
        // inherit from, and the order of the games in the list does not matter. A "parent" that is
        // not a string reads as an empty name, which no game has at this point.
        if (!parent || parent_name == name || json_object_get(parent, "parent")) {
            const std::string place = place_of(name);
            return place + ": \"parent\" is not another game of the list\n" + place + ": " +
                   json_fault(clone, "parent", "a game of the list without a parent");
        }
        // The copy is shallow: deleting members from it leaves the parent's entry whole, while the
        // remaining values are shared by parent and clone. Members are inherited as a whole, so a
        // clone with its own "controls" gets none of the parent's.
        JsonOwner inherited(json_copy(parent));
        json_object_del(inherited.get(), "title");
        json_object_del(inherited.get(), "sections");
        json_object_update_missing(clone, inherited.get());
    }
    return {};
}

// Reads and checks a games list, and adds to each clone what it inherits from its parent. If the list is not
// valid, returns null and writes the reason into `fault`.
JsonOwner read_list(const std::string& path, std::string& fault) {
    const auto text = read_text(path);
    if (!text) {
        fault = "could not open game list '" + path + "'";
        if (is_broken_link(path)) fault += "\n'" + path + "' is a link that leads nowhere";
        return {};
    }
    json_error_t error;
    JsonOwner root(json_loadb(text->data(), text->size(), 0, &error));
    if (!root) {
        fault = format_text("can't load game list '%s': %s (line %d, column %d)", path.c_str(), error.text,
                            error.line, error.column);
        return {};
    }
    // Borrowed from `root`, and null if the key is missing. Each check below runs only if the
    // earlier ones found nothing, because it relies on them: complete_clones() needs valid names.
    const json_t* games = json_object_get(root.get(), "roms");
    fault = fault_of_version(root.get());
    if (fault.empty() && !json_is_array(games))
        fault = "invalid game list format\n" + json_fault(root.get(), "roms", "a list of games");
    if (fault.empty()) fault = fault_of_games(games);
    if (fault.empty()) fault = complete_clones(games);
    if (!fault.empty()) return {};
    return root;
}

}  // namespace

bool GameList::load(const std::string& path) {
    *this = {};
    // Only this call sets the flag; lists that are merged later through add() do not change it.
    has_players_list_ = add(path);
    return has_players_list_;
}

bool GameList::add(const std::string& path) {
    const JsonOwner list = read_list(path, fault_);
    if (!list) {
        std::fprintf(stderr, "ERROR: %s\n", fault_.c_str());
        return false;
    }
    if (!games_) games_.reset(json_array());
    // Holds the names of this file only. A name that stands twice in one file gets an error line,
    // but a name known from an earlier list is skipped silently.
    std::set<std::string_view> here;
    for (json_t* game : JsonElements(json_object_get(list.get(), "roms"))) {
        const std::string_view name = json_text(game, "name");
        if (!here.insert(name).second)
            refuse(place_of(name), "it stands twice in the list: the first one counts");
        const bool is_new = by_name_.try_emplace(name, game).second;
        // The array takes its own reference to the entry. This keeps the entry, and the name that
        // the index key points to, alive when `list` releases the file's root at the end.
        if (is_new) json_array_append(games_.get(), game);
    }
    return true;
}

std::optional<Game> GameList::description(std::string_view name, Reader read) const {
    const json_t* entry = find(name);
    if (!entry) return {};
    // An empty optional is remembered like a Game, so a faulty entry is not read again. The first
    // `read` decides the result, even if a later call passes another one. This const method writes
    // to the map without a lock, so threads must not share a list; with_only() gives each its own.
    const auto known = descriptions_.find(name);
    if (known != descriptions_.end()) return known->second;
    return descriptions_.emplace(name, read(entry, name)).first->second;
}

const json_t* GameList::find(std::string_view name) const {
    const auto found = by_name_.find(name);
    return found == by_name_.end() ? nullptr : found->second;
}

GameList GameList::with_only(std::string_view name) const {
    GameList copy;
    // A deep copy, so that the two lists have no JSON values in common. For an unknown name it is
    // null, and the result is an empty list.
    JsonOwner entry(json_deep_copy(find(name)));
    if (!entry) return copy;
    // The key must view the name inside the copied entry, not the argument, which may not live as
    // long. This has to come before release(), after which `entry` is null; the pointer stays
    // valid because the array then owns the entry.
    copy.by_name_.emplace(json_text(entry.get(), "name"), entry.get());
    const auto known = descriptions_.find(name);
    if (known != descriptions_.end()) copy.descriptions_.insert(*known);
    copy.games_.reset(json_array());
    json_array_append_new(copy.games_.get(), entry.release());
    return copy;
}

std::vector<std::string> GameList::names() const {
    std::vector<std::string> names;
    for (const json_t* game : JsonElements(games_.get())) names.emplace_back(json_text(game, "name"));
    return names;
}

std::vector<GameList::Row> GameList::rows() const {
    std::vector<Row> rows;
    for (const json_t* game : JsonElements(games_.get())) {
        // Clones have already inherited their parent's controls, so they get a row too.
        if (json_array_size(json_object_get(game, "controls")) == 0) continue;
        const std::string_view name = json_text(game, "name");
        const std::string_view title = json_text(game, "title");
        // Titles are not inherited, so a clone without its own title is shown under its short
        // name.
        rows.push_back({std::string(name), std::string(title.empty() ? name : title),
                        std::string(json_text(game, "mach")), std::string(json_text(game, "parent"))});
    }
    return rows;
}

}  // namespace ivra
