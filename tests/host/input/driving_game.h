// A driving game for tests, with most kinds of controls.
#pragma once

#include "library/game.h"

namespace ivra {

// Each mask is a single bit of its own, so several switches can be held at once and still be told
// apart.
constexpr uint16_t start_switch = 0x8000, fire_switch = 0x0200, view_switch = 0x0100, low_gear = 0x0080,
                   high_gear = 0x0040;

// Sets what all kinds of controls share. The other fields keep their defaults until `game_switch`
// or `game_analog` fills them in.
inline GameControl game_control(const char* id, ControlRole role, ControlKind kind, uint8_t player = 0) {
    GameControl control;
    control.id = id;
    control.role = role;
    control.kind = kind;
    control.player = player;
    return control;
}

// The player is stored twice, in the control and beside the mask in `jvs_switch`. The two have to
// agree.
inline GameControl game_switch(const char* id, ControlRole role, uint16_t mask, uint8_t player = 0) {
    GameControl control = game_control(id, role, ControlKind::Switch, player);
    control.jvs_switch = {player, mask};
    return control;
}

inline GameControl game_analog(const char* id, ControlRole role, uint8_t channel, ControlLow low,
                               uint8_t player = 0) {
    GameControl control = game_control(id, role, ControlKind::Analog, player);
    control.channel = channel;
    control.low = low;
    // This relies on the order of the values in ControlLow. Only values below Released make a
    // control invertible, so the gas, which uses Released itself, is not.
    control.invertible = low < ControlLow::Released;
    return control;
}

inline Game driving_game() {
    Game game;
    game.name = "drive";
    GameControl gear = game_control("gear", ControlRole::Gear, ControlKind::Positions);
    gear.shifter = true;
    // N holds no switch at all. Each gear holds one switch of player 0, the first player.
    gear.positions = {{"N", {}}, {"1", {{0, low_gear}}}, {"2", {{0, high_gear}}}};
    game.controls = {game_switch("start", ControlRole::Start, start_switch),
                     game_switch("fire", ControlRole::Button1, fire_switch),
                     game_switch("view", ControlRole::Button2, view_switch),
                     game_analog("steer", ControlRole::Steer, 0, ControlLow::Left),
                     game_analog("gas", ControlRole::Accel, 1, ControlLow::Released),
                     game_analog("brake", ControlRole::Brake, 2, ControlLow::Pressed),
                     gear};
    game.outputs = {{"Start lamp", "start_lamp", 1, OutputRole::Lamp, 0},
                    {"Seat", "seat", 2, OutputRole::Rumble, 0},
                    {"Mute", "mute", 3, OutputRole::Mute, 0},
                    {"Second seat", "seat2", 4, OutputRole::Rumble, 1}};
    // The outputs are numbered from 1, starting with the highest bit of the first byte. Eight of
    // them fill that byte, so number 9 begins the second one.
    game.drive_board_first_output = 9;
    game.optional_vibration = true;
    return game;
}

}  // namespace ivra
