/*
 * Checks how hotkeys are read from the [hotkeys] section, written back as text, reassigned and
 * matched to a pressed key. A hotkey has two places for keys and one for a pad button, which works
 * only while the hotkey button is held. In the settings that button is called guide, whichever it
 * is. The tests compare with Hotkeys::defaults() or with the written text, and check that no key
 * or pad button ends up on two hotkeys.
 */
#include "options/hotkeys.h"

#include <SDL3/SDL.h>
#include <gtest/gtest.h>

#include <map>
#include <utility>

#include "options/bindings.h"

using namespace ivra;

namespace {

Settings settings_with(SettingPairs lines) {
    Settings settings;
    settings.sections["hotkeys"] = std::move(lines);
    return settings;
}

Hotkeys load(SettingPairs lines) {
    return Hotkeys::load(settings_with(std::move(lines)));
}

TEST(Hotkeys, DefaultsFollowTheHotkeyPadButton) {
    const auto defaults = [](uint8_t pad_button) {
        const SettingPairs lines = hotkey_defaults(pad_button);
        return std::map(lines.begin(), lines.end());
    };
    // Starts from the defaults for Guide and exchanges the two lines that differ for Back,
    // checking the old values on the way. Back cannot trigger the menu alone, so the menu moves to
    // a, and pause loses the button that is now held.
    auto expected = defaults(SDL_GAMEPAD_BUTTON_GUIDE);
    EXPECT_EQ(std::exchange(expected["menu"], "Escape, F10, pad:guide+a"), "Escape, F10, pad:guide");
    EXPECT_EQ(std::exchange(expected["pause"], "P"), "P, pad:guide+back");
    EXPECT_EQ(defaults(SDL_GAMEPAD_BUTTON_BACK), expected) << "the others stay";
}

TEST(Hotkeys, DefaultsReadBack) {
    for (const uint8_t button :
         {SDL_GAMEPAD_BUTTON_GUIDE, SDL_GAMEPAD_BUTTON_BACK, SDL_GAMEPAD_BUTTON_START}) {
        SettingPairs lines = hotkey_defaults(button);
        // The first line is the one for the hotkey button. Giving it alone must have the same
        // effect as giving all lines.
        lines[0].second = pad_button_name(button);
        EXPECT_EQ(load(lines).pad_button, button);
        EXPECT_EQ(load(lines).slots, Hotkeys::defaults(button).slots);
        EXPECT_EQ(load({lines[0]}).slots, Hotkeys::defaults(button).slots);
    }
}

TEST(Hotkeys, LinesOfThePlayer) {
    struct Row {
        const char* key;
        const char* text;
        const char* written;
    };
    // Texts are brought into one form: modifiers in the order Ctrl, Alt, Shift, Gui, then the key,
    // then the pad button in small letters. The plus in "Keypad +" belongs to the key's name and
    // does not separate anything, and the comma key goes by its name.
    const Row rows[] = {
        {"pause", "none", "none"},
        {"pause", "", "none"},
        {"pause", "A", "A"},
        {"pause", "Shift+Gui+Alt+Ctrl+a , pad:guide+X", "Ctrl+Alt+Shift+Gui+A, pad:guide+x"},
        {"pause", "Ctrl+Keypad +, Comma", "Ctrl+Keypad +, Comma"},
        {"pause", "Keypad +/-", "Keypad +/-"},
        {"pause", "pad:guide", "pad:guide"},
        {"test", "Ctrl+T", "T"},
    };
    for (const Row& row : rows) {
        const Hotkeys hotkeys = load({{row.key, row.text}});
        const Hotkey hotkey = row.key == std::string("test") ? Hotkey::Test : Hotkey::Pause;
        EXPECT_EQ(hotkey_setting_text(hotkeys[hotkey]), row.written) << row.text;
    }
}

TEST(Hotkeys, WrongLinesAreLeftOut) {
    // Among these are a third key where there are two places, a modifier without a key, a pad
    // button without guide, and a second pad button. A key may be written small, but modifiers and
    // setting names must match exactly.
    const SettingPairs wrong = {{"button", "a"},
                                {"button", "nothing"},
                                {"pause", "A, B, C"},
                                {"pause", "Left Ctrl"},
                                {"pause", "ctrl+A"},
                                {"pause", "Ctrl+"},
                                {"pause", "A,,B"},
                                {"pause", "pad:a"},
                                {"pause", "pad:guide+guide"},
                                {"pause", "pad:guide+a, pad:guide+b"},
                                {"PAUSE", "A"},
                                {"no_such", "A"}};
    const Hotkeys hotkeys = Hotkeys::load(settings_with(wrong));
    // Each line is refused when it is judged alone, as well as when all are loaded together.
    for (const auto& [key, value] : wrong) EXPECT_FALSE(Hotkeys::accept(key, value)) << value;
    EXPECT_EQ(hotkeys.slots, Hotkeys::defaults(Hotkeys::guide_button).slots);
}

TEST(Hotkeys, AKeyAndAPadButtonHaveOneHotkey) {
    const Hotkeys hotkeys =
        load({{"pause", "F2"}, {"load_state", "pad:guide+back"}, {"quit", "pad:guide+back"}});
    // A line replaces the whole hotkey, so pause loses its default pad button. F2 is taken from
    // SaveState, which keeps only its pad button. Of the two lines for guide+back the one for quit
    // gets it, and load_state is left with nothing.
    EXPECT_EQ(hotkey_setting_text(hotkeys[Hotkey::Pause]), "F2");
    EXPECT_EQ(hotkey_setting_text(hotkeys[Hotkey::SaveState]), "pad:guide+rightshoulder");
    EXPECT_EQ(hotkey_setting_text(hotkeys[Hotkey::LoadState]), "none");
    EXPECT_EQ(hotkey_setting_text(hotkeys[Hotkey::Quit]), "pad:guide+back");

    // In a hotkey's setting, "guide" stands for the hotkey button, which is Back here. So these two texts set
    // no pad button:
    //
    //   pad:guide+back  Back cannot be pressed together with itself
    //   pad:guide       Back alone cannot trigger a hotkey
    const Hotkeys held =
        load({{"button", "back"}, {"pause", "P, pad:guide+back"}, {"menu", "F1, pad:guide"}});
    EXPECT_EQ(hotkey_setting_text(held[Hotkey::Pause]), "P");
    EXPECT_EQ(hotkey_setting_text(held[Hotkey::Menu]), "F1");
}

TEST(Hotkeys, AnotherPadButtonToHoldMovesTheDefaultsButNotThePlayersOwn) {
    Hotkeys hotkeys = Hotkeys::defaults(Hotkeys::guide_button);
    for (const uint8_t button :
         {SDL_GAMEPAD_BUTTON_BACK, SDL_GAMEPAD_BUTTON_LEFT_SHOULDER, SDL_GAMEPAD_BUTTON_GUIDE}) {
        // The defaults are replaced by those for the new button each time, so going back to Guide
        // restores them all.
        hotkeys.pad_conflicts(button);
        EXPECT_EQ(hotkeys.pad_button, button);
        EXPECT_EQ(hotkeys.slots, Hotkeys::defaults(button).slots) << int{button};
    }

    // Buttons set by the player do not move, so reset keeps x. The one exception is the button
    // that is now the one to hold, which card loses.
    hotkeys = load({{"reset", "pad:guide+x"}, {"card", "pad:guide+start"}});
    hotkeys.pad_conflicts(SDL_GAMEPAD_BUTTON_START);
    EXPECT_EQ(hotkeys[Hotkey::Reset].pad, SDL_GAMEPAD_BUTTON_WEST);
    EXPECT_EQ(hotkeys[Hotkey::Card].pad, std::nullopt) << "it is the one to hold now";
    EXPECT_EQ(hotkeys[Hotkey::Menu].pad, SDL_GAMEPAD_BUTTON_SOUTH);
}

TEST(Hotkeys, AssigningTakesAKeyFromItsOldHotkey) {
    Hotkeys hotkeys = Hotkeys::defaults(Hotkeys::guide_button);
    // Returns the hotkey that lost the key. Left Ctrl counts as Ctrl and Num Lock is ignored, so
    // this is the Ctrl+R of Reset.
    EXPECT_EQ(hotkeys.assign(Hotkey::Pause, 1, {SDLK_R, SDL_KMOD_LCTRL | SDL_KMOD_NUM}), Hotkey::Reset);
    EXPECT_EQ(hotkey_setting_text(hotkeys[Hotkey::Pause]), "P, Ctrl+R, pad:guide+back");
    EXPECT_EQ(hotkey_setting_text(hotkeys[Hotkey::Reset]), "none");
    EXPECT_EQ(hotkeys.assign(Hotkey::Pause, 0, {}), std::nullopt);
    EXPECT_EQ(hotkey_setting_text(hotkeys[Hotkey::Pause]), "Ctrl+R, pad:guide+back");
    // An empty key clears a place, and a modifier alone is not taken as a key. The place stays
    // empty here, and Ctrl+R does not move up from the second one.
    EXPECT_EQ(hotkeys.assign(Hotkey::Pause, 0, {SDLK_LCTRL, 0}), std::nullopt);
    EXPECT_EQ(hotkeys[Hotkey::Pause].keys[0], HotkeyKey());
}

TEST(Hotkeys, KeyWithTheMostModifiersIsMeant) {
    Hotkeys hotkeys = Hotkeys::defaults(Hotkeys::guide_button);
    hotkeys.assign(Hotkey::Card, 0, {SDLK_R, 0});
    hotkeys.assign(Hotkey::Menu, 0, {SDLK_C, SDL_KMOD_CTRL | SDL_KMOD_ALT});
    hotkeys.assign(Hotkey::Pause, 0, {SDLK_F4, SDL_KMOD_ALT});
    const struct {
        HotkeyKey pressed;
        std::optional<Hotkey> expected;
    } cases[] = {
        {{SDLK_R, SDL_KMOD_RCTRL | SDL_KMOD_CAPS}, Hotkey::Reset},
        {{SDLK_R, SDL_KMOD_SHIFT}, Hotkey::Card},
        {{SDLK_C, SDL_KMOD_LCTRL}, Hotkey::CloseGame},
        {{SDLK_C, SDL_KMOD_LCTRL | SDL_KMOD_RALT | SDL_KMOD_SHIFT}, Hotkey::Menu},
        {{SDLK_C, 0}, {}},
        {{SDLK_F4, 0}, Hotkey::LoadState},
        {{SDLK_F4, SDL_KMOD_LALT}, {}},
        {{SDLK_0, 0}, {}},  // the cabinet's test button
        {{0, 0}, {}},
    };
    for (const auto& [pressed, expected] : cases) {
        EXPECT_EQ(hotkeys.match(pressed), expected) << hotkey_key_text(pressed);
    }
}

}  // namespace
