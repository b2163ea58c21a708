// The controls of a game's cabinet and their bindings, which come from the player's section "controls.GAME"
// or else from the defaults.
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
    MainList,    // press a switch, or set an analog control's value
    FirstList,   // push a control to the left or up, or move a shifter to the previous position
    SecondList,  // push a control to the right or down, press a pedal, or move a shifter to the next position
    // Select a shifter's first position. The lists for its other positions follow.
    PositionList,
};

struct BoundControl {
    GameControl control;
    std::vector<BindingList> lists;
    std::vector<BindingList> defaults;
    bool operator==(const BoundControl&) const = default;
};

// The game's controls, then the cabinet's own switches: coin1, coin2, test, board_test and board_service.
using BindingTable = std::vector<BoundControl>;

// The game's controls, or standard controls for two players if it lists none. Then the two service switches.
// Axes that the player inverted are already inverted here.
std::vector<GameControl> cabinet_control_list(const std::vector<GameControl>& game_controls,
                                              const Settings& settings, std::string_view game);

// Lines of the player's section that are not valid are ignored.
BindingTable load_controls(const std::vector<GameControl>& game_controls, const Settings& settings,
                           std::string_view game);

// Logs invalid lines of the player's section and invalid defaults of the games list. Also logs each key that
// plays two controls, if the section or the list binds that key. A line is valid if any game that shares the
// section can use it.
void report_controls(const Settings& settings, const Game& game, std::span<const Game> sharing);

// The default lines of the section "controls.GAME".
SettingPairs control_defaults(const Game& game);
SettingPairs control_defaults(const Game& game, BindingTexts& texts);  // faster for many games

// The setting that gives a control these bindings. Its value is empty if they are the defaults.
std::pair<std::string, std::optional<std::string>> binding_setting(const BoundControl& bound, size_t list,
                                                                   const BindingList& bindings);

// Replaces the bindings of the given kinds with the defaults, or only removes them.
BindingList reset_bindings(const BindingList& current, const BindingList& defaults,
                           const std::vector<Binding::Kind>& kinds, bool take_defaults);

// True if the mouse is bound to a control of player 1 or of the cabinet itself.
bool is_played_by_mouse(const BindingTable& table);

// The ids of the analog controls that the player inverted.
std::vector<std::string> read_invert_list(const Settings& settings, std::string_view game);

}  // namespace ivra
