/*
 * Turns the entries for controls and outputs into `GameControl` and `GameOutput`, and makes the
 * names of a control's settings. `control_entry` finds the kind first, because the kind decides
 * which roles and keys are valid and which reader takes the rest. The first problem ends the
 * reading and leaves its description in `fault`. `board_fault` and `shared_inputs` work on
 * controls that are already read, since they need the machine or the whole list.
 */
#include <algorithm>

#include "base/text.h"
#include "library/game_entry.h"
#include "library/machines.h"

namespace ivra {

// The order must be that of `ControlRole`. Names are found by the role's number, and
// `control_entry` cuts the valid names for a kind out of this table.
const std::array<const char*, 40> control_role_names = {
    "start",        "service",    "up",         "down",          "left",         "right",       "button1",
    "button2",      "button3",    "button4",    "button5",       "button6",      "button7",     "button8",
    "stick_up",     "stick_down", "stick_left", "stick_right",   "stick2_up",    "stick2_down", "stick2_left",
    "stick2_right", "gear_up",    "gear_down",  "gun_offscreen", "steer",        "accel",       "brake",
    "stick_x",      "stick_y",    "stick2_x",   "stick2_y",      "gun_x",        "gun_y",       "gear",
    "coin1",        "coin2",      "test",       "board_test",    "board_service"};

// The index is the number of steps from the highest bit. "START" is 0x8000, and "PUSH1" at index 6
// is 0x8000 >> 6 = 0x0200.
const std::array<const char*, 16> jvs_switch_names = {"START", "SERVICE", "UP",    "DOWN",  "LEFT",  "RIGHT",
                                                      "PUSH1", "PUSH2",   "PUSH3", "PUSH4", "PUSH5", "PUSH6",
                                                      "PUSH7", "PUSH8",   "PUSH9", "PUSH10"};

namespace {

// Must be in the order of `ControlLow`, both for reading and for the messages of `board_fault`.
constexpr std::array control_low_names = {"left", "right", "up", "down", "released", "pressed"};
constexpr std::array ball_axis_names = {"", "side", "forward"};
constexpr std::array output_role_names = {"lamp", "lock", "coin_lock", "rumble", "mute", "counter"};

// The three kinds of controls. A control's entry in the games list has exactly one of these keys, which
// decides the kind. The control's role must be in the range from `first` to `last`.
struct KindRow {
    const char* key;
    ControlRole first;
    ControlRole last;
};
// The rows are in the order of `ControlKind`, as `control_kind` makes the kind from the row's
// index. The ranges rely on the order of `ControlRole`, so a new role must go between the other
// roles of its kind. `Coin1` and the roles after it are in no range and are therefore refused.
constexpr std::array<KindRow, 3> kind_rows = {{
    {"switch", ControlRole::Start, ControlRole::GunOffscreen},
    {"analog", ControlRole::Steer, ControlRole::GunY},
    {"positions", ControlRole::Gear, ControlRole::Gear},
}};

// Keys in the games list that are valid only for one kind of control.
struct KindKey {
    const char* key;
    ControlKind kind;
};
// "port" is not in this table because two kinds can have it. `read_analog` refuses it for the
// third.
constexpr std::array<KindKey, 8> kind_keys = {{
    {"keys", ControlKind::Switch},
    {"pad", ControlKind::Switch},
    {"wheel", ControlKind::Switch},
    {"span", ControlKind::Analog},
    {"ball", ControlKind::Analog},
    {"invertible", ControlKind::Analog},
    {"mouse", ControlKind::Analog},
    {"shifter", ControlKind::Positions},
}};

bool is_id(std::string_view text) {
    const auto fits = [](char c) { return (c >= 'a' && c <= 'z') || (c >= '0' && c <= '9') || c == '_'; };
    // `all_of` is true for an empty text, so that case needs its own test.
    return !text.empty() && std::ranges::all_of(text, fits);
}

bool read_player(const json_t* entry, uint8_t& player, std::string& fault) {
    const auto number = json_int_member(entry, "player", 1, 2);
    // The list counts players from 1, but the program counts from 0: "player": 2 is stored as 1,
    // and a missing player as 0. A 0 in the list must be refused, as the subtraction would wrap
    // around.
    if (!number || *number == 0) return wrong(fault, entry, "player", "1 or 2");
    player = static_cast<uint8_t>(*number - 1);
    return true;
}

std::optional<ControlKind> control_kind(const json_t* entry) {
    std::optional<ControlKind> kind;
    for (size_t i = 0; i < kind_rows.size(); ++i) {
        if (!json_object_get(entry, kind_rows[i].key)) continue;
        // A second key makes the kind unclear. The caller gets the same empty result as for no key
        // and has one message for both cases.
        if (kind) return {};
        kind = static_cast<ControlKind>(i);
    }
    return kind;
}

constexpr const char* right_port = "a byte 0 to 3 and a bit 0 to 7, as in \"3.7\"";
constexpr const char* right_span = "two numbers of 0 to 255, as in [0, 255]";

bool read_port(const json_t* entry, GameControl& control, std::string& fault) {
    const json_t* port = json_object_get(entry, "port");
    control.port = port_bit_from_text(port);
    // A missing port is fine here, since the machine is not known yet. `board_fault` decides later
    // if the control needs one.
    return control.port || !port || wrong(fault, entry, "port", right_port);
}

bool read_switch(const json_t* entry, GameControl& control, std::string& fault) {
    const auto jvs_switch = jvs_switch_from_name(json_object_get(entry, "switch"));
    if (!jvs_switch) return wrong(fault, entry, "switch", right_switch);
    control.jvs_switch = *jvs_switch;
    const json_t* wheel = json_object_get(entry, "wheel");
    control.wheel = json_text(wheel);
    if (wheel && !json_is_string(wheel))
        return wrong(fault, entry, "wheel", "gas, brake, paddle_left, paddle_right, start or select");
    if (!json_texts_member(entry, "keys", control.keys))
        return wrong(fault, entry, "keys", "a list of keys, as in [\"Space\"]");
    if (!json_texts_member(entry, "pad", control.pad))
        return wrong(fault, entry, "pad", "a list of buttons, as in [\"a\"]");
    return read_port(entry, control, fault);
}

// The numbers are not compared with each other, so a range can also run backwards, as in [255, 0].
// Without a list, the size is 0 and the result is empty, which `read_analog` accepts if the entry
// has no "span".
std::optional<Span> read_span(const json_t* list) {
    const auto low = json_int(json_array_get(list, 0), 0xFF);
    const auto high = json_int(json_array_get(list, 1), 0xFF);
    if (json_array_size(list) != 2 || !low || !high) return {};
    return Span{static_cast<uint8_t>(*low), static_cast<uint8_t>(*high)};
}

bool read_flags(const json_t* entry, GameControl& control, std::string& fault) {
    if (!json_bool_member(entry, "invertible", control.invertible))
        return wrong(fault, entry, "invertible", "true or false");
    if (!json_bool_member(entry, "mouse", control.mouse))
        return wrong(fault, entry, "mouse", "true or false");
    // `is_pedal` reads the kind and the low end, so both must be in `control` before this function
    // runs.
    return !control.is_pedal() || !control.invertible ||
           wrong(fault, entry, "invertible", "false where \"low\" is released or pressed");
}

bool read_analog(const json_t* entry, GameControl& control, std::string& fault) {
    // 7 is the limit for all machines. `board_fault` lowers it to 3 for a control with a span on a
    // machine with ports.
    const auto channel = json_int_member(entry, "analog", 0, 7);
    const auto low = json_choice<ControlLow>(json_object_get(entry, "low"), control_low_names);
    if (!channel) return wrong(fault, entry, "analog", "0 to 7");
    if (!low) return wrong(fault, entry, "low", name_choices(control_low_names));
    if (json_object_get(entry, "port")) {
        fault = "\"port\" is for switches and positions";
        return false;
    }
    control.channel = static_cast<uint8_t>(*channel);
    control.low = *low;

    const json_t* span = json_object_get(entry, "span");
    const json_t* ball = json_object_get(entry, "ball");
    if (span && ball) {
        fault = "it has both \"span\" and \"ball\"";
        return false;
    }
    // The result is empty both for a missing span and for a bad one. The next line tells them
    // apart by `span`, and the ball below is checked in the same way.
    control.span = read_span(span);
    if (span && !control.span) return wrong(fault, entry, "span", right_span);
    const auto axis = json_choice<BallAxis>(ball, ball_axis_names);
    if (ball && !axis) return wrong(fault, entry, "ball", name_choices(ball_axis_names));
    control.ball = axis.value_or(BallAxis::None);
    return read_flags(entry, control, fault);
}

bool read_positions(const json_t* entry, GameControl& control, std::string& fault) {
    constexpr const char* right =
        "a list of positions, as in [{\"name\": \"1\", \"switches\": [\"1P PUSH1\"]}]";
    for (const json_t* position : JsonElements(json_object_get(entry, "positions"))) {
        const std::string_view name = json_text(position, "name");
        // An empty list of switches is valid, so a lever can have a position that closes no
        // switch. A missing list is a fault.
        const auto switches = jvs_switches(json_object_get(position, "switches"));
        if (name.empty() || !switches) return wrong(fault, entry, "positions", right);
        control.positions.push_back({std::string(name), *switches});
    }
    // A lever without positions would have no input, so an empty list is refused.
    if (control.positions.empty()) return wrong(fault, entry, "positions", right);
    if (!json_bool_member(entry, "shifter", control.shifter))
        return wrong(fault, entry, "shifter", "true or false");
    return read_port(entry, control, fault);
}

bool read_kind(const json_t* entry, GameControl& control, std::string& fault) {
    switch (control.kind) {
        case ControlKind::Switch: return read_switch(entry, control, fault);
        case ControlKind::Analog: return read_analog(entry, control, fault);
        case ControlKind::Positions: return read_positions(entry, control, fault);
    }
    return false;
}

// An analog control has no positions, so its result is empty.
std::vector<JvsSwitch> switches_of(const GameControl& control) {
    if (control.kind == ControlKind::Switch) return {control.jvs_switch};
    std::vector<JvsSwitch> switches;
    for (const GearPosition& position : control.positions)
        switches.insert(switches.end(), position.switches.begin(), position.switches.end());
    return switches;
}

// Two analog controls are compared by channel, and all other pairs by their switches. One common
// switch is enough, even if it belongs to a single position of a lever. An analog control and a
// switch never match, because the analog control has no switches.
bool share_input(const GameControl& one, const GameControl& other) {
    if (one.kind == ControlKind::Analog && other.kind == ControlKind::Analog)
        return one.channel == other.channel;
    // This needs a name, because the iterator that the search returns is compared with the end of
    // the same vector.
    const std::vector<JvsSwitch> switches = switches_of(one);
    return std::ranges::find_first_of(switches, switches_of(other)) != switches.end();
}

}  // namespace

std::string control_key(const GameControl& control, ControlPart part) {
    const bool is_low_end = part == ControlPart::LowEnd;
    const auto end = [&](const char* low, const char* high) {
        return control.id + (is_low_end ? low : high);
    };
    // A lever has no setting for the whole control. A control with the id "gear" has the settings
    // "gear_down" for the low end and "gear_up" for the high end.
    if (control.kind == ControlKind::Positions) return part == ControlPart::Whole ? "" : end("_down", "_up");
    if (part == ControlPart::Whole) return control.id;
    if (control.kind == ControlKind::Switch) return {};
    switch (control.low) {
        case ControlLow::Left:
        case ControlLow::Right: return end("_left", "_right");
        case ControlLow::Up:
        case ControlLow::Down: return end("_up", "_down");
        // These are the pedals. They have one setting for the whole control and none for the ends.
        default: return {};
    }
}

// `name` and `id` are overwritten even if the check fails, so the caller must not use them after a
// false result.
bool name_and_id(const json_t* entry, std::string& name, std::string& id, std::string& fault) {
    name = json_text(entry, "name");
    id = json_text(entry, "id");
    if (name.empty()) return wrong(fault, entry, "name", "a text");
    return is_id(id) || wrong(fault, entry, "id", "a name of small letters, digits and _");
}

std::optional<JvsSwitch> jvs_switch_from_name(const json_t* name) {
    const std::string_view text = json_text(name);
    const bool second = text.starts_with("2P ");
    if (!second && !text.starts_with("1P ")) return {};
    const auto found = std::ranges::find(jvs_switch_names, text.substr(3));
    if (found == jvs_switch_names.end()) return {};
    // `second` becomes the player, 0 or 1. "2P PUSH1" gives player 1 and the mask 0x0200. The name
    // after the first three characters must match completely, so "PUSH1" is not taken for
    // "PUSH10".
    return JvsSwitch{second, static_cast<uint16_t>(0x8000 >> (found - jvs_switch_names.begin()))};
}

// One bad name makes the whole list invalid. An empty list is valid and gives an empty vector,
// which callers must tell apart from no result.
std::optional<std::vector<JvsSwitch>> jvs_switches(const json_t* list) {
    if (!json_is_array(list)) return {};
    std::vector<JvsSwitch> switches;
    for (const json_t* name : JsonElements(list)) {
        const auto jvs_switch = jvs_switch_from_name(name);
        if (!jvs_switch) return {};
        switches.push_back(*jvs_switch);
    }
    return switches;
}

std::optional<PortBit> port_bit_from_text(const json_t* text) {
    const std::string_view port = json_text(text);
    // The size is tested first, so that the three characters can be read. "3.7" gives byte 3 and
    // bit 7, while "3.8" and "03.7" give no result.
    if (port.size() != 3 || port[0] < '0' || port[0] > '3' || port[1] != '.' || port[2] < '0' ||
        port[2] > '7')
        return {};
    return PortBit{static_cast<uint8_t>(port[0] - '0'), static_cast<uint8_t>(port[2] - '0')};
}

std::optional<GameControl> control_entry(const json_t* entry, std::string& fault) {
    GameControl control;
    if (!name_and_id(entry, control.name, control.id, fault)) return {};
    const auto kind = control_kind(entry);
    if (!kind) {
        fault = "it needs one of \"switch\", \"analog\" and \"positions\", and no other of them";
        return {};
    }
    control.kind = *kind;

    const KindRow& row = kind_rows[static_cast<size_t>(*kind)];
    const auto role = json_choice<ControlRole>(json_object_get(entry, "role"), control_role_names);
    if (!role || *role < row.first || *role > row.last) {
        const auto first = static_cast<size_t>(row.first), last = static_cast<size_t>(row.last);
        // The message offers only the roles of this kind. For an analog control, the range starts
        // at 25 and has 33 - 25 + 1 = 9 names, "steer" to "gun_y".
        wrong(fault, entry, "role",
              name_choices(std::span(control_role_names).subspan(first, last - first + 1)));
        return {};
    }
    control.role = *role;
    // The reader for this kind would not look at such a key. Without this loop, "mouse" on a
    // switch would have no effect and give no error.
    for (const KindKey& own : kind_keys) {
        if (own.kind == *kind || !json_object_get(entry, own.key)) continue;
        fault = format_text("\"%s\" is for controls with \"%s\"", own.key,
                            kind_rows[static_cast<size_t>(own.kind)].key);
        return {};
    }
    // `read_kind` picks its reader by `control.kind`, which must be set by now.
    if (!read_player(entry, control.player, fault) || !read_kind(entry, control, fault)) return {};
    return control;
}

// Returns an empty text if the control fits the machine. Without ports, "port", "span" and "ball"
// are all refused. With ports, a switch or lever needs a port, and an analog control needs a ball
// or a span.
std::string board_fault(const GameControl& control, std::string_view mach) {
    if (!machine_traits(mach).has_ports) {
        const char* key = control.port                     ? "port"
                          : control.span                   ? "span"
                          : control.ball != BallAxis::None ? "ball"
                                                           : nullptr;
        // A `string_view` need not end with a zero character, so its length is passed too.
        return key ? format_text("\"%s\" is not for games whose \"mach\" is %.*s", key,
                                 static_cast<int>(mach.size()), mach.data())
                   : "";
    }
    if (control.kind != ControlKind::Analog)
        return control.port ? "" : json_fault(nullptr, "port", right_port);
    if (control.ball != BallAxis::None) {
        // Each ball axis has one valid direction: "side" needs "left" and "forward" needs "up".
        // With "side" and "right", the message says that "low" can be left.
        const ControlLow low = control.ball == BallAxis::Side ? ControlLow::Left : ControlLow::Up;
        return control.low == low ? ""
                                  : format_text("\"low\" is \"%s\"; it can be %s where \"ball\" is %s",
                                                control_low_names[static_cast<size_t>(control.low)],
                                                control_low_names[static_cast<size_t>(low)],
                                                ball_axis_names[static_cast<size_t>(control.ball)]);
    }
    if (!control.span) return json_fault(nullptr, "span", right_span);
    return control.channel <= 3 ? "" : format_text("\"analog\" is %u; it can be 0 to 3", control.channel);
}

// Analog channels must differ on every machine. Switches must differ only on a machine with ports,
// so elsewhere two controls can use the same switch.
std::vector<std::string> shared_inputs(const std::vector<GameControl>& controls, std::string_view mach) {
    const bool may_share_switches = !machine_traits(mach).has_ports;
    std::vector<std::string> faults;
    for (auto control = controls.begin(); control != controls.end(); ++control) {
        if (may_share_switches && control->kind != ControlKind::Analog) continue;
        // Searches only the controls before this one, so a pair is reported once. If A, B and C
        // use the same channel, the faults name A with B and A with C.
        const auto first = std::find_if(controls.begin(), control, [&](const GameControl& other) {
            return share_input(other, *control);
        });
        // `control` is the end of the searched range, so this means that nothing was found.
        if (first == control) continue;
        const char* key = control->kind == ControlKind::Analog ? "analog" : "switch";
        faults.push_back(format_text("controls '%s' and '%s' have the same \"%s\"; each needs its own",
                                     first->id.c_str(), control->id.c_str(), key));
    }
    return faults;
}

std::optional<GameOutput> output_entry(const json_t* entry, std::string& fault) {
    GameOutput output;
    const auto number = json_int_member(entry, "output", 0, 32);
    const auto role = json_choice<OutputRole>(json_object_get(entry, "role"), output_role_names);
    if (!name_and_id(entry, output.name, output.id, fault) || !read_player(entry, output.player, fault))
        return {};
    // "output" has the default 0, so a missing number fails in the same way as a 0 in the list.
    if (!number || *number == 0) return wrong(fault, entry, "output", "1 to 32"), std::nullopt;
    if (!role) return wrong(fault, entry, "role", name_choices(output_role_names)), std::nullopt;
    output.number = *number;
    output.role = *role;
    return output;
}

}  // namespace ivra
