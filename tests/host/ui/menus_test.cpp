/*
 * Plays the menu through queued key, mouse, pad and device events, then checks which requests come
 * out, where the focus is and which settings have changed. An event has no effect until settle()
 * lets Menus::next() handle it; requests gather in `asked_` on the way. asked() hands them over
 * and empties the list, so a test clears it before the input that counts and each check sees only
 * what came since the last one. A request does not open the menu by itself: the tests call open()
 * in place of the program. Several tests change `choices_` after start(), which must take effect
 * in the running menu.
 */
#include "host/ui/menus.h"

#include <gmock/gmock.h>

#include "base/temporary_folder.h"
#include "host/ui/menus_fixture.h"
#include "host/ui/pages/cabinet_sound.h"
#include "host/ui/player_pad.h"

namespace ivra {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using What = Request::What;

// The game has a single control, so a test can give "fire" a key or button that is also a hotkey
// and see which of the two wins.
constexpr const char* drive =
    R"({"name": "drive", "title": "Drive", "mach": "hikaru", "sections": [{}], "controls": [
        {"name": "Fire", "id": "fire", "switch": "1P PUSH1", "role": "button1"}]})";
// PadWithoutTheChosenHotkeyButtonHasItsGuideButton relies on this kind having no touchpad button.
const VirtualDevice::Kind usual_pad = {.name = "Usual pad", .vendor = 0x045e, .product = 0x028e};

// Each part of the menu must notice when a button is released in another part. Otherwise, it would ignore the
// next press of that button.
TEST_F(MenusTest, PadOpensAndClosesTheMenuAgainAndAgain) {
    for (const char* game : {"", "drive"}) {
        SCOPED_TRACE(game);
        VirtualDevice pad(usual_pad);
        start(drive, game);
        // A release that goes unnoticed does no harm in the first round. It shows only when the
        // same button is pressed again, hence the repetition.
        for (int i = 0; i < 3; ++i) {
            asked_.clear();
            tap(pad, SDL_GAMEPAD_BUTTON_GUIDE);
            EXPECT_THAT(asked(), ElementsAre(What::Settings));
            menus_->open();
            settle();
            tap(pad, SDL_GAMEPAD_BUTTON_START);  // a hotkey only while Guide is held
            EXPECT_TRUE(menus_->is_open());
            tap(pad, SDL_GAMEPAD_BUTTON_EAST);
            EXPECT_FALSE(menus_->is_open());
            // The list was emptied after Guide, so MenuClosed as its only entry also proves that
            // Start asked for nothing.
            EXPECT_THAT(asked(), ElementsAre(What::MenuClosed));
        }
        menus_.reset();
        controls_.reset();
    }
}

TEST_F(MenusTest, SoundDeviceThatComesIsUsedAtOnce) {
    // SDL's disk driver writes the sound to a file instead of a device. The file's folder does not
    // exist, so opening it fails, as on a computer without a sound device.
    SDL_SetHintWithPriority(SDL_HINT_AUDIO_DRIVER, "disk", SDL_HINT_OVERRIDE);
    SDL_SetHintWithPriority(SDL_HINT_AUDIO_DISK_OUTPUT_FILE, "/no such folder/played", SDL_HINT_OVERRIDE);
    start(drive, "drive");
    const auto sound = AudioOutput::open({});
    // open() gives an object even though there is no device to play on. sound_lock() then tells
    // the reason.
    ASSERT_TRUE(sound);
    menus_->world().sound = sound.get();
    EXPECT_EQ(sound_lock(menus_->world()), "no sound device");

    const TemporaryFolder folder;
    // From here on the file can be created, but the menu learns of it only through the event
    // below.
    SDL_SetHintWithPriority(SDL_HINT_AUDIO_DISK_OUTPUT_FILE, (folder / "played").c_str(), SDL_HINT_OVERRIDE);
    SDL_Event event{};
    event.type = SDL_EVENT_AUDIO_DEVICE_ADDED;
    event.adevice.which = SDL_AUDIO_DEVICE_DEFAULT_PLAYBACK;
    SDL_PushEvent(&event);
    settle();
    EXPECT_EQ(sound_lock(menus_->world()), "");
    // The menu's world holds a bare pointer to `sound`, a local that is destroyed before the
    // fixture's members. The menu therefore has to go first.
    menus_.reset();
    // Hints belong to the whole process and would carry over into the next test.
    SDL_ResetHint(SDL_HINT_AUDIO_DRIVER);
}

TEST_F(MenusTest, HotkeyThatIsChangedWorksAtOnce) {
    start(drive);
    // The menu is already running with its old hotkeys, so M works only if the change is taken up
    // without a restart.
    choices_.change({{"hotkeys", "menu", "M"}});
    settle();
    asked_.clear();
    tap(SDLK_M);
    EXPECT_THAT(asked(), ElementsAre(What::Settings));
}

// In the menu, hotkeys work even if the game uses their keys.
TEST_F(MenusTest, GameThatIsPlayedWithCtrlAndQCanBeLeftFromTheMenu) {
    choices_.change({{"controls.drive", "fire", "key:Left Ctrl, key:Q"}});
    start(drive, "drive");
    asked_.clear();
    // Both keys play the game, so together they ask for nothing while it runs. With the menu open,
    // the same keys ask for Quit.
    tap(SDLK_Q, SDL_KMOD_LCTRL);
    EXPECT_THAT(asked(), IsEmpty());
    menus_->open();
    tap(SDLK_Q, SDL_KMOD_LCTRL);
    EXPECT_THAT(asked(), ElementsAre(What::Quit));
}

TEST_F(MenusTest, KeyThatPlaysTheGameIsShownThereAlsoWhereItIsAHotkey) {
    choices_.change({{"controls.drive", "fire", "key:F4"}});
    start(drive, "drive");
    menus_->open();
    // Only goes down: tap() would have released the key before is_held() is read.
    push_key(SDLK_F4, true);
    settle();
    EXPECT_TRUE(keyboard_.is_held(SDLK_F4));
}

// The library shows the keys and buttons for a menu step, such as "Enter or A" for MenuStep::Press.
TEST_F(MenusTest, StepsAreCalledByTheKeysThatThePlayerChose) {
    start(drive);
    // Changes the setting first and then asks for the text, so each line below sees its own choice
    // and none of the earlier ones.
    const auto keys = [&](const char* chosen) {
        choices_.change({{"menu", "press", chosen}});
        return step_keys(menus_->world(), MenuStep::Press);
    };
    EXPECT_EQ(keys("key:Return, pad:a"), "Enter or A");
    EXPECT_EQ(keys("key:Space"), "Space");
    EXPECT_EQ(keys("pad:b"), "B");
    EXPECT_EQ(keys(""), "");
}

TEST_F(MenusTest, HintsNameWhatThePlayerUses) {
    VirtualDevice pad(usual_pad);
    start(drive, "drive");
    menus_->open(MenuTab::Hotkeys);
    const auto hints = [&] {
        std::string text = cancel_hint(menus_->world());
        for (const MenuStep step : {MenuStep::Press, MenuStep::Clear, MenuStep::Default})
            text += "," + step_hint(menus_->world(), step);
        return text;
    };
    // The order is cancel, Press, Clear, Default. The first text ends in a comma because no key is
    // named for Default, while a pad has a button for all four.
    const std::string keys = "Esc,Enter,Delete,", buttons = "Guide,A,X,Y";
    EXPECT_EQ(hints(), keys);
    // Each round uses the pad first, so that the hints name buttons, and then one thing that must
    // turn them back to keys: a key, a click or the loss of the pad. Unplugging comes last because
    // later rounds would need the pad.
    for (const auto& use_another : std::vector<std::function<void()>>{
             [&] { tap(SDLK_DOWN); }, [&] { click(320, 5); }, [&] { pad.unplug(); }}) {
        tap(pad, SDL_GAMEPAD_BUTTON_DPAD_DOWN);
        EXPECT_EQ(hints(), buttons);
        use_another();
        settle();
        EXPECT_EQ(hints(), keys);
    }
}

// The menu's footer tells the player to quit with Guide + Start. These buttons must work in the menu even if
// the game uses them.
TEST_F(MenusTest, GameThatIsPlayedWithAHotkeysButtonsCanBeLeftFromTheMenu) {
    VirtualDevice pad(usual_pad);
    choices_.change({{"controls.drive", "fire", "pad:guide+start"}});
    start(drive, "drive");
    // Guide goes down first and stays down while Start is tapped, as a hotkey with two buttons
    // requires.
    const auto press_both = [&] {
        asked_.clear();
        pad.button(SDL_GAMEPAD_BUTTON_GUIDE, true);
        settle();
        tap(pad, SDL_GAMEPAD_BUTTON_START);
        pad.button(SDL_GAMEPAD_BUTTON_GUIDE, false);
        settle();
        return asked();
    };
    EXPECT_THAT(press_both(), IsEmpty());
    menus_->open();
    EXPECT_THAT(press_both(), ElementsAre(What::Quit));
}

// A player who removes the menu's last key must still be able to return to the game.
TEST_F(MenusTest, EscapeLeadsOutOfAMenuThatNoKeyOpens) {
    start(drive, "drive");
    // Now no key opens the menu, and Escape has another meaning in the game. It must pause there
    // and still close the menu here.
    choices_.change({{"hotkeys", "menu", "none"}, {"hotkeys", "pause", "Escape"}});
    settle();
    asked_.clear();
    tap(SDLK_ESCAPE);
    EXPECT_THAT(asked(), ElementsAre(What::Pause));
    menus_->open();
    tap(SDLK_ESCAPE);
    EXPECT_FALSE(menus_->is_open());
    EXPECT_THAT(asked(), ElementsAre(What::MenuClosed));
}

TEST_F(MenusTest, GuideLeadsOutOfAMenuThatNoPadOpens) {
    VirtualDevice pad(usual_pad);
    start(drive, "drive");
    // The same for pads: the menu has only a key, and Guide alone pauses the game.
    choices_.change({{"hotkeys", "menu", "Escape"}, {"hotkeys", "pause", "pad:guide"}});
    settle();
    asked_.clear();
    tap(pad, SDL_GAMEPAD_BUTTON_GUIDE);
    EXPECT_THAT(asked(), ElementsAre(What::Pause));
    menus_->open();
    tap(pad, SDL_GAMEPAD_BUTTON_GUIDE);
    EXPECT_FALSE(menus_->is_open());
}

// All pads share the setting for the hotkey button. Pads without the chosen button use the guide button.
TEST_F(MenusTest, PadWithoutTheChosenHotkeyButtonHasItsGuideButton) {
    VirtualDevice with({.name = "Touch", .vendor = 0x54c, .product = 0x5c4, .buttons = 21});
    VirtualDevice without(usual_pad);
    choices_.change({{"hotkeys", "button", "touchpad"}});
    start(drive, "drive");
    const struct {
        VirtualDevice& pad;
        SDL_GamepadButton held;
        const char* name;
    } cases[] = {{with, SDL_GAMEPAD_BUTTON_TOUCHPAD, "Touchpad"},
                 {without, SDL_GAMEPAD_BUTTON_GUIDE, "Guide"}};
    for (const auto& [pad, held, name] : cases) {
        SCOPED_TRACE(name);
        // Holds this pad's own hotkey button around the tap. Each pad must get the same requests,
        // with Touchpad on one and Guide on the other.
        const auto press_with = [&](SDL_GamepadButton button) {
            asked_.clear();
            pad.button(held, true);
            settle();
            tap(pad, button);
            pad.button(held, false);
            settle();
            return asked();
        };
        EXPECT_THAT(press_with(SDL_GAMEPAD_BUTTON_SOUTH), ElementsAre(What::Settings));
        EXPECT_THAT(press_with(SDL_GAMEPAD_BUTTON_START), ElementsAre(What::Quit));
        menus_->open(MenuTab::Hotkeys);
        // Both pads are plugged in, so the hint has to follow the one that was used last.
        EXPECT_EQ(cancel_hint(menus_->world()), name);
        // The buttons that ask for the menu in the game also lead out of it.
        press_with(SDL_GAMEPAD_BUTTON_SOUTH);
        EXPECT_FALSE(menus_->is_open());
    }
}

TEST_F(MenusTest, PadIsNotHeardByAnIvraThatStartedBehindAnotherWindow) {
    VirtualDevice pad(usual_pad);
    start(drive);
    SDL_HideWindow(display_->sdl_window());
    settle();
    // Without this, the test could pass or fail for the wrong reason: the pad must be ignored
    // because no window of the program has the focus.
    ASSERT_FALSE(SDL_GetKeyboardFocus());
    // The menu from start() was made before the window was hidden. This new one begins without the
    // focus.
    menus_.emplace(world(*display_));
    asked_.clear();
    tap(pad, SDL_GAMEPAD_BUTTON_SOUTH);
    EXPECT_THAT(asked(), IsEmpty());
}

TEST_F(MenusTest, StickPushedOnceMovesAChoiceOnce) {
    VirtualDevice pad(usual_pad);
    start(drive);
    menus_->world().known_graphics_cards.emplace();  // an empty list prevents a search for graphics cards
    menus_->open(MenuTab::Display);
    settle();
    const auto scale = [&] { return choices_.run().display.scale; };
    // Goes down item by item and tries the stick on each until the scale changes, so the test does
    // not depend on the item's place. Ten tries at most keep it from running forever.
    for (int i = 0; i < 10 && scale() == 1; ++i) {
        tap(SDLK_DOWN);
        if (focused() < 1) continue;  // on the tabs, the stick would turn the page
        // One push, seen as six positions. A step needs 16384 (see SticksStepOncePerPush), so
        // 12000 does nothing, 20000 steps once, and 26000, 32767 and 30000 must add nothing. The
        // scale therefore ends at 2 and not higher.
        for (const int value : {12000, 20000, 26000, 32767, 30000, 0}) {
            pad.axis(SDL_GAMEPAD_AXIS_LEFTX, value);
            settle();
        }
    }
    EXPECT_EQ(scale(), 2);
}

TEST_F(MenusTest, PressIsNotForThePageThatComesNext) {
    VirtualDevice pad(usual_pad);
    start(drive);
    menus_->open(MenuTab::Outputs);
    settle();
    // No settle() between the two, so the press and the turn of the page arrive together.
    push_key(SDLK_RETURN, true);
    pad.button(SDL_GAMEPAD_BUTTON_LEFT_SHOULDER, true);
    settle();
    EXPECT_EQ(focused(), 1);
    // The new page's first item is a list, which the press must not open.
    EXPECT_FALSE(menus_->menu().kit().has_popup());
}

TEST_F(MenusTest, PointerRestsAfterEachStep) {
    VirtualDevice pad(usual_pad);
    start(drive);
    menus_->open(MenuTab::Display);
    float x = 320;
    const auto points_when_moved = [&] {
        // The pointer goes one further each time, because a warp to the same place would be no
        // movement.
        SDL_WarpMouseInWindow(display_->sdl_window(), ++x, 240);
        settle();
        return menus_->menu().kit().wants_mouse();
    };
    EXPECT_TRUE(points_when_moved());
    tap(pad, SDL_GAMEPAD_BUTTON_DPAD_DOWN);
    EXPECT_FALSE(menus_->menu().kit().wants_mouse());
    EXPECT_TRUE(points_when_moved());
    tap(SDLK_DOWN);
    EXPECT_FALSE(menus_->menu().kit().wants_mouse());
}

// All letters arrive, even if a frame takes very long.
TEST_F(MenusTest, NoLetterIsLost) {
    choices_.change({{"network", "board", "ring"}});
    start(drive);
    menus_->open(MenuTab::Link);
    settle();
    // Presses item after item until one takes text. If none does, the loop ends after 20 tries and
    // the assertion below fails.
    for (int i = 0; i < 20 && !menus_->menu().kit().takes_text(); ++i) {
        tap(SDLK_DOWN);
        tap(SDLK_RETURN);
    }
    ASSERT_TRUE(menus_->menu().kit().takes_text());
    const std::string address = "127.0.0.1:13405";
    // type() puts a bare pointer into the event, so the strings must live until tap() has handled
    // the events.
    std::vector<std::string> letters;
    for (const char letter : address) letters.emplace_back(1, letter);
    // A loop of its own, because a growing vector moves its strings, and the characters of short
    // ones move along. All 15 letters and Return then wait in the queue together.
    for (const std::string& letter : letters) type(letter.c_str());
    tap(SDLK_RETURN);
    EXPECT_EQ(settings_.section("network").back(), (std::pair<std::string, std::string>("next", address)));
}

TEST_F(MenusTest, StepsThatArriveTogetherDoWhatTheyDoOneByOne) {
    VirtualDevice pad(usual_pad);
    start(drive, "drive");
    // Serves as the index into `buttons` and `keys`, so all three must keep the same order.
    enum Step { Down, Up, Left, Press, Back };
    constexpr SDL_GamepadButton buttons[] = {SDL_GAMEPAD_BUTTON_DPAD_DOWN, SDL_GAMEPAD_BUTTON_DPAD_UP,
                                             SDL_GAMEPAD_BUTTON_DPAD_LEFT, SDL_GAMEPAD_BUTTON_SOUTH,
                                             SDL_GAMEPAD_BUTTON_EAST};
    constexpr SDL_Keycode keys[] = {SDLK_DOWN, SDLK_UP, SDLK_LEFT, SDLK_RETURN, SDLK_ESCAPE};
    const struct {
        MenuTab tab;
        std::vector<Step> steps;
        int focused;
    } cases[] = {{MenuTab::Outputs, {Down, Down, Press, Down}, 0},
                 {MenuTab::Hotkeys, {Down, Down, Press, Down, Down, Press, Down}, 2},    // opens a list
                 {MenuTab::Input, {Down, Up, Left, Left, Left, Press, Down, Back}, 9}};  // opens the options
    for (const auto& [tab, steps, place] : cases) {
        for (const bool has_pad : {false, true}) {
            // Plays the steps on a new menu, either with a settle() after each press and release
            // or with a single one at the end. Returns the place of the focus and the changed
            // settings.
            const auto play = [&](bool together) {
                menus_.emplace(world(*display_));
                menus_->open(tab);
                settle();
                for (const Step step : steps) {
                    for (const bool down : {true, false}) {
                        if (has_pad)
                            pad.button(buttons[step], down);
                        else
                            push_key(keys[step], down);
                        if (!together) settle();
                    }
                }
                settle();
                const auto changed = std::pair(settings_.section("outputs"), settings_.section("hotkeys"));
                // Puts the settings back after they were read, so that the next run starts from
                // the same ones.
                choices_.change({{"outputs", "network", {}}, {"hotkeys", "button", {}}});
                return std::pair(focused(), changed);
            };
            SCOPED_TRACE(testing::Message() << "page " << static_cast<int>(tab) << ", pad " << has_pad);
            const auto one_by_one = play(false);
            // Checks the slow run against a known place first. Otherwise, two runs that go wrong
            // in the same way would pass as equal.
            EXPECT_EQ(one_by_one.first, place);
            EXPECT_EQ(play(true), one_by_one);
        }
    }
}

TEST_F(MenusTest, HeldKeyDoesNotFallBehindSlowFrames) {
    start(drive);
    menus_->open();
    settle();
    SDL_Event event = key_event(SDLK_RIGHT, true);
    // The flag is set after the first push, and the queue has its own copy, so this makes one
    // press and four repeats.
    for (int i = 0; i < 5; ++i) {
        SDL_PushEvent(&event);
        event.key.repeat = true;
    }
    // Runs up to one frame only. All five events must be handled by then, or a held key would go
    // on moving after its release.
    while (menus_->next().what != What::Frame) {
    }
    EXPECT_FALSE(SDL_HasEvent(SDL_EVENT_KEY_DOWN));
}

}  // namespace
}  // namespace ivra
