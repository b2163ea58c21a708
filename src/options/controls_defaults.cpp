#include "options/controls_defaults.h"

#include <algorithm>
#include <array>
#include <iterator>
#include <span>

#include "base/log.h"
#include "options/hotkeys.h"

namespace ivra {

namespace {

using Kind = Binding::Kind;
using Part = Binding::Part;

// Binding texts without what stands before the colon. Keys are by player.
struct RoleDefaults {
    ControlRole role;
    std::array<std::string_view, 2> keys = {};
    std::string_view pad = {};
    std::string_view joystick = {};
    std::string_view mouse = {};  // where the player has a gun
    std::array<std::string_view, 2> first_keys = {};
    std::array<std::string_view, 2> second_keys = {};
};

constexpr RoleDefaults role_table[] = {
    {.role = ControlRole::Start, .keys = {"1", "2"}, .pad = "start", .joystick = "start", .mouse = "middle"},
    {.role = ControlRole::Up, .keys = {"Up", "R"}, .pad = "dpup"},
    {.role = ControlRole::Down, .keys = {"Down", "F"}, .pad = "dpdown"},
    {.role = ControlRole::Left, .keys = {"Left", "D"}, .pad = "dpleft"},
    {.role = ControlRole::Right, .keys = {"Right", "G"}, .pad = "dpright"},
    {.role = ControlRole::Button1, .keys = {"Left Ctrl", "A"}, .pad = "a", .mouse = "left"},
    {.role = ControlRole::Button2, .keys = {"Left Alt", "S"}, .pad = "b", .mouse = "right"},
    {.role = ControlRole::Button3, .keys = {"Left Shift", "Q"}, .pad = "x"},
    {.role = ControlRole::Button4, .keys = {"Z", "W"}, .pad = "y"},
    {.role = ControlRole::Button5, .keys = {"X", "E"}, .pad = "leftshoulder"},
    {.role = ControlRole::Button6, .keys = {"C", "T"}, .pad = "rightshoulder"},
    {.role = ControlRole::Button7, .keys = {"V"}, .pad = "lefttrigger"},
    {.role = ControlRole::Button8, .keys = {"B"}, .pad = "righttrigger"},
    {.role = ControlRole::StickUp, .keys = {"Up", "R"}, .pad = "-lefty"},
    {.role = ControlRole::StickDown, .keys = {"Down", "F"}, .pad = "+lefty"},
    {.role = ControlRole::StickLeft, .keys = {"Left", "D"}, .pad = "-leftx"},
    {.role = ControlRole::StickRight, .keys = {"Right", "G"}, .pad = "+leftx"},
    {.role = ControlRole::Stick2Up, .keys = {"R"}, .pad = "-righty"},
    {.role = ControlRole::Stick2Down, .keys = {"F"}, .pad = "+righty"},
    {.role = ControlRole::Stick2Left, .keys = {"D"}, .pad = "-rightx"},
    {.role = ControlRole::Stick2Right, .keys = {"G"}, .pad = "+rightx"},
    {.role = ControlRole::GearUp, .keys = {"C"}, .pad = "rightshoulder", .joystick = "paddle_right"},
    {.role = ControlRole::GearDown, .keys = {"X"}, .pad = "leftshoulder", .joystick = "paddle_left"},
    {.role = ControlRole::GunOffscreen, .mouse = "off"},
    {.role = ControlRole::Steer,
     .pad = "leftx",
     .joystick = "axis0",
     .first_keys = {"Left", "D"},
     .second_keys = {"Right", "G"}},
    {.role = ControlRole::Accel, .pad = "righttrigger", .joystick = "gas", .second_keys = {"Up", "R"}},
    {.role = ControlRole::Brake, .pad = "lefttrigger", .joystick = "brake", .second_keys = {"Down", "F"}},
    {.role = ControlRole::StickX, .pad = "leftx", .first_keys = {"Left", "D"}, .second_keys = {"Right", "G"}},
    {.role = ControlRole::StickY, .pad = "lefty", .first_keys = {"Up", "R"}, .second_keys = {"Down", "F"}},
    {.role = ControlRole::Stick2X, .pad = "rightx", .first_keys = {"D", "J"}, .second_keys = {"G", "L"}},
    {.role = ControlRole::Stick2Y, .pad = "righty", .first_keys = {"R", "I"}, .second_keys = {"F", "K"}},
    {.role = ControlRole::GunX,
     .pad = "leftx",
     .mouse = "x",
     .first_keys = {"Left", "D"},
     .second_keys = {"Right", "G"}},
    {.role = ControlRole::GunY,
     .pad = "lefty",
     .mouse = "y",
     .first_keys = {"Up", "R"},
     .second_keys = {"Down", "F"}},
    {.role = ControlRole::Coin1, .keys = {"5"}, .pad = "back", .joystick = "select"},
    {.role = ControlRole::Coin2, .keys = {"", "6"}, .pad = "back"},
};

const RoleDefaults& role_defaults(ControlRole role) {
    static constexpr RoleDefaults nothing = {};
    const auto row = std::ranges::find(role_table, role, &RoleDefaults::role);
    return row == std::end(role_table) ? nothing : *row;
}

void add(BindingList& list, std::string_view device, std::string_view input) {
    if (input.empty()) return;
    if (auto binding = parse_binding(std::string(device).append(input))) list.push_back(std::move(*binding));
}

BindingList role_bindings(ControlRole role, uint8_t player) {
    const RoleDefaults& defaults = role_defaults(role);
    BindingList list;
    add(list, "key:", defaults.keys[player]);
    add(list, "pad:", defaults.pad);
    add(list, "joy:", defaults.joystick);
    return list;
}

// Keys belong to player 1; both players' pads reach the switch.
BindingList hotkey_bindings(Hotkey hotkey, const Hotkeys& hotkeys, uint8_t player) {
    BindingList list;
    const HotkeySlot& slot = hotkeys[hotkey];
    for (const HotkeyKey& key : slot.keys) {
        if (player == 0 && key.key != 0) list.push_back({.number = key.key});
    }
    if (slot.pad == Hotkeys::guide_button) {
        list.push_back({.kind = Kind::Pad, .number = *slot.pad});
    } else if (slot.pad) {
        list.push_back({.kind = Kind::Pad, .number = *slot.pad, .held = hotkeys.pad_button});
    }
    return list;
}

BindingList standard_bindings(const GameControl& control, const Hotkeys& hotkeys) {
    if (control.role == ControlRole::Service)
        return hotkey_bindings(Hotkey::Service, hotkeys, control.player);
    if (control.role == ControlRole::Test) return hotkey_bindings(Hotkey::Test, hotkeys, control.player);
    return role_bindings(control.role, control.player);
}

struct GivenDefaults {
    Kind kind;
    const char* device;
    std::span<const std::string> inputs;
    const char* meant;
};

// Of each kind of device the games list's own defaults count, or the standard ones where it gives none.
BindingList main_bindings(const GameControl& control, const Hotkeys& hotkeys, std::string_view game) {
    const GivenDefaults given[] = {
        {Kind::Key, "key:", control.keys, "key"},
        {Kind::Pad, "pad:", control.pad, "button of a gamepad"},
        {Kind::Joystick, "joy:", {&control.wheel, control.wheel.empty() ? 0u : 1u}, "part of a wheel"},
    };
    const BindingList standard = standard_bindings(control, hotkeys);
    BindingList list;
    for (const GivenDefaults& defaults : given) {
        if (defaults.inputs.empty()) {
            std::ranges::copy_if(standard, std::back_inserter(list),
                                 [&](const Binding& binding) { return binding.kind == defaults.kind; });
        }
        for (const std::string& input : defaults.inputs) {
            auto binding = parse_binding(defaults.device + input);
            const bool wrong_part =
                binding && binding->kind == Kind::Joystick && binding->part != Part::Wheel;
            if (binding && works_as_switch(*binding) && !wrong_part) {
                list.push_back(std::move(*binding));
            } else {
                log_once_printf(stderr, "ERROR: controls: %s: %s: not a %s: %s\n", std::string(game).c_str(),
                                control.id.c_str(), defaults.meant, input.c_str());
            }
        }
    }
    return list;
}

BoundControl bind_defaults(const GameControl& control, const Hotkeys& hotkeys, bool has_gun,
                           std::string_view game) {
    BoundControl bound{control, {}, {}};
    bound.lists.resize(PositionList + (control.shifter ? control.positions.size() : 0));
    if (control.kind == ControlKind::Positions) {
        bound.lists[FirstList] = role_bindings(ControlRole::GearDown, control.player);
        bound.lists[SecondList] = role_bindings(ControlRole::GearUp, control.player);
    } else {
        const RoleDefaults& defaults = role_defaults(control.role);
        bound.lists[MainList] = main_bindings(control, hotkeys, game);
        if (has_gun) add(bound.lists[MainList], "mouse:", defaults.mouse);
        add(bound.lists[FirstList], "key:", defaults.first_keys[control.player]);
        add(bound.lists[SecondList], "key:", defaults.second_keys[control.player]);
    }
    bound.defaults = bound.lists;
    return bound;
}

}  // namespace

BindingTable default_bindings(const std::vector<GameControl>& controls, const Settings& settings,
                              std::string_view game) {
    const Hotkeys hotkeys = Hotkeys::load(settings, false);
    const auto has_gun = [&](uint8_t player) {
        return std::ranges::any_of(controls, [&](const GameControl& control) {
            return control.role == ControlRole::GunX && control.player == player;
        });
    };
    const std::array<bool, 2> guns = {has_gun(0), has_gun(1)};

    BindingTable table;
    for (const GameControl& control : controls) {
        table.push_back(bind_defaults(control, hotkeys, guns[control.player], game));
    }
    return table;
}

}  // namespace ivra
