// The controls of a game's cabinet and their bindings. The player can change the bindings in the section
// "controls.GAME" of the settings.
#pragma once

#include <cstddef>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "base/settings.h"
#include "library/game.h"
#include "options/bindings.h"

namespace ivra {

// A control can have several lists of bindings. All bindings in a list have the same effect:
enum ControlList : size_t {
    MainList,      // for pressing a switch, or for setting an analog control's value
    FirstList,     // for pushing a control left or up, or for shifting down
    SecondList,    // for pushing a control right or down, for pressing a pedal, or for shifting up
    PositionList,  // for shifting to the first gear position; the lists for the other positions follow
};

struct BoundControl {
    GameControl control;
    std::vector<BindingList> lists;
    std::vector<BindingList> defaults;
    bool operator==(const BoundControl&) const = default;
};

// The game's controls, then the cabinet's own switches: coin1, coin2, test, board_test and board_service.
using BindingTable = std::vector<BoundControl>;

// Returns the game's controls, followed by the service switches of players 1 and 2. If `game_controls` is
// empty, the game has standard controls for two players. Controls that the player has inverted have their
// ends swapped.
std::vector<GameControl> cabinet_control_list(const std::vector<GameControl>& game_controls,
                                              const Settings& settings, std::string_view game);

// Ignores invalid lines in the player's section.
BindingTable load_controls(const std::vector<GameControl>& game_controls, const Settings& settings,
                           std::string_view game);

// Logs invalid bindings in the player's settings and in the games list. Also logs each key that is bound to
// several controls, unless all of these bindings are standard defaults. `sharing` contains the games that
// share their settings with this game. A line is valid if any of these games can use it.
void report_controls(const Settings& settings, const Game& game, std::span<const Game> sharing);

// The default lines of the section "controls.GAME".
SettingPairs control_defaults(const Game& game);
SettingPairs control_defaults(const Game& game, BindingTexts& texts);  // faster for many games

// Returns the key and the new value of the setting that holds the list. The value is empty if the bindings
// are the defaults.
std::pair<std::string, std::optional<std::string>> binding_setting(const BoundControl& bound, size_t list,
                                                                   const BindingList& bindings);

// Removes the current bindings of the given kinds. If `take_defaults` is true, the default bindings of these
// kinds take their place.
BindingList reset_bindings(const BindingList& current, const BindingList& defaults,
                           const std::vector<Binding::Kind>& kinds, bool take_defaults);

// True if the mouse is bound to a control of player 1 or of the cabinet itself.
bool is_played_by_mouse(const BindingTable& table);

// The ids of the analog controls that the player inverted.
std::vector<std::string> read_invert_list(const Settings& settings, std::string_view game);

}  // namespace ivra
