/*
 * Checks the texts that stand for keys, mouse, gamepad and joystick controls, from a single
 * binding up to a list in the settings file. Texts are parsed, written and parsed again, so a
 * binding must survive the way through its text unchanged. Further tests cover texts that must be
 * refused, lists limited to what works in a menu, and the text for a list that differs from its
 * defaults. Keys come from SDL, whose names decide how they are written.
 */
#include "options/bindings.h"

#include <SDL3/SDL.h>
#include <gtest/gtest.h>

#include "base/settings.h"
#include "base/temporary_folder.h"

using namespace ivra;

namespace {

// 32 hexadecimal digits in lower case, the form in which bindings are written. Upper case is
// accepted when reading.
const std::string guid = "030000004c050000c405000011810000";

// The second text is what must be written back; if it is empty, that is the first text unchanged.
// Names of keys and pad controls may be read in any case, and a comma is written as a word because
// it separates the bindings of a list.
TEST(Bindings, TextsReadAndWriteBack) {
    const std::pair<std::string, std::string> cases[] = {
        {"key:Left Ctrl", ""},
        {"key:left ctrl", "key:Left Ctrl"},
        {"key:a", "key:A"},
        {"key:,", "key:Comma"},
        {"key:keypad comma", "key:Keypad Comma"},
        {"key:Keypad +/-", ""},
        {"mouse:left", ""},
        {"mouse:extra", ""},
        {"mouse:x", ""},
        {"mouse:y", ""},
        {"mouse:off", ""},
        {"pad:a", ""},
        {"pad:misc6", ""},
        {"pad:LeftShoulder+A", "pad:leftshoulder+a"},
        {"pad:lefttrigger", ""},
        {"pad:leftx", ""},
        {"pad:rightY:invert", "pad:righty:invert"},
        {"pad:-leftx", ""},
        {"pad:+lefty", ""},
        {"joy:button0", ""},
        {"joy:button255", ""},
        {"joy:axis0", ""},
        {"joy:axis1:invert", ""},
        {"joy:-axis12", ""},
        {"joy:+axis12", ""},
        {"joy:hat0_up", ""},
        {"joy:hat1_right", ""},
        {"joy:hat2_down", ""},
        {"joy:hat3_left", ""},
        {"joy:gas", ""},
        {"joy:select", ""},
        {"joy@" + guid + ":-axis1", ""},
        {"joy@030000004C050000C405000011810000:paddle_left", "joy@" + guid + ":paddle_left"},
    };
    for (const auto& [text, written] : cases) {
        const auto binding = parse_binding(text);
        ASSERT_TRUE(binding) << text;
        EXPECT_EQ(binding_text(*binding), written.empty() ? text : written);
        // The written text may differ from the one read, so it must be shown to mean the same
        // binding.
        EXPECT_EQ(parse_binding(binding_text(*binding)), binding) << text;
    }
}

// Among the rules: the device, mouse and plain joystick names depend on case, numbers have no
// leading zeros and end at 255, half an axis can't be inverted, a pad combination has two
// different buttons, and a joystick's id has exactly 32 digits.
TEST(Bindings, WrongTextsAreRefused) {
    const std::string texts[] = {
        "",
        "key",
        "key:",
        "key:No Such Key",
        "key:Code",
        "key:Code 0",
        "key:Code 1G",
        "key:Code 100000000",
        "KEY:A",
        "a",
        "mouse:",
        "mouse:Left",
        "mouse:z",
        "pad:",
        "pad:a+a",
        "pad:a+",
        "pad:+a",
        "pad:+a+b",
        "pad:a+b+x",
        "pad:-a",
        "pad:a:invert",
        "pad:leftx+a",
        "pad:-leftx:invert",
        "pad:--leftx",
        "pad:+lefttrigger",
        "pad:lefttrigger:invert",
        "joy:",
        "joy:Button1",
        "joy:button",
        "joy:button1x",
        "joy:axis",
        "joy:axis256",
        "joy:axis00",
        "joy:axis01",
        "joy:axis-1",
        "joy:-axis1:invert",
        "joy:-button1",
        "joy:hat0",
        "joy:hat0_UP",
        "joy:hat_up",
        "joy:HAT0_up",
        "joy@" + guid,
        "joy@" + guid + ":",
        "joy@" + guid.substr(1) + ":gas",
        "joy@" + guid + "0:gas",
        "joy@g" + guid.substr(1) + ":gas",
    };
    for (const std::string& text : texts) EXPECT_FALSE(parse_binding(text)) << text;
}

// All keycodes of a keyboard with the standard layout.
BindingList all_keys() {
    BindingList keys;
    for (int place = 0; place < SDL_SCANCODE_COUNT; ++place) {
        const SDL_Keycode key = SDL_GetKeyFromScancode(static_cast<SDL_Scancode>(place), SDL_KMOD_NONE, true);
        // Places without a key or without a name are left out. The order is that of the scancodes,
        // and the comparison after loading depends on it.
        if (key != SDLK_UNKNOWN && *SDL_GetKeyName(key) != '\0') keys.push_back({.number = key});
    }
    return keys;
}

// Puts all keys into one setting, so a name with a sign that means something to the list or the
// file would break the result.
TEST(Bindings, EveryKeySurvivesTheSettingsFile) {
    const TemporaryFolder folder;
    const std::string path = folder / "ivra.ini";
    const BindingList keys = all_keys();
    // Guards against a nearly empty list, with which the test would prove little.
    ASSERT_GT(keys.size(), 200u);
    Settings chosen;
    chosen.change({{{"controls.game", "1p_start", bindings_text(keys)}}});
    ASSERT_TRUE(chosen.write(path));

    // A fresh object, so the keys can only come from the file.
    Settings settings;
    ASSERT_TRUE(settings.load(path));
    const SettingPairs lines = settings.section("controls.game");
    ASSERT_EQ(lines.size(), 1u);
    EXPECT_EQ(parse_binding_list(lines[0].second, works_as_switch), keys);
}

// Reading such a key's name would give a different key, so it has to be written as a code to come
// back as itself.
TEST(Bindings, AKeyWhoseNameMeansAnotherIsWrittenByItsCode) {
    const SDL_Keycode dead_key =
        SDL_SCANCODE_TO_KEYCODE(SDL_SCANCODE_LEFTBRACKET);  // French keyboards have a dead key here
    for (const SDL_Keycode key : {dead_key, SDLK_LEFT_TAB, SDLK_RETURN2, SDL_Keycode{'\n'}}) {
        EXPECT_EQ(parse_binding_list(binding_text({.number = key}), works_in_menu),
                  BindingList({{.number = key}}));
    }
    // The code is the whole keycode in hexadecimal: SDL's scancode bit 0x40000000 plus the
    // scancode 0x2F.
    EXPECT_EQ(binding_text({.number = dead_key}), "key:Code 4000002F");
}

TEST(Bindings, MenuListsTakeWhatCanBePressed) {
    // Gives -1 for a refused text, which keeps it apart from an empty list with its 0.
    const auto count = [](std::string_view text) -> int {
        const auto list = parse_binding_list(text, works_in_menu);
        return list ? static_cast<int>(list->size()) : -1;
    };
    EXPECT_EQ(count(""), 0);
    EXPECT_EQ(count(" \t"), 0);
    EXPECT_EQ(count("key:Up,"), 1);
    EXPECT_EQ(count("key:Up, pad:dpup,pad:-lefty , pad:lefttrigger"), 4);
    // One wrong entry refuses the whole list. A comma at the end is allowed, but not one at the
    // start or two in a row. A whole axis is refused, while half of one, such as `pad:-lefty`,
    // counts as a press.
    for (const char* wrong : {",key:Up", "key:Up,,pad:dpup", "pad:leftx", "pad:leftx:invert", "pad:back+a",
                              "mouse:left", "joy:button0", "key:Up, nothing"}) {
        EXPECT_EQ(count(wrong), -1) << wrong;
    }
}

// No text means that the defaults hold, while an empty text means that the player removed all
// bindings. The order counts as well: the same two bindings swapped are a change.
TEST(Bindings, OnlyAChangedListHasAText) {
    const BindingList defaults = {*parse_binding("key:A"), *parse_binding("pad:a")};
    EXPECT_EQ(changed_bindings_text(defaults, defaults), std::nullopt);
    EXPECT_EQ(changed_bindings_text({defaults[1], defaults[0]}, defaults), "pad:a, key:A");
    EXPECT_EQ(changed_bindings_text({}, defaults), "");
}

}  // namespace
