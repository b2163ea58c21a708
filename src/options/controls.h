// The controls of a game's cabinet and what plays them: defaults first, then the player's own section
// "controls.GAME".
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "base/settings.h"
#include "library/game.h"
#include "options/bindings.h"

namespace ivra {

// A control has one list of bindings for each way to play it.
enum ControlList : size_t {
    MainList,       // plays the switch, or drives the analog value
    FirstList,      // pushes left or up, or shifts a position down
    SecondList,     // pushes right or down, presses a pedal, or shifts a position up
    PositionLists,  // from here on: one for each position of a shifter
};

struct BoundControl {
    GameControl control;
    std::vector<BindingList> lists;
    std::vector<BindingList> defaults;
};

// The controls of the game's list, then coin1, coin2, test, board_test and board_service.
using BindingTable = std::vector<BoundControl>;

// The game's own controls, or a standard set for two players, and the two service switches.
std::vector<GameControl> cabinet_control_list(const std::vector<GameControl>& game_controls,
                                              const Settings& settings, std::string_view game);

// Prints one error line for each line of the section that is not right, and leaves that line out.
BindingTable load_controls(const std::vector<GameControl>& game_controls, const Settings& settings,
                           std::string_view game);

// The default bindings as lines of the controls section.
SettingPairs bindings_as_settings(const BindingTable& table);
SettingPairs control_defaults(const Game& game);

// The line that the controls section needs for a control with this list; no value when the defaults do.
std::pair<std::string, std::optional<std::string>> binding_setting(const BoundControl& control, size_t list,
                                                                   const BindingList& bindings);

// The analog controls that the player turned round, by id.
std::vector<std::string> read_invert_list(const Settings& settings, std::string_view game);

}  // namespace ivra
