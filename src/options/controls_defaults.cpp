/*
 * Builds the bindings that a game's controls start with. default_bindings() makes a
 * DefaultBindings object, whose lists() fills the lists of one control at a time. For each device,
 * role_bindings() uses the inputs that the games list gives for the control, or else the row for
 * its role in role_table. The test and service switches have no row there and get the player's
 * hotkeys. Invalid inputs from the games list are reported in `troubles_`.
 */
#include "options/controls_defaults.h"

#include <algorithm>
#include <array>
#include <iterator>
#include <span>

#include "options/hotkeys.h"

namespace ivra {

namespace {

using Kind = Binding::Kind;
using Part = Binding::Part;

// The default bindings of all controls with this role. They are written as in the settings, but without
// "key:", "pad:", "joy:" or "mouse:" at the beginning. Each array has a key for player 1 and a key for
// player 2.
struct RoleDefaults {
    ControlRole role;
    // An empty text means no default: Button7 has a key for player 1 only.
    std::array<std::string_view, 2> keys = {};
    std::string_view pad = {};
    std::string_view joystick = {};
    std::string_view mouse = {};  // only for a player with a gun
    // These push an analog control one way and the other: on Steer, player 2 has D for left and G
    // for right. They go into the control's first and second list, while `keys` goes into the main
    // one.
    std::array<std::string_view, 2> first_keys = {};
    std::array<std::string_view, 2> second_keys = {};
};

// Searched by role, so the order of the rows is free, but a second row for a role would never be
// reached. A key may stand in several rows: R is Up for player 2 and Stick2Up for player 1. A text
// that doesn't parse is left out without a message.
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
    // Static, because a reference to it is returned. Its texts are empty, so a role without a row
    // adds nothing.
    static constexpr RoleDefaults nothing = {};
    const auto row = std::ranges::find(role_table, role, &RoleDefaults::role);
    return row == std::end(role_table) ? nothing : *row;
}

// True if the games list may use this binding as a default. The binding must work as a switch, and must not
// be a numbered input of a joystick, such as "joy:button3".
bool can_be_given(const Binding& binding) {
    // Only inputs from the games list are tested here. The standard defaults go through add(),
    // which takes whatever parses.
    return works_as_switch(binding) && (binding.kind != Kind::Joystick || binding.part == Part::Wheel);
}

// Works out the default lists of one control after another, with the hotkeys as they were when the
// object was made. A control's `player` counts from 0 and indexes arrays of two, so it must be 0
// or 1. `texts` and `troubles` are kept as references and must outlive the object.
class DefaultBindings {
public:
    DefaultBindings(const std::vector<GameControl>& controls, const Settings& settings, std::string_view game,
                    BindingTexts& texts, std::vector<std::string>& troubles)
        : game_(game), hotkeys_(Hotkeys::load(settings)), texts_(texts), troubles_(troubles) {
        // Needs all controls before any lists are built: a trigger may come before its player's
        // gun in the list and would otherwise miss its mouse button.
        for (const GameControl& control : controls) {
            if (control.role == ControlRole::GunX) has_gun_[control.player] = true;
        }
    }

    std::vector<BindingList> lists(const GameControl& control) const {
        // A shifter has one more list for each position. Those stay empty here; only stepping down
        // and up gets defaults.
        std::vector<BindingList> lists(PositionList + (control.shifter ? control.positions.size() : 0));
        if (control.kind == ControlKind::Positions) {
            // The gear roles replace the control's own role, so by the standard keys player 1
            // steps down with X and up with C.
            lists[FirstList] = role_bindings(control, ControlRole::GearDown);
            lists[SecondList] = role_bindings(control, ControlRole::GearUp);
        } else {
            const RoleDefaults& defaults = role_defaults(control.role);
            lists[MainList] = role_bindings(control, control.role);
            if (has_gun_[control.player]) add(lists[MainList], "mouse:", defaults.mouse);
            add(lists[FirstList], "key:", defaults.first_keys[control.player]);
            add(lists[SecondList], "key:", defaults.second_keys[control.player]);
        }
        return lists;
    }

private:
    void add(BindingList& list, const char* device, std::string_view input) const {
        if (input.empty()) return;
        if (const auto& binding = texts_.parse(device + std::string(input))) list.push_back(*binding);
    }

    // Returns the default bindings for the keyboard, the gamepad and the joystick. If the games list has
    // defaults for a device, they replace the standard defaults for this device.
    BindingList role_bindings(const GameControl& control, ControlRole role) const {
        struct Source {
            Kind kind;
            const char* device;
            std::string_view standard;
            std::span<const std::string> given;
            const char* meant;
        };
        const RoleDefaults& defaults = role_defaults(role);
        // The order of these rows is the order of the bindings in the list. `wheel` is a single
        // text, so it becomes a span of one, or of none if it is empty.
        const Source sources[] = {
            {Kind::Key, "key:", defaults.keys[control.player], control.keys, "key"},
            {Kind::Pad, "pad:", defaults.pad, control.pad, "button of a gamepad"},
            {Kind::Joystick,
             "joy:",
             defaults.joystick,
             {&control.wheel, control.wheel.empty() ? 0u : 1u},
             "part of a wheel"},
        };
        const BindingList hotkey = hotkey_bindings(role, control.player);
        BindingList list;
        list.reserve(std::size(sources));
        for (const Source& source : sources) {
            // A given input shuts out the standard default and the hotkeys of that device, even if
            // it turns out to be invalid. If the games list gives Button1 only the pad input "x",
            // player 1 keeps Left Ctrl but loses "a" on the pad.
            if (source.given.empty()) {
                add(list, source.device, source.standard);
                std::ranges::copy_if(hotkey, std::back_inserter(list),
                                     [&](const Binding& binding) { return binding.kind == source.kind; });
            }
            for (const std::string& input : source.given) {
                const auto& binding = texts_.parse(source.device + input);
                if (binding && can_be_given(*binding)) {
                    list.push_back(*binding);
                } else {
                    troubles_.push_back("ERROR: controls: " + game_ + ": " + control.id + ": not a " +
                                        source.meant + ": " + input);
                }
            }
        }
        return list;
    }

    // Returns the player's hotkeys for the cabinet's test or service switch, as bindings. The keys work only
    // for player 1, and the pad button works for every player.
    BindingList hotkey_bindings(ControlRole role, uint8_t player) const {
        if (role != ControlRole::Service && role != ControlRole::Test) return {};
        const HotkeySlot& slot = hotkeys_[role == ControlRole::Service ? Hotkey::Service : Hotkey::Test];
        BindingList list;
        for (const HotkeyKey& key : slot.keys) {
            // A key of 0 is an empty place. Modifiers can be left out, because Hotkeys::assign()
            // drops them for these two switches.
            if (player == 0 && key.key != 0) list.push_back({.number = key.key});
        }
        if (slot.pad) {
            // The guide button works alone, and any other button only while the hotkey button is
            // held. By default, Test is the right stick pressed with guide held.
            const bool alone = slot.pad == Hotkeys::guide_button;
            list.push_back({.kind = Kind::Pad,
                            .number = *slot.pad,
                            .held = alone ? std::nullopt : std::optional(hotkeys_.pad_button)});
        }
        return list;
    }

    std::string game_;
    Hotkeys hotkeys_;
    BindingTexts& texts_;
    std::vector<std::string>& troubles_;
    std::array<bool, 2> has_gun_ = {};
};

}  // namespace

std::vector<std::vector<BindingList>> default_bindings(const std::vector<GameControl>& controls,
                                                       const Settings& settings, std::string_view game,
                                                       BindingTexts& texts,
                                                       std::vector<std::string>& troubles) {
    const DefaultBindings defaults(controls, settings, game, texts, troubles);
    std::vector<std::vector<BindingList>> lists;
    lists.reserve(controls.size());
    // Keeps the order: entry i of the result belongs to controls[i].
    for (const GameControl& control : controls) lists.push_back(defaults.lists(control));
    return lists;
}

}  // namespace ivra
