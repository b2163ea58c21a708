/*
 * Checks the table of known settings against the code that reads them. Defaults must equal what
 * the readers start with, written values must be read again, and OPTIONS.md must match the table.
 * The readers take the last valid line and stay silent about wrong ones, and report_settings() and
 * report_game_settings() tell those apart from reading. Games come from short JSON texts, so each
 * test picks just the parts of a cabinet that bring certain settings with them.
 */
#include "options/known_settings.h"

#include <gmock/gmock.h>

#include <algorithm>

#include "base/environment_variable.h"
#include "base/temporary_folder.h"
#include "library/game_fixture.h"
#include "options/bound_controls.h"
#include "options/setting_table.h"

using namespace ivra;

namespace {

// The number of SDL's Guide button, the default button to hold for a hotkey. The 4 used further
// down is Back.
constexpr uint8_t guide = 5;

Game game_named(const std::string& name) {
    Game game;
    game.name = name;
    return game;
}

// The default settings for the games in this list, with one line for each section. Leaves out the controls.
std::string game_defaults(const std::string& games) {
    GameList list;
    EXPECT_TRUE(load_text(list, list_of(games)));
    std::string text;
    std::string section;
    for (const SettingDefault& known : default_settings(list, guide)) {
        // A section without a dot is common to all games, so it is left out here.
        if (known.section.find('.') == std::string::npos || known.section.starts_with("controls.")) continue;
        // A heading is added whenever the section changes, so the lines of one section have to
        // stand together to get a single heading.
        if (known.section != section) text += "\n[" + known.section + "]";
        section = known.section;
        text += " " + known.key + "=" + known.value;
    }
    return text;
}

// The text in more goes right behind the sections, before the closing brace, so it has to begin
// with a comma unless it is empty.
std::string entry(const std::string& name, const std::string& machine, const std::string& more) {
    return R"({"name": ")" + name + R"(", "mach": ")" + machine + R"(", "sections": [{}])" + more + "}";
}

constexpr const char* start = R"({"name": "Start", "id": "start", "switch": "1P START", "role": "start"})";
constexpr const char* start_at_port =
    R"({"name": "Start", "id": "start", "switch": "1P START", "role": "start", "port": "0.1"})";

// Begins with a comma because it is passed to entry() as the additional part.
std::string controls(const std::string& list) {
    return R"(, "controls": [)" + list + "]";
}

}  // namespace

// Writing a setting's default into the file must have the same effect as leaving the setting out.
TEST(KnownSettings, DefaultsAreWhatTheReadersStartWith) {
    std::vector<KnownSection> sections = common_sections(guide);
    sections.push_back(game_players_section(game_named("abc")));
    for (const KnownSection& section : sections) {
        for (const KnownSetting& known : section.settings) {
            // There is nothing to compare where a setting has no reader or no default, and [paths]
            // is left out as a whole.
            if (!known.value.read || known.value.standard.empty() || section.name == "paths") continue;
            SettingRecords records;
            EXPECT_TRUE(known.value.read(records, known.value.standard)) << known.key;
            // These two are optional in the record. Reading the default sets them, which differs
            // from being unset, so they are reset before the comparison.
            if (known.key == "cabinet") records.player.cabinet.reset();
            if (known.key == "hide_cursor") records.player.hide_cursor.reset();
            const SettingRecords untouched;
            EXPECT_EQ(records.run, untouched.run) << known.key;
            EXPECT_EQ(records.library, untouched.library) << known.key;
            EXPECT_EQ(records.link, untouched.link) << known.key;
            EXPECT_EQ(records.player, untouched.player) << known.key;
        }
    }
}

// Reading a text into the records and writing it back must give the same text. The menus rely on that.
TEST(KnownSettings, WhatIsWrittenIsReadAgain) {
    Game game = game_named("abc");
    // Some settings exist only for games with certain parts. The woofer, the vibration and the
    // motor are there to bring more of them into the test.
    game.woofer = game.optional_vibration = true;
    GameOutput& motor = game.outputs.emplace_back();
    motor.id = "motor";
    motor.role = OutputRole::Rumble;
    std::vector<KnownSection> sections = common_sections(guide);
    sections.insert(sections.end(), {game_sound_section(game), game_players_section(game)});
    sections.push_back(game_outputs_section(game));
    size_t choices = 0;
    for (const KnownSection& section : sections) {
        for (const auto& [key, value, help, shown, part, told] : section.settings) {
            if (!value.write || !value.is_used) continue;
            std::vector<std::string> texts = value.choices;
            // A range is tried at both its ends, in place of a list of choices.
            if (value.range) texts = {std::to_string(value.range->low), std::to_string(value.range->high)};
            choices += texts.size();
            if (!value.standard.empty()) texts.push_back(value.standard);
            for (const std::string& text : texts) {
                SettingRecords records;
                EXPECT_TRUE(value.read(records, text)) << key << " = " << text;
                // The filter none is kept as an empty name, so it is the one text that comes back
                // different.
                const bool is_nothing = key == "filter" && text == "none";
                EXPECT_EQ(value.write(records), is_nothing ? "" : text) << key;
            }
        }
    }
    // Guards against the loops passing because they found next to nothing to try.
    EXPECT_GT(choices, 100u);
}

TEST(KnownSettings, GamesHaveWhatTheirCabinetsHave) {
    const std::string players = " p1= p2= joy1= joy2= device1= device2=";
    EXPECT_EQ(game_defaults(entry("plain", "hikaru", controls(start))), "\n[players.plain]" + players);
    // Two settings depend on the machine: speedup has woofer_cutoff and smashdrv has start_volume.
    // The clone adds no sections, since a variant uses those of its parent.
    EXPECT_EQ(game_defaults(entry("speed", "speedup", controls(start_at_port)) + "," +
                            entry("smash", "smashdrv", controls(start_at_port)) + "," +
                            entry("clone", "smashdrv", R"(, "parent": "smash")")),
              "\n[sound.speed] woofer_cutoff=120\n[players.speed]" + players +
                  "\n[sound.smash] start_volume=75\n[players.smash]" + players);
    // The default of option_level is the level that the game gives. The gun belongs to player 2,
    // so there is a gun2 and no gun1.
    EXPECT_EQ(game_defaults(
                  entry("guns", "hikaru", R"(, "option_vibration": true, "option_level": -4.5)" + controls(R"(
        {"name": "Gun", "id": "gun", "analog": 0, "low": "left", "role": "gun_x", "player": 2}
    )"))),
              "\n[sound.guns] mode=main option_level=-4.5\n[players.guns]" + players +
                  " gun2= vibration=on vibration_force=100");
    // Outputs of the game and of its cabinets are listed together. The motor is in both but gets
    // one line, and the lamp gets none because only outputs with the role rumble do. The cabinet's
    // default is the one that the game names.
    EXPECT_EQ(game_defaults(entry("all", "hikaru",
                                  R"(, "woofer": true, "learns_range": true, "wheel_motor": true,
        "cabinets": [{"id": "twin", "name": "Twin", "outputs": [
            {"name": "Motor", "id": "motor", "output": 3, "role": "rumble"},
            {"name": "Belt", "id": "belt", "output": 4, "role": "rumble"}]}], "cabinet": "twin",
        "outputs": [{"name": "Lamp", "id": "lamp", "output": 1, "role": "lamp"},
                    {"name": "Motor", "id": "motor", "output": 2, "role": "rumble"}])" +
                                      controls(R"(
        {"name": "Gun", "id": "gun", "analog": 0, "low": "left", "role": "gun_x"},
        {"name": "Wheel", "id": "wheel", "analog": 1, "low": "left", "role": "steer", "invertible": true}
    )"))),
              "\n[sound.all] mode=mix woofer_level=0 woofer_cutoff=120\n[players.all]" + players +
                  " gun1= hide_cursor=on sinden_border=off sinden_border_style=game sinden_border_size=2"
                  " vibration=on vibration_force=100 wheel_force=100 wheel_rotation=0 keep_calibration=off"
                  " invert= cabinet=twin\n[outputs.all] motor= belt=");
}

// default_settings() reuses results from one game to the next. Each game must still get its own defaults.
TEST(KnownSettings, GamesThatShareBindingsHaveTheirOwnDefaults) {
    GameList list;
    // All three games share the start control but differ in what stands beside it. The gun brings
    // mouse defaults for its player, and the horn brings its own keys with wrong names among them,
    // so results mixed up between games would show.
    const std::string gun = R"({"name": "Gun", "id": "gun", "analog": 0, "low": "left", "role": "gun_x"})";
    const std::string horn = R"({"name": "Horn", "id": "horn", "switch": "1P PUSH1", "role": "button1",
                                 "keys": ["A", "none such"], "pad": ["leftx", "b"]})";
    ASSERT_TRUE(load_text(list, list_of(entry("one", "hikaru", controls(start)) + "," +
                                        entry("two", "hikaru", controls(gun + "," + start)) + "," +
                                        entry("three", "hikaru", controls(horn + "," + start)))));
    const std::vector<SettingDefault> defaults = default_settings(list, guide);
    for (const char* name : {"one", "two", "three"}) {
        SettingPairs lines;
        for (const SettingDefault& known : defaults) {
            if (known.section == std::string("controls.") + name) lines.emplace_back(known.key, known.value);
        }
        // What control_defaults() gives for the one game is the measure for its part of the whole
        // list.
        EXPECT_EQ(lines, control_defaults(*game_description(list, name))) << name;
    }
}

TEST(KnownSettings, CommonOnesComeFirstAndFollowTheHotkeyButton) {
    const GameList none;
    const std::vector<SettingDefault> defaults = default_settings(none, guide);
    EXPECT_EQ(defaults.front().key, "scale");
    EXPECT_EQ(find_default(defaults, "hotkeys", "pause")->value, "P, pad:guide+back");
    // With Back as the button to hold, guide+back can no longer be pressed, so pause keeps its key
    // alone.
    EXPECT_EQ(find_default(default_settings(none, 4), "hotkeys", "pause")->value, "P");
}

TEST(KnownSettings, ASectionThatNobodyReadsIsTold) {
    Settings settings;
    // An empty section is fine if its name is known. For controls. and gamepad. any name may
    // follow, so controls.gone passes although there is no such game. The expected messages are
    // sorted by section and do not follow this order.
    settings.sections = {{"", {{"scale", "3"}}}, {"display", {}},      {"dispaly", {{"scale", "3"}}},
                         {"controls.gone", {}},  {"gamepad.0300", {}}, {"control.gone", {}}};
    EXPECT_EQ(errors_of([&] { report_settings(settings); }),
              "ERROR: settings: []: not right: scale = 3\n"
              "settings: a setting stands below the name of its section, such as [display]\n"
              "ERROR: settings: there is no section [control.gone]\n"
              "ERROR: settings: there is no section [dispaly]\n");
}

TEST(KnownSettings, TheOptionsDocumentIsCurrent) {
    std::ostringstream committed;
    committed << std::ifstream(IVRA_SOURCE_DIR "/OPTIONS.md").rdbuf();
    const std::string is = committed.str(), should_be = options_document();
    if (is == should_be) return;
    // The part that both texts have in common. Its last line break is just before the first line
    // that differs. For "a\nbc" and "a\nbd" that part is "a\nb", so line is 2 and the message
    // shows bc and bd.
    const std::string same(is.begin(), std::ranges::mismatch(is, should_be).in1);
    // Without any line break rfind() gives npos, and adding 1 makes that 0, the start of the text.
    const size_t line = same.rfind('\n') + 1;
    FAIL() << "build/tests/options-document > OPTIONS.md renews it. The first difference:\n"
           << "is:        " << is.substr(line, is.find('\n', line) - line) << '\n'
           << "should be: " << should_be.substr(line, should_be.find('\n', line) - line);
}

TEST(SettingsReaders, FillTheOptionsOfARun) {
    Settings settings;
    settings.sections = {
        {"paths",
         {{"roms", "/r"},
          {"bios", "/b"},
          {"saves", "/s"},
          {"states", "/t"},
          {"artwork", "/a"},
          {"log", "/l"}}},
        {"log", {{"verbose", "on"}}},
        {"display",
         {{"scale", "6"},
          {"anisotropy", "16"},
          {"window", "1280x720"},
          {"fullscreen", "on"},
          {"show_speed", "off"},
          {"unthrottled", "on"},
          {"vsync", "adaptive"},
          {"filter", "tube"},
          {"api", "vulkan"},
          {"gpu", "card"},
          {"upscale_mode", "native"},
          {"gaelco3d_fields", "one_picture"},
          {"gaelco3d_edges", "wide"},
          {"aspect", "screen"},
          {"bezel", "blur"}}},
        {"sound", {{"device", "speakers"}, {"volume", "0"}, {"volume", "30"}, {"background", "off"}}},
    };
    // Each value differs from the default where it can, so a setting that is not read shows up.
    // The volume is given twice and the second line counts.
    RunOptions expected;
    expected.rom_dir = "/r";
    expected.bios_dir = "/b";
    expected.saves_dir = "/s";
    expected.states_dir = "/t";
    expected.artwork_dir = "/a";
    expected.log_dir = "/l";
    expected.verbose = expected.unthrottled = true;
    expected.sound_device = "speakers";
    expected.volume = 30;
    expected.sound_in_background = false;
    DisplayOptions& display = expected.display;
    display.scale = 6;
    display.anisotropy = 16;
    display.window_width = 1280;
    display.window_height = 720;
    display.fullscreen = display.vulkan = display.gaelco3d_wide_edges = true;
    display.show_speed = display.gaelco3d_board_fields = false;
    display.filter = "tube";
    display.gpu = "card";
    display.upscale_mode = UpscaleMode::Native;
    display.aspect = Aspect::Screen;
    display.vsync = Vsync::Adaptive;
    display.bezel = Bezel::Blur;
    // The comparison runs inside errors_of(), so this also checks that reading logs nothing.
    EXPECT_EQ(errors_of([&] { EXPECT_EQ(with_settings({}, settings), expected); }), "");

    // Both forms of window set the same thing. The later scale has to clear the width and height
    // from the line before, and the filter none clears the name.
    settings.sections["display"] = {
        {"window", "1280x720"}, {"window", "2"}, {"filter", "tube"}, {"filter", "none"}};
    display = with_settings({}, settings).display;
    EXPECT_EQ(display.window_scale, 2);
    EXPECT_EQ(display.window_width + display.window_height, 0u);
    EXPECT_EQ(display.filter, "");
}

TEST(SettingsReaders, KeepWhatWasThereWhereAValueIsNotRightWhichIsToldOnce) {
    // Every key of a row is tried with every value of it, so each value must be wrong for all of
    // them. Some keys do not exist in their section, such as volume in display, and must be told
    // in the same way.
    const struct {
        const char* section;
        std::vector<const char*> keys;
        std::vector<const char*> values;
    } cases[] = {
        {"display", {"scale", "window"}, {"0", "7", "-1", "", "2 ", "0x2", "two"}},
        {"display", {"window"}, {"319x240", "640x480x", "640x", "x480", "640x-480", "16385x480"}},
        {"display", {"fullscreen", "vsync", "api", "bezel"}, {"", "On", "yes", "1"}},
        {"display", {"filter", "volume"}, {""}},
        {"paths", {"roms", "log", "games"}, {""}},
        {"log", {"verbose"}, {"true"}},
        {"sound", {"device", "volume"}, {""}},
        {"sound", {"volume"}, {"101", "-0x0", "5%"}},
        {"library", {"size", "owned_only"}, {"small"}},
        {"network", {"port"}, {"0", "65536", "+80", "123456", ""}},
        {"network", {"cabinet"}, {"0", "9", "01", "+1"}},
        {"network", {"next"}, {"a:b", "a:1:2", "a b", "a:0"}},
    };
    for (const auto& c : cases) {
        for (const char* key : c.keys) {
            for (const char* value : c.values) {
                Settings settings;
                settings.sections[c.section] = {{key, value}};
                // The readers must neither change a default nor log the wrong value. Telling it is
                // left to report_settings(), so it is told once however often the settings are
                // read.
                const std::string read = errors_of([&] {
                    EXPECT_EQ(with_settings({}, settings), RunOptions());
                    EXPECT_EQ(library_settings(settings), LibrarySettings());
                    EXPECT_EQ(read_net_link_settings(settings), NetLinkSettings());
                });
                EXPECT_EQ(read, "");
                const std::string section = std::string("settings: [") + c.section + "]: ";
                EXPECT_THAT(errors_of([&] { report_settings(settings); }),
                            testing::StartsWith("ERROR: " + section + "not right: " + key + " = " + value +
                                                "\n" + section));
            }
        }
    }
}

TEST(SettingsReaders, WhatASettingCanBeIsToldWithTheWrongValue) {
    Settings settings;
    // One example for each kind of explanation: a range, an unknown name, a list of choices and a
    // description in words.
    settings.sections = {{"display", {{"scale", "7"}, {"scael", "2"}, {"vsync", "yes"}}},
                         {"hotkeys", {{"pause", "ctrl+A"}, {"button", "a"}}},
                         {"sound.abc", {{"option_level", "3"}}}};
    // The line in [sound.abc] is not told here, because whether it is right depends on the game.
    EXPECT_EQ(errors_of([&] { report_settings(settings); }),
              "ERROR: settings: [display]: not right: scale = 7\n"
              "settings: [display]: scale can be 1 to 6\n"
              "ERROR: settings: [display]: not right: scael = 2\n"
              "settings: [display]: there is no scael\n"
              "ERROR: settings: [display]: not right: vsync = yes\n"
              "settings: [display]: vsync can be off, on or adaptive\n"
              "ERROR: settings: [hotkeys]: not right: pause = ctrl+A\n"
              "settings: [hotkeys]: pause can be keys and a pad button, as in Ctrl+P, pad:guide+a\n"
              "ERROR: settings: [hotkeys]: not right: button = a\n"
              "settings: [hotkeys]: button can be guide, back, start, leftstick, rightstick, leftshoulder, "
              "rightshoulder, misc1 or touchpad\n");
    Game game = game_named("abc");
    // With a woofer the level is called woofer_level, so option_level is known but of no use to
    // this game.
    game.woofer = true;
    EXPECT_EQ(errors_of([&] { report_game_settings(settings, game, {}); }),
              "ERROR: settings: [sound.abc]: not right: option_level = 3\n"
              "settings: [sound.abc]: the game has no use for option_level\n");
}

TEST(SettingsReaders, LeaveWhatTheCommandLineGave) {
    RunOptions given;
    given.display.scale = 3;
    given.rom_dir = "/mine";
    // These flags protect the values from the settings. A scale of 3 without its flag would be
    // replaced by 5.
    given.scale_given = given.rom_dir_given = true;
    Settings settings;
    settings.sections = {{"display", {{"scale", "5"}, {"scale", "9"}}}, {"paths", {{"roms", "/other"}}}};
    EXPECT_EQ(with_settings(given, settings), given);
}

TEST(SettingsReaders, FindFoldersBesideTheProgram) {
    const TemporaryFolder folder;
    std::filesystem::create_directory(folder / "roms");
    folder.write("bios", "no folder");
    // The AppImage runtime sets this variable to the path of the image, and the folders are looked
    // for beside that path. The bios there is a plain file and does not count as a folder, so
    // bios_dir stays empty.
    const EnvironmentVariable packaged("APPIMAGE", (folder / "ivra.AppImage").c_str());
    const RunOptions options = with_settings({}, {});
    EXPECT_EQ(options.rom_dir, folder / "roms");
    EXPECT_EQ(options.bios_dir, "");
}

TEST(SettingsReaders, SettleTheSoundOfAGame) {
    Game plain = game_named("abc");
    Game speakers = plain;
    speakers.optional_speakers = true;
    speakers.optional_level = -6;
    Game unwired = speakers;
    // The additional sound is not wired in the cabinet twin alone. The same game with the standard
    // cabinet can still play quad, and unwired_twin falls back to main.
    unwired.sound_parts = {
        {.part = SoundPartKind::Unwired, .is_optional = true, .channel = {}, .cabinet = "twin"}};
    Game unwired_twin = unwired;
    unwired_twin.cabinet = "twin";
    Game woofer = plain;
    woofer.woofer = true;
    Game without_woofer = woofer;
    without_woofer.cabinet_woofer = false;
    Game speedup = plain;
    speedup.mach = "speedup";
    Game smashdrv = plain;
    smashdrv.mach = "smashdrv";

    using Mode = SoundMode;
    // The sound stands as mode, level of the additional speakers or the woofer, cutoff and start
    // volume. A cutoff of 0 means off, as the row "woofer" shows, and a level can be at most 12,
    // so 12.5 leaves the default.
    const struct {
        const char* what;
        const Game& game;
        SettingPairs settings;
        GameSound sound;
        const char* told;  // the setting that is logged as invalid; empty: none
    } cases[] = {
        {"plain", plain, {}, {Mode::Main, 0, 0, 75}, ""},
        {"plain, set", plain, {{"mode", "quad"}, {"option_level", "-1.5"}}, {Mode::Quad, -1.5, 0, 75}, ""},
        {"speakers", speakers, {}, {Mode::Mix, -6, 0, 75}, ""},
        {"speakers, set", speakers, {{"mode", "main"}, {"option_level", "12"}}, {Mode::Main, 12, 0, 75}, ""},
        {"too loud", speakers, {{"option_level", "12.5"}}, {Mode::Mix, -6, 0, 75}, "option_level"},
        {"no number", speakers, {{"option_level", "nan"}}, {Mode::Mix, -6, 0, 75}, "option_level"},
        {"wired", unwired, {{"mode", "quad"}}, {Mode::Quad, -6, 0, 75}, ""},
        {"unwired", unwired_twin, {{"mode", "quad"}}, {Mode::Main, -6, 0, 75}, ""},
        {"woofer", woofer, {{"woofer_level", "3"}, {"woofer_cutoff", "off"}}, {Mode::Mix, 3, 0, 75}, ""},
        {"the other level", woofer, {{"option_level", "3"}}, {Mode::Mix, 0, 120, 75}, "option_level"},
        {"no woofer", plain, {{"woofer_cutoff", "80"}}, {Mode::Main, 0, 0, 75}, "woofer_cutoff"},
        {"cabinet without", without_woofer, {}, {Mode::Main, 0, 120, 75}, ""},
        {"speedup", speedup, {{"option_level", "2"}}, {Mode::Main, 2, 120, 75}, ""},
        {"smashdrv", smashdrv, {{"start_volume", "25"}}, {Mode::Main, 0, 0, 25}, ""},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        Settings settings;
        settings.sections["sound.abc"] = c.settings;
        GameSound sound;
        EXPECT_EQ(errors_of([&] { sound = game_sound_settings({}, c.game, settings); }), "");
        const std::string told = errors_of([&] { report_game_settings(settings, c.game, {}); });
        EXPECT_EQ(sound, c.sound);
        EXPECT_EQ(told.empty(), *c.told == '\0') << told;
        // An empty c.told is found in any text, so for rows without a message it is the line above
        // that checks the silence.
        EXPECT_NE(told.find(c.told), std::string::npos) << told;

        RunOptions silent;
        // This is what "-o off" gives. It has to win over every mode in the settings.
        silent.sound_mode.reset();
        silent.sound_mode_given = true;
        EXPECT_EQ(game_sound_settings(silent, c.game, settings).mode, std::nullopt);
    }
}

TEST(SettingsReaders, ReadThePlayersOfAGameWithoutAWord) {
    Settings settings;
    // A clone reads its parent's section and its own, and its own lines win.
    settings.aliases = {{"clone", "abc"}};
    settings.sections = {
        {"players.abc",
         {{"device1", "pad"},
          {"p1", "03000000abcd A pad"},
          {"p1_path", "/dev/input/by-path/pci-0000:00:14.0-event-joystick"},
          {"gun1", "vidpid:0b9a:016a GunCon2-Gun"},
          {"device2", "joystick"},
          {"device2", "mouse"},
          {"vibration", "yes"},
          {"vibration_force", "80"},
          {"wheel_force", "201"},
          {"wheel_rotation", "900"},
          {"wheel_rotation", "720"},
          {"keep_calibration", "on"},
          {"sinden_border", "on"},
          {"sinden_border_style", "window"},
          {"sinden_border_size", "30"},
          {"cabinet", "twin"},
          {"light_gun_mode", "on"}}},
        {"players.clone", {{"vibration_force", "50"}, {"cabinet", ""}}},
    };
    // Of a device only the first word counts, so the name behind it is left out. Where a line is
    // wrong, the earlier one or the default stays: device2 is still joystick, and wheel_rotation
    // is 900 because 720 is not among the choices.
    PlayerSettings expected;
    expected.devices[0] = {
        DeviceKind::Pad,   "03000000abcd", "/dev/input/by-path/pci-0000:00:14.0-event-joystick", {}, {},
        "vidpid:0b9a:016a"};
    expected.devices[1].kind = DeviceKind::Joystick;
    // No line sets hide_cursor here, and still it is expected to be on.
    expected.hide_cursor = expected.light_gun_mode = true;
    expected.vibration_force = 80;
    expected.wheel_rotation = 900;
    expected.keep_calibration = true;
    expected.sinden_border = {true, true, 30};
    expected.cabinet = "twin";
    const std::string told = errors_of([&] {
        EXPECT_EQ(player_settings(settings, "abc"), expected);
        // The clone differs in just these two. Its empty cabinet is a value of its own and
        // replaces twin, while the vibration's 50 replaces 80.
        expected.vibration_force = 50;
        expected.cabinet = "";
        EXPECT_EQ(player_settings(settings, "clone"), expected);
    });
    EXPECT_EQ(told, "");
}

TEST(SettingsReaders, ReadThePlayersDevicesAndTellWhatIsNotRight) {
    Game game = game_named("abc");
    GameControl steer;
    steer.id = "steer";
    steer.invertible = true;
    game.controls = {steer};
    game.outputs = {{"Seat", "seat", 1, OutputRole::Rumble, 0}, {"Lamp", "lamp", 2, OutputRole::Lamp, 0}};

    Settings settings;
    settings.sections = {
        {"players.abc", {{"wheel_rotation", "720"}, {"invert", "steer, gas"}, {"p3", "x"}, {"card", "any"}}},
        {"gamepads", {{"dead_zone", "7"}, {"dead_zone", "31"}}},
        {"gamepad.0300", {{"trigger_threshold", "50"}, {"deadzone", "4"}}},
        {"outputs", {{"network", "yes"}, {"network", "on"}}},
        {"outputs.abc", {{"seat", "gun2 recoil"}, {"seat", "gun3"}, {"lamp", "gun1"}, {"seat", ""}}},
    };
    const std::string read = errors_of([&] {
        const PadTunings tunings(settings);
        // The pad's own section adds the trigger threshold to the common dead zone. The 31 is
        // above the highest value, so the 7 before it stays, and a pad without a section gets the
        // common 7 and the default threshold 3.
        EXPECT_EQ(tunings.of("0300"), (PadTuning{7, 50}));
        EXPECT_EQ(tunings.of("0500"), (PadTuning{7, 3}));
        EXPECT_TRUE(output_settings(settings).network);
        const OutputRoutes routes = output_routes(settings, game);
        // The gun is counted from 0, so gun2 is 1. The later lines for seat do not replace the
        // first: gun3 does not exist, and the empty one changes nothing and is not told. A lamp
        // cannot be sent to a gun.
        EXPECT_EQ(routes, (OutputRoutes{{"seat", {OutputRoute::Target::Recoil, 1}}}));
    });
    EXPECT_EQ(read, "");
    // Of the line for invert only the wrong name gas is told, since steer is right. Each key that
    // is known gets its possible values, and an unknown one is just said not to exist.
    EXPECT_EQ(errors_of([&] {
                  report_settings(settings);
                  report_game_settings(settings, game, {});
              }),
              "ERROR: settings: [outputs]: not right: network = yes\n"
              "settings: [outputs]: network can be on or off\n"
              "ERROR: settings: [gamepads]: not right: dead_zone = 31\n"
              "settings: [gamepads]: dead_zone can be 0 to 30\n"
              "ERROR: settings: [gamepad.0300]: not right: deadzone = 4\n"
              "settings: [gamepad.0300]: there is no deadzone\n"
              "ERROR: settings: [players.abc]: not right: wheel_rotation = 720\n"
              "settings: [players.abc]: wheel_rotation can be 0, 270, 360, 540, 900 or 1080\n"
              "ERROR: settings: [players.abc]: not right: p3 = x\n"
              "settings: [players.abc]: there is no p3\n"
              "ERROR: settings: [players.abc]: not right: invert = gas\n"
              "settings: [players.abc]: controls that can be turned round: steer\n"
              "ERROR: settings: [outputs.abc]: not right: seat = gun3\n"
              "settings: [outputs.abc]: seat can be gun1, gun2, gun1 recoil, gun2 recoil or none\n"
              "ERROR: settings: [outputs.abc]: not right: lamp = gun1\n"
              "settings: [outputs.abc]: there is no lamp\n");
}

// All variants of a game share the sections of their parent. A line in these sections is valid if any variant
// uses it.
TEST(SettingsReaders, WhatAnotherVariantOfAGameUsesIsRight) {
    const auto variant = [](const std::string& name, const std::string& more) {
        return entry(name, "hikaru", R"(, "parent": "boat")" + more);
    };
    GameList games;
    // Each variant has a part that the others lack: boat the cabinet twin, sail the output mast
    // and oars the control oar. Thus each line that passes does so through a different game.
    ASSERT_TRUE(load_text(
        games,
        list_of(
            entry("boat", "hikaru", controls(start) + R"(, "cabinets": [{"id": "twin", "name": "Twin"}])") +
            "," + variant("sail", R"(, "cabinets": [], "outputs": [{"name": "M", "id": "mast", "output": 1,
                                           "role": "rumble"}])") +
            "," + variant("oars", controls(R"({"name": "Oar", "id": "oar", "analog": 0, "low": "left",
                                                   "role": "steer", "invertible": true})")))));
    Settings settings;
    settings.aliases = {{"sail", "boat"}, {"oars", "boat"}};
    settings.sections = {
        {"controls.boat", {{"oar", "pad:leftx"}, {"oar_left", "key:A"}, {"oar", "key:A"}, {"ore", "key:A"}}},
        {"controls.sail", {{"oar", "pad:rightx"}}},
        {"outputs.boat", {{"mast", "gun1"}, {"must", "gun1"}}},
        {"players.boat", {{"invert", "oar, ore"}, {"cabinet", "twin"}, {"wheel_rotation", "900"}}},
    };
    const std::string controls_told =
        "but start, 1p_service, 2p_service, coin1, coin2, test, board_test, "
        "board_service\n";
    // The messages are written for the game asked about. That is why they offer only the controls
    // of sail and say that none can be turned round.
    EXPECT_EQ(errors_of([&] { report_game_settings(settings, *game_description(games, "sail"), games); }),
              "ERROR: settings: [players.boat]: not right: invert = ore\n"
              "settings: [players.boat]: controls that can be turned round: none\n"
              "ERROR: settings: [outputs.boat]: not right: must = gun1\n"
              "settings: [outputs.boat]: there is no must\n"
              "ERROR: controls: [controls.boat]: not right: oar = key:A\n"
              "controls: [controls.boat]: there is no oar, " +
                  controls_told +
                  "ERROR: controls: [controls.boat]: not right: ore = key:A\n"
                  "controls: [controls.boat]: there is no ore, " +
                  controls_told +
                  "ERROR: controls: [controls.sail]: not right: oar = pad:rightx\n"
                  "controls: [controls.sail]: there is no oar, " +
                  controls_told);

    settings.sections = {{"players.boat", {{"cabinet", "triple"}}}};
    EXPECT_EQ(errors_of([&] { report_game_settings(settings, *game_description(games, "boat"), games); }),
              "ERROR: settings: [players.boat]: not right: cabinet = triple\n"
              "settings: [players.boat]: cabinet can be standard, twin\n");
}

TEST(SettingsReaders, ReadTheLibraryAndTheLink) {
    Settings settings;
    settings.sections = {
        {"library",
         {{"owned_only", "on"},
          {"variants", "off"},
          {"size", "huge"},
          {"systems", "x"},
          {"systems", "a b ,,c"}}},
        {"network", {{"board", "ring"}, {"port", "00080"}, {"next", "10.0.0.2:99"}, {"cabinet", "8"}}},
    };
    // Blanks are dropped even inside a name and empty places are left out, so "a b ,,c" gives ab
    // and c. The line before it is replaced as a whole.
    EXPECT_EQ(library_settings(settings), (LibrarySettings{true, false, {"ab", "c"}, LibrarySize::Huge}));
    EXPECT_EQ(read_net_link_settings(settings), (NetLinkSettings{NetBoardMode::Ring, 80, "10.0.0.2:99", 8}));
}

TEST(SettingValues, HostAndPort) {
    const std::pair<const char*, HostPort> right[] = {
        {"", {"127.0.0.1", 7}},
        {"cab2", {"cab2", 13404}},
        {"cab2:80", {"cab2", 80}},
        {":65535", {"127.0.0.1", 65535}},
        {"cab2:00080", {"cab2", 80}},
        {"10.1:80", {"10.1", 80}},
        {"1.2.3.4.5a", {"1.2.3.4.5a", 13404}},
    };
    // The 7 is used only for an empty text. A host without a port gets 13404, and a port without a
    // host goes to the local machine.
    for (const auto& [text, host] : right) EXPECT_EQ(parse_host_port(text, 7), host) << text;
    // A port has one to five digits, so 00080 passes and 000080 does not. A host of only digits
    // and dots must be a possible address, which refuses a part above 255 and two addresses run
    // together. With a letter in it, as in the last text above, it is taken as a name.
    for (const char* text : {"cab2:", "cab2:0", "cab2:65536", "cab2:+1", "cab2:000080", "a:b:1", "a b:1",
                             "a\t", "192.168.1.12/24", "192.168.1.12/24:80", "192.168.1,12", "192.168.1.300",
                             "10.77.0.110.77.0.3:80"}) {
        EXPECT_EQ(parse_host_port(text, 7), std::nullopt) << text;
    }
}

TEST(SettingValues, OutputRoutes) {
    using Target = OutputRoute::Target;
    // The word none is a valid route that leads nowhere. An empty text is no route at all, and
    // neither is a third gun.
    EXPECT_EQ(parse_output_route("none"), OutputRoute());
    EXPECT_EQ(parse_output_route("gun2"), (OutputRoute{Target::Motor, 1}));
    EXPECT_EQ(parse_output_route("gun1 recoil"), (OutputRoute{Target::Recoil, 0}));
    EXPECT_EQ(parse_output_route("gun3"), std::nullopt);
    EXPECT_EQ(parse_output_route(""), std::nullopt);
}
