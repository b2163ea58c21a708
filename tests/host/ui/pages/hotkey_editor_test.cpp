/*
 * Feeds made-up SDL key and pad events to a HotkeyEditor and checks which hotkey ends up with
 * which key or button. start_capture() names the hotkey and the place to fill, the events after it
 * answer or cancel the question, and asked() tells whether the editor still waits. Changes end up
 * in ivra.ini in a temporary folder, and kept() and written() read that file, so the checks cover
 * what is saved and not only what the editor has in memory.
 */
#include "host/ui/pages/hotkey_editor.h"

#include <gmock/gmock.h>

#include "base/temporary_folder.h"
#include "host/input/key_event.h"

namespace ivra {
namespace {

class HotkeyEditorTest : public testing::Test {
protected:
    // Sends a press and its release. Only the release moves the clock on, so `milliseconds` is how
    // long the key is held. SDL's timestamps are in nanoseconds, hence the factor of 1'000'000.
    void key(SDL_Keycode code, SDL_Keymod modifiers = 0, uint64_t milliseconds = 10) {
        SDL_Event event = key_event(code, true, modifiers);
        event.key.timestamp = now_;
        editor_.handle_event(event);
        event = key_event(code, false, modifiers);
        event.key.timestamp = now_ += milliseconds * 1'000'000;
        editor_.handle_event(event);
    }
    // Every event comes from the same pad, number 1, so a held button and the one pressed with it
    // belong together.
    void pad(uint8_t button, bool down) {
        SDL_Event event{};
        event.type = down ? SDL_EVENT_GAMEPAD_BUTTON_DOWN : SDL_EVENT_GAMEPAD_BUTTON_UP;
        event.gbutton.which = 1;
        event.gbutton.button = button;
        event.gbutton.down = down;
        editor_.handle_event(event);
    }
    // Presses a button while the hotkey button is held.
    void combine(uint8_t button) {
        // Remembered before the first event, so that the button released at the end is the one
        // that was pressed, even if an event changes the editor's hotkeys.
        const uint8_t held = editor_.hotkeys().pad_button;
        pad(held, true);
        pad(button, true);
        pad(button, false);
        pad(held, false);
    }
    // Reads the hotkeys back from the settings file.
    Hotkeys kept() {
        // A fresh Settings has nothing but what the file holds, so a change that was never saved
        // cannot pass.
        Settings anew;
        EXPECT_TRUE(anew.load(file_));
        return Hotkeys::load(anew);
    }
    std::string written() const { return folder_.read("ivra.ini"); }

    // The order matters: members are created from top to bottom, choices_ needs settings_ and
    // file_, and editor_ needs choices_.
    const TemporaryFolder folder_;
    const std::string file_ = folder_ / "ivra.ini";
    Settings settings_;
    Choices choices_{settings_, file_, {}};
    HotkeyEditor editor_{choices_};
    uint64_t now_ = 1;
};

TEST_F(HotkeyEditorTest, AKeyMovesFromOneHotkeyToAnother) {
    editor_.start_capture({Hotkey::Pause, HotkeyPlace::FirstKey});
    key(SDLK_LCTRL, SDL_KMOD_LCTRL);
    ASSERT_TRUE(editor_.asked()) << "a modifier alone is no key";
    // F2 belongs to SaveState by default. Giving it to Pause takes it away there, and last_move()
    // reports both sides.
    key(SDLK_F2);
    EXPECT_FALSE(editor_.asked());
    ASSERT_TRUE(editor_.last_move());
    EXPECT_EQ(editor_.last_move()->from, Hotkey::SaveState);
    EXPECT_EQ(editor_.last_move()->to, Hotkey::Pause);
    EXPECT_EQ(kept()[Hotkey::Pause].keys[0].key, SDLK_F2);
    EXPECT_EQ(kept()[Hotkey::SaveState].keys[0].key, 0u);

    editor_.set_defaults();
    // Defaults are not written out: only the empty section remains.
    EXPECT_EQ(written(), "[hotkeys]\n");
    EXPECT_FALSE(editor_.last_move());
}

TEST_F(HotkeyEditorTest, EscapeLeavesUnlessItIsHeld) {
    editor_.start_capture({Hotkey::Reset, HotkeyPlace::FirstKey});
    key(SDLK_ESCAPE);
    EXPECT_FALSE(editor_.asked());
    // The short press of Escape saved nothing, so the settings file does not even exist yet.
    EXPECT_EQ(folder_.entries(), 0u);
    editor_.start_capture({Hotkey::Reset, HotkeyPlace::FirstKey});
    // Held for 1000 ms instead of the usual 10, Escape counts as the answer.
    key(SDLK_ESCAPE, 0, 1000);
    EXPECT_EQ(kept()[Hotkey::Reset].keys[0].key, SDLK_ESCAPE);
    EXPECT_EQ(kept()[Hotkey::Menu].keys[0].key, SDLK_F10);

    editor_.start_capture({Hotkey::Reset, HotkeyPlace::FirstKey});
    key(SDLK_DELETE);
    // A removed key is written as "none", because a missing line would mean the default.
    EXPECT_THAT(written(), testing::HasSubstr("reset = none\n"));
}

TEST_F(HotkeyEditorTest, PadButtonsAreHeldWithTheHotkeyButton) {
    editor_.start_capture({Hotkey::Reset, HotkeyPlace::Pad});
    // Start without the hotkey button is ignored, and the editor goes on waiting.
    pad(SDL_GAMEPAD_BUTTON_START, true);
    pad(SDL_GAMEPAD_BUTTON_START, false);
    ASSERT_TRUE(editor_.asked());
    pad(SDL_GAMEPAD_BUTTON_GUIDE, true);
    // The combination is taken as soon as Start goes down, before any release. Start was the
    // button of Quit, which now has none.
    pad(SDL_GAMEPAD_BUTTON_START, true);
    EXPECT_EQ(kept()[Hotkey::Reset].pad, SDL_GAMEPAD_BUTTON_START);
    EXPECT_EQ(kept()[Hotkey::Quit].pad, std::nullopt);
    EXPECT_EQ(editor_.last_move()->from, Hotkey::Quit);

    editor_.start_capture({Hotkey::Reset, HotkeyPlace::Pad});
    // Guide pressed and released with no other button in between is an answer of its own.
    pad(SDL_GAMEPAD_BUTTON_GUIDE, true);
    pad(SDL_GAMEPAD_BUTTON_GUIDE, false);
    EXPECT_EQ(kept()[Hotkey::Reset].pad, Hotkeys::guide_button);

    // While the player does not hold the hotkey button, the East button cancels, and the West button removes
    // the pad button of Hotkey::Reset.
    editor_.start_capture({Hotkey::Reset, HotkeyPlace::Pad});
    pad(SDL_GAMEPAD_BUTTON_EAST, true);
    EXPECT_FALSE(editor_.asked());
    EXPECT_EQ(kept()[Hotkey::Reset].pad, Hotkeys::guide_button);
    editor_.start_capture({Hotkey::Reset, HotkeyPlace::Pad});
    pad(SDL_GAMEPAD_BUTTON_WEST, true);
    EXPECT_EQ(kept()[Hotkey::Reset].pad, std::nullopt);
}

TEST_F(HotkeyEditorTest, DefaultsFollowTheHotkeyButton) {
    // This default uses Back together with Guide. Once Back is the hotkey button, it cannot also
    // be the second button, so the pad part is cut from the default and only "P" stays.
    settings_.defaults = {{"hotkeys", "pause", "P, pad:guide+back"}};
    editor_.set_pad_button(SDL_GAMEPAD_BUTTON_BACK);
    EXPECT_EQ(kept().pad_button, SDL_GAMEPAD_BUTTON_BACK);
    EXPECT_EQ(kept()[Hotkey::Pause].pad, std::nullopt);
    EXPECT_EQ(settings_.defaults[0].value, "P");
}

// The player has chosen the Back button as the hotkey button. Pressing only this button still cannot trigger
// a hotkey, because it already does something in the menu or the game.
TEST_F(HotkeyEditorTest, AnotherHotkeyButtonThanGuideIsNoHotkeyAlone) {
    editor_.set_pad_button(SDL_GAMEPAD_BUTTON_BACK);
    const std::string before = written();
    editor_.start_capture({Hotkey::Quit, HotkeyPlace::Pad});
    pad(SDL_GAMEPAD_BUTTON_BACK, true);
    pad(SDL_GAMEPAD_BUTTON_BACK, false);
    // Guide is refused as the second button too. Nothing is written and the editor still waits, so
    // West can answer the same question.
    combine(SDL_GAMEPAD_BUTTON_GUIDE);
    EXPECT_EQ(written(), before);
    EXPECT_TRUE(editor_.asked());
    combine(SDL_GAMEPAD_BUTTON_WEST);
    EXPECT_EQ(kept()[Hotkey::Quit].pad, SDL_GAMEPAD_BUTTON_WEST);
}

// If the player assigns the button that opens the menu to something else, another button opens the menu.
TEST_F(HotkeyEditorTest, PadsGoOnOpeningTheMenu) {
    constexpr uint8_t guide = SDL_GAMEPAD_BUTTON_GUIDE;
    // Gives `button` to `hotkey` and returns the button that then opens the menu, which is what
    // each check below follows. Guide is pressed alone, any other button together with the hotkey
    // button.
    const auto give = [&](Hotkey hotkey, uint8_t button) {
        editor_.start_capture({hotkey, HotkeyPlace::Pad});
        if (button == guide) {
            pad(guide, true);
            pad(guide, false);
        } else {
            combine(button);
        }
        EXPECT_EQ(kept()[hotkey].pad, button);
        EXPECT_EQ(kept().slots, editor_.hotkeys().slots);
        return kept()[Hotkey::Menu].pad;
    };
    // Menu starts with Guide and Pause with Back, so the two swap. Reset then takes Back but has
    // nothing to give in return, so Menu gets the free South button. When FullScreen takes South,
    // Menu moves on to West. Last, Pause gives up Guide for West, yet Menu gets the D-pad's Up
    // button and not Guide.
    EXPECT_EQ(give(Hotkey::Pause, guide), SDL_GAMEPAD_BUTTON_BACK) << "what the other had";
    EXPECT_EQ(editor_.last_move()->from, Hotkey::Menu);
    EXPECT_EQ(give(Hotkey::Reset, SDL_GAMEPAD_BUTTON_BACK), SDL_GAMEPAD_BUTTON_SOUTH) << "it had none";
    EXPECT_EQ(give(Hotkey::FullScreen, SDL_GAMEPAD_BUTTON_SOUTH), SDL_GAMEPAD_BUTTON_WEST) << "the next free";
    EXPECT_EQ(give(Hotkey::Pause, SDL_GAMEPAD_BUTTON_WEST), SDL_GAMEPAD_BUTTON_DPAD_UP) << "never Guide";

    editor_.set_defaults();
    give(Hotkey::Pause, guide);
    // After the swap Menu has Back, which now becomes the hotkey button and can no longer open the
    // menu, so Menu moves to South.
    editor_.set_pad_button(SDL_GAMEPAD_BUTTON_BACK);
    EXPECT_EQ(kept()[Hotkey::Menu].pad, SDL_GAMEPAD_BUTTON_SOUTH);
    EXPECT_EQ(give(Hotkey::Reset, SDL_GAMEPAD_BUTTON_SOUTH), SDL_GAMEPAD_BUTTON_WEST);

    // If the player has removed the button that opens the menu, no other button replaces it.
    editor_.start_capture({Hotkey::Menu, HotkeyPlace::Pad});
    // The Delete key clears the place even though the editor is waiting for a pad button.
    key(SDLK_DELETE);
    EXPECT_EQ(kept()[Hotkey::Menu].pad, std::nullopt);
    EXPECT_EQ(give(Hotkey::Reset, SDL_GAMEPAD_BUTTON_WEST), std::nullopt);
    // Changing the hotkey button does not bring back a button for Menu either.
    editor_.set_pad_button(SDL_GAMEPAD_BUTTON_START);
    EXPECT_EQ(kept()[Hotkey::Menu].pad, std::nullopt);
}

}  // namespace
}  // namespace ivra
