/*
 * Checks how a game's controls and the player's settings become a table of bindings. Small
 * builders make the controls and the settings, load_controls() joins them, and the tests compare
 * one control's list as text. Messages are checked apart from that, by giving the same controls
 * and settings to report_controls(). Later tests go the other way: a changed list becomes a
 * setting line, and loading that line must give the list again. Some tests address controls by
 * their place in driving_cabinet(), so its order matters to them.
 */
#include "options/bound_controls.h"

#include <gtest/gtest.h>

#include <algorithm>

using namespace ivra;

namespace {

// Section names such as controls.game are built from this, and the expected messages spell it out,
// so both must change together.
const std::string game = "game";

// The player stays at the default of GameControl, which is the first player here. A control for
// the second player needs player = 1 set afterwards.
GameControl control(const char* id, ControlRole role, ControlKind kind = ControlKind::Switch) {
    GameControl made;
    made.id = id;
    made.role = role;
    made.kind = kind;
    return made;
}

// Everything that is logged about a game's controls.
std::string report_of(const std::vector<GameControl>& controls, const Settings& settings) {
    Game described;
    described.name = game;
    described.controls = controls;
    // Both streams are caught because the messages are split between them. The result has all of
    // stdout first and then all of stderr, whatever the order of logging was, and the expected
    // texts must follow that.
    testing::internal::CaptureStderr();
    testing::internal::CaptureStdout();
    report_controls(settings, described, {});
    const std::string told = testing::internal::GetCapturedStdout();
    return told + testing::internal::GetCapturedStderr();
}

// Only a control with two opposite ends can be turned round, so low at Left or Up makes it
// invertible. A pedal, with low at Released, has no opposite end.
GameControl analog(const char* id, ControlRole role, ControlLow low) {
    GameControl made = control(id, role, ControlKind::Analog);
    made.low = low;
    made.invertible = low == ControlLow::Left || low == ControlLow::Up;
    return made;
}

// A shifter has lines for down and up as well as one for each position. The blank in "Low gear"
// checks how a name becomes a key, which is gear_low_gear. The position "Up" would have the same
// key as shifting up, gear_up, and the expected defaults hold that key once.
GameControl gear(const char* id) {
    GameControl made = control(id, ControlRole::Gear, ControlKind::Positions);
    made.shifter = true;
    made.positions = {{"N", {}}, {"Low gear", {}}, {"Up", {}}};
    return made;
}

// The order is fixed: 0 steer, 1 gas, 2 stick, 3 gear, 4 horn. Tests index the loaded table with
// these numbers, so add further controls at the end or in the test itself.
std::vector<GameControl> driving_cabinet() {
    return {analog("steer", ControlRole::Steer, ControlLow::Left),
            analog("gas", ControlRole::Accel, ControlLow::Released),
            analog("stick", ControlRole::StickY, ControlLow::Up), gear("gear"),
            control("horn", ControlRole::Button1)};
}

// The lines stay a list of pairs, so a test can give the same key several times and check which
// line counts.
Settings settings_with(SettingPairs lines) {
    Settings settings;
    settings.sections["controls." + game] = std::move(lines);
    return settings;
}

// The filter accepts every binding, so this also builds lists that a certain control would refuse.
// A text that does not parse makes value() throw, which fails the test.
BindingList any_list(const char* text) {
    return parse_binding_list(text, [](const Binding&) { return true; }).value();
}

// A missing control gives a text of its own, because an empty string already means that the
// control is there and its list is empty.
std::string list_text(const BindingTable& table, std::string_view id, size_t list) {
    const auto bound = std::ranges::find(table, id, [](const BoundControl& c) { return c.control.id; });
    return bound == table.end() ? "no such control" : bindings_text(bound->lists[list]);
}

// Returns the first line with the key. An empty value is a valid result, so a missing line has its
// own text here too.
std::string setting(const SettingPairs& lines, std::string_view key) {
    const auto line = std::ranges::find(lines, key, [](const auto& pair) { return pair.first; });
    return line == lines.end() ? "no such line" : line->second;
}

TEST(Controls, AGameWithoutControlsHasAStandardSet) {
    Game plain;
    const SettingPairs lines = control_defaults(plain);
    // The 24 controls checked below have one line each. The lines coin1, coin2, test, board_test
    // and board_service come on top, which makes 29.
    EXPECT_EQ(lines.size(), 29u);
    EXPECT_EQ(lines.front(), std::pair(std::string("1p_start"), std::string("key:1, pad:start, joy:start")));
    EXPECT_EQ(setting(lines, "1p_push1"), "key:Left Ctrl, pad:a");
    EXPECT_EQ(setting(lines, "2p_push1"), "key:A, pad:a");
    EXPECT_EQ(setting(lines, "2p_push6"), "key:T, pad:rightshoulder");
    EXPECT_EQ(setting(lines, "1p_service"), "key:9, pad:guide+leftstick");
    EXPECT_EQ(setting(lines, "2p_service"), "pad:guide+leftstick");
    EXPECT_EQ(setting(lines, "coin1"), "key:5, pad:back, joy:select");
    EXPECT_EQ(setting(lines, "coin2"), "key:6, pad:back");
    EXPECT_EQ(setting(lines, "test"), "key:0, pad:guide+rightstick");
    EXPECT_EQ(lines.back(), std::pair(std::string("board_service"), std::string()));

    const auto controls = cabinet_control_list({}, {}, game);
    ASSERT_EQ(controls.size(), 24u);
    EXPECT_EQ(controls[21].name, "2P PUSH6");
    // The first number is the player counted from 0, so a switch of 2P has 1 and one of 1P has 0.
    EXPECT_EQ(controls[21].jvs_switch, (JvsSwitch{1, 0x0010}));
    EXPECT_EQ(controls[22].name, "1P SERVICE");
    EXPECT_EQ(controls[22].jvs_switch, (JvsSwitch{0, 0x4000}));
}

TEST(Controls, EveryPartOfACabinetHasItsDefaultLine) {
    Game driving;
    driving.controls = driving_cabinet();
    driving.controls.push_back(control("reload", ControlRole::GunOffscreen));
    SettingPairs lines = control_defaults(driving);
    // Keeps the lines of the cabinet's own controls and drops the common ones after them, such as
    // coin1: 3 for steer, 1 for gas, 3 for stick, 4 for gear and 1 for horn make 12.
    lines.resize(12);
    // A control with two ends has a line for its axis and one for each end. A pedal has a single
    // line that holds both its axes and its key, and a shifter has no line under its plain id.
    const SettingPairs expected = {
        {"steer", "pad:leftx, joy:axis0"},
        {"steer_left", "key:Left"},
        {"steer_right", "key:Right"},
        {"gas", "pad:righttrigger, joy:gas, key:Up"},
        {"stick", "pad:lefty"},
        {"stick_up", "key:Up"},
        {"stick_down", "key:Down"},
        {"gear_down", "key:X, pad:leftshoulder, joy:paddle_left"},
        {"gear_up", "key:C, pad:rightshoulder, joy:paddle_right"},
        {"gear_n", ""},
        {"gear_low_gear", ""},
        {"horn", "key:Left Ctrl, pad:a"},
    };
    EXPECT_EQ(lines, expected);
}

TEST(Controls, TheGamesListChangesDefaultsByKindOfDevice) {
    GameControl horn = control("horn", ControlRole::Button1);
    // A list of keys replaces only the default keys, so horn keeps pad:a. The unknown name in the
    // middle is reported and left out, and the keys on both sides of it stay.
    horn.keys = {"H", "No Such Key", "Space"};
    GameControl view = control("view", ControlRole::Start);
    // An axis without a direction is no button, so leftx is refused while -leftx is taken. The key
    // of the role stays, as key:1 shows, and the wrong name for the wheel leaves view without a
    // joy: binding.
    view.pad = {"leftx", "-leftx", "back+a", "lefttrigger"};
    view.wheel = "axis0";
    const BindingTable table = load_controls({horn, view}, {}, game);
    EXPECT_EQ(report_of({horn, view}, {}),
              "ERROR: controls: game: horn: not a key: No Such Key\n"
              "ERROR: controls: game: view: not a button of a gamepad: leftx\n"
              "ERROR: controls: game: view: not a part of a wheel: axis0\n");
    EXPECT_EQ(list_text(table, "horn", MainList), "key:H, key:Space, pad:a");
    EXPECT_EQ(list_text(table, "view", MainList), "key:1, pad:-leftx, pad:back+a, pad:lefttrigger");
}

TEST(Controls, OnlyAPlayerWithAGunHasMouseDefaults) {
    std::vector<GameControl> controls = {analog("gun", ControlRole::GunX, ControlLow::Left),
                                         control("trigger", ControlRole::Button1),
                                         control("2p_trigger", ControlRole::Button1)};
    // The player comes from this field and not from the 2p_ in the id. The first player has the
    // gun, so only that player's trigger gets mouse:left.
    controls[2].player = 1;
    const BindingTable table = load_controls(controls, {}, game);
    EXPECT_EQ(list_text(table, "gun", MainList), "pad:leftx, mouse:x");
    EXPECT_EQ(list_text(table, "trigger", MainList), "key:Left Ctrl, pad:a, mouse:left");
    EXPECT_EQ(list_text(table, "2p_trigger", MainList), "key:A, pad:a");
}

TEST(Controls, ALineTakesOnlyWhatItsControlCanUse) {
    // Says where one binding is allowed: on a line for something that is on or off, on a line for
    // an axis, and in which of a pedal's two lists it ends up. Triggers and paddles fit both kinds
    // of line. In all rows, what an axis line takes goes to the pedal's MainList and the rest to
    // its SecondList.
    struct Row {
        const char* binding;
        bool as_switch;
        bool as_analog;
        size_t pedal_list;
    };
    const Row rows[] = {
        {"key:H", true, false, SecondList},           {"pad:a", true, false, SecondList},
        {"pad:back+a", true, false, SecondList},      {"pad:-lefty", true, false, SecondList},
        {"pad:lefttrigger", true, true, MainList},    {"pad:righty", false, true, MainList},
        {"pad:righty:invert", false, true, MainList}, {"mouse:side", true, false, SecondList},
        {"mouse:off", true, false, SecondList},       {"mouse:y", false, true, MainList},
        {"joy:button3", true, false, SecondList},     {"joy:+axis3", true, false, SecondList},
        {"joy:hat0_up", true, false, SecondList},     {"joy:axis3", false, true, MainList},
        {"joy:axis3:invert", false, true, MainList},  {"joy:paddle_left", true, true, MainList},
    };
    // Loads settings with the line `key` = `text`. Returns the bindings that the control `id` then has in
    // `list`.
    const auto line = [](const char* key, const char* text, const char* id, size_t list) {
        return list_text(load_controls(driving_cabinet(), settings_with({{key, text}}), game), id, list);
    };
    for (const Row& row : rows) {
        // The first entry names std::tuple because the braced entries after it take their type
        // from it. Each entry is a settings key, the control it belongs to and the list it fills.
        for (const auto& [key, id, list] : {std::tuple("horn", "horn", MainList),
                                            {"steer_left", "steer", FirstList},
                                            {"stick_down", "stick", SecondList},
                                            {"gear_up", "gear", SecondList},
                                            {"gear_low_gear", "gear", ControlList(PositionList + 1)},
                                            {"coin1", "coin1", MainList}}) {
            // A refused line leaves the default in place, and none of these defaults equals a text
            // of the table. So the comparison is true exactly when the line was taken.
            EXPECT_EQ(line(key, row.binding, id, list) == row.binding, row.as_switch) << key << row.binding;
        }
        EXPECT_EQ(line("steer", row.binding, "steer", MainList) == row.binding, row.as_analog) << row.binding;
        EXPECT_EQ(line("gas", row.binding, "gas", row.pedal_list), row.binding);
        // MainList + SecondList - pedal_list is the other of the two lists. It has to be empty,
        // because a line for a pedal replaces both lists even when it fills only one.
        EXPECT_EQ(line("gas", row.binding, "gas", MainList + SecondList - row.pedal_list), "") << row.binding;
    }
}

TEST(Controls, ThePlayersLinesReplaceTheDefaults) {
    std::vector<GameControl> controls = driving_cabinet();
    controls.push_back(control("reload", ControlRole::GunOffscreen));
    // The last line that can be read counts, so key:J, pad:b replaces key:H although three wrong
    // lines follow. A comma at the end is allowed, but an empty place between two commas is an
    // error.
    const Settings settings = settings_with({{"horn", "key:H"},
                                             {"horn", "key:J, pad:b,"},
                                             {"horn", "key:K, nothing"},
                                             {"horn", "key:K,,pad:b"},
                                             {"horn", "pad:b, key:Enter"},
                                             {"steer_left", ""},
                                             {"gas", "key:H, joy:axis1, key:J, pad:lefttrigger"},
                                             {"gear", "key:H"},
                                             {"reload", "key:H"},
                                             {"no_such", "key:H"}});
    const BindingTable table = load_controls(controls, settings, game);
    // The keys that can be set, in the order of the controls and then the common ones. Neither
    // gear nor reload is among them, but only the line for gear is reported.
    const std::string known =
        "but steer, steer_left, steer_right, gas, stick, stick_up, stick_down, gear_down, gear_up, gear_n, "
        "gear_low_gear, horn, 1p_service, 2p_service, coin1, coin2, test, board_test, "
        "board_service\n";
    // Conflicts are judged by the bindings in force. Key J is on gas and horn and is told, while H
    // is not, since the horn line that had it was replaced.
    EXPECT_EQ(
        report_of(controls, settings),
        "controls: game: key:J plays gas and horn\n"
        "ERROR: controls: [controls.game]: not right: horn = key:K, nothing\n"
        "controls: [controls.game]: 'nothing' is no binding, as key:A, pad:a, mouse:left and joy:button0 "
        "are\n"
        "ERROR: controls: [controls.game]: not right: horn = key:K,,pad:b\n"
        "controls: [controls.game]: '' is no binding, as key:A, pad:a, mouse:left and joy:button0 are\n"
        "ERROR: controls: [controls.game]: not right: horn = pad:b, key:Enter\n"
        "controls: [controls.game]: 'key:Enter' is no binding: OPTIONS.md tells what can follow key:\n"
        "ERROR: controls: [controls.game]: not right: gear = key:H\n"
        "controls: [controls.game]: there is no gear, " +
            known +
            "ERROR: controls: [controls.game]: not right: no_such = key:H\n"
            "controls: [controls.game]: there is no no_such, " +
            known);
    EXPECT_EQ(list_text(table, "horn", MainList), "key:J, pad:b");
    // An empty value takes the default key away and does not bring it back. The other end has its
    // own line and keeps key:Right.
    EXPECT_EQ(list_text(table, "steer", FirstList), "");
    EXPECT_EQ(list_text(table, "steer", SecondList), "key:Right");
    // One line is split into two lists, axes here and keys in SecondList, and each list keeps the
    // order of the line.
    EXPECT_EQ(list_text(table, "gas", MainList), "joy:axis1, pad:lefttrigger");
    EXPECT_EQ(list_text(table, "gas", SecondList), "key:H, key:J");
}

TEST(Controls, ATurnedControlKeepsItsKeys) {
    Settings settings = settings_with({{"steer_left", "key:H"}});
    // The second invert line replaces the first, so stick is not turned. Blanks around the names
    // and the comma at the end are passed over.
    settings.sections["players." + game] = {{"invert", "stick"}, {"invert", " steer, gas,"}};
    EXPECT_EQ(read_invert_list(settings, game), (std::vector<std::string>{"steer", "gas"}));
    const BindingTable table = load_controls(driving_cabinet(), settings, game);
    // Turning swaps Left for Right on steer. The name gas is still read, but a pedal has no other
    // end, so its low stays Released.
    EXPECT_EQ(table[0].control.low, ControlLow::Right);
    EXPECT_EQ(table[1].control.low, ControlLow::Released);
    EXPECT_EQ(table[2].control.low, ControlLow::Up);
    // Only the direction of the axis turns. The key set for steer_left stays in FirstList.
    EXPECT_EQ(list_text(table, "steer", FirstList), "key:H");
}

TEST(Controls, AChangedListIsWrittenAsItIsRead) {
    // A list of one control, its new bindings, and the key and text expected for the settings. The
    // two lists of gas share one line, so changing either writes the other's default along:
    // joy:gas in MainList becomes joy:gas, key:Up.
    struct Row {
        size_t control;
        size_t list;
        const char* changed;
        const char* key;
        const char* line;
    };
    const Row rows[] = {
        {0, MainList, "pad:righty", "steer", "pad:righty"},
        {0, SecondList, "key:Comma", "steer_right", "key:Comma"},
        {1, MainList, "joy:gas", "gas", "joy:gas, key:Up"},
        {1, SecondList, "", "gas", "pad:righttrigger, joy:gas"},
        {2, FirstList, "pad:a, key:A", "stick_up", "pad:a, key:A"},
        {3, FirstList, "joy:button4", "gear_down", "joy:button4"},
        {3, PositionList + 1, "joy:button7", "gear_low_gear", "joy:button7"},
        {4, MainList, "", "horn", ""},
    };
    const BindingTable table = load_controls(driving_cabinet(), {}, game);
    for (const Row& row : rows) {
        const BoundControl& bound = table[row.control];
        // A list equal to its default gives the key without a value, which is different from an
        // empty text: that one says the list has no bindings.
        EXPECT_EQ(binding_setting(bound, row.list, bound.defaults[row.list]),
                  std::pair(std::string(row.key), std::optional<std::string>()));

        const BindingList changed = any_list(row.changed);
        EXPECT_EQ(binding_setting(bound, row.list, changed),
                  std::pair(std::string(row.key), std::optional<std::string>(row.line)));
        // The written line has to give the same list when it is loaded, also where it carries
        // bindings of a second list.
        const BindingTable read =
            load_controls(driving_cabinet(), settings_with({{row.key, row.line}}), game);
        EXPECT_EQ(read[row.control].lists[row.list], changed) << row.key;
    }
}

TEST(Controls, ResettingSomeKindsKeepsTheOthers) {
    const BindingList defaults = any_list("key:A, pad:a, joy:start");
    const BindingList current = any_list("joy:button1, key:B, joy:start, pad:b");
    using Kind = Binding::Kind;
    const std::vector<Kind> all = {Kind::Key, Kind::Pad, Kind::Mouse, Kind::Joystick};
    // The last argument chooses between putting the defaults of the named kinds back and only
    // removing those kinds.
    EXPECT_EQ(reset_bindings(current, defaults, all, true), defaults);
    EXPECT_TRUE(reset_bindings(current, defaults, all, false).empty());
    EXPECT_EQ(reset_bindings(current, defaults, {Kind::Pad}, false),
              any_list("joy:button1, key:B, joy:start"));
    // Bindings that are also defaults come first, in the order of the defaults, and the rest of
    // the current ones follow. So pad:a comes back, joy:start moves ahead of joy:button1, and
    // key:A stays away because keys were not named.
    EXPECT_EQ(reset_bindings(current, defaults, {Kind::Pad}, true),
              any_list("pad:a, joy:start, joy:button1, key:B"));
}

}  // namespace
