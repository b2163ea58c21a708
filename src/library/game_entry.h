// Turns an entry of the games list into a Game. Functions that fill a Game stop at the first mistake, print
// an error line and return false. Functions that return a single control or output do not print errors, but
// write them into `fault`.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "library/game.h"
#include "library/json.h"

namespace ivra {

// Prints an error line about a place in the list, and returns false.
[[gnu::format(printf, 2, 3)]] bool refuse(const std::string& place, const char* format, ...);
std::string place_of(std::string_view game);
std::string place_of_cabinet(std::string_view game, std::string_view id);

// Like refuse(), but also names the part of the entry that is not valid, such as "control 2". A second line
// says what is wrong with it.
bool refuse_part(const std::string& place, const std::string& part, const std::string& fault);
void log_fault(const std::string& place, const std::string& fault);  // prints only the line with the fault

// Sets `fault` to a text about the wrong value of `key`. `right` describes the valid values, such as "0 to
// 3". Always returns false.
bool wrong(std::string& fault, const json_t* entry, const char* key, std::string_view right);

// Reads a list into `items`, if the entry has such a list. `read` reads one element, and returns an empty
// optional if the element is not valid.
template <class Item, class Reader>
bool read_list(const std::string& place, const json_t* entry, const char* key, const char* element,
               std::vector<Item>& items, Reader read) {
    const json_t* list = json_object_get(entry, key);
    if (list && !json_is_array(list)) return refuse(place, "\"%s\" is not a list", key);
    items.reserve(json_array_size(list));
    for (const json_t* value : JsonElements(list)) {
        std::string fault;
        std::optional<Item> item = read(value, fault);
        if (!item) return refuse_part(place, element + (" " + std::to_string(items.size() + 1)), fault);
        items.push_back(std::move(*item));
    }
    return true;
}

template <class Bool>
bool read_flag(const Game& game, const json_t* entry, const char* key, Bool& flag) {
    return json_bool_member(entry, key, flag) ||
           refuse(place_of(game.name), "\"%s\" is not true or false", key);
}

// Fills `name` and `id`. An id has only small letters, digits and "_".
bool name_and_id(const json_t* entry, std::string& name, std::string& id, std::string& fault);

// Reads a list of switch names, such as "1P START".
std::optional<std::vector<JvsSwitch>> jvs_switches(const json_t* list);
std::optional<JvsSwitch> jvs_switch_from_name(const json_t* name);

// Reads a text such as "3.7", which means bit 7 of input byte 3.
std::optional<PortBit> port_bit_from_text(const json_t* text);

std::optional<GameControl> control_entry(const json_t* entry, std::string& fault);
std::optional<GameOutput> output_entry(const json_t* entry, std::string& fault);

// Says why the control's inputs do not fit the game's board. Empty if they fit.
std::string board_fault(const GameControl& control, std::string_view mach);

// Returns a line for each control that has the same analog channel or switch as an earlier control. On the
// Hikaru, controls may share a switch.
std::vector<std::string> shared_inputs(const std::vector<GameControl>& controls, std::string_view mach);

// The names that a switch can have, for error lines.
inline constexpr const char* right_switch =
    "1P or 2P, a blank, and START, SERVICE, UP, DOWN, LEFT, RIGHT or PUSH1 to PUSH10";

const GameCabinet* find_cabinet(const Game& game, std::string_view id);

// Call these in this order, after the game's controls and switches are read. Cabinets come first because a
// sound part can belong to one of them.
bool cabinets_entry(const json_t* entry, Game& game);
bool sound_parts_entry(const json_t* entry, Game& game);
bool boards_entry(const json_t* entry, Game& game);
bool rom_board_entry(const json_t* entry, Game& game);

// The size of the serial EEPROM in which a Gaelco board keeps the game's settings.
constexpr uint32_t gaelco_eeprom_bytes = 512;

}  // namespace ivra
