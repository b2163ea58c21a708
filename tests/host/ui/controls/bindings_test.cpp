// Tests how the Input page shows and changes a game's bindings. Every binding that BindingCapture makes must
// also light up its control in ControlTest.
#include <gmock/gmock.h>

#include <deque>
#include <random>

#include "base/shell.h"
#include "base/temporary_folder.h"
#include "host/input/key_event.h"
#include "host/input/virtual_device.h"
#include "host/screen/window_manager.h"
#include "host/ui/controls/binding_capture.h"
#include "host/ui/controls/control_rows.h"
#include "host/ui/started_ivra.h"
#include "platform/c_pointer.h"

namespace ivra {
namespace {

using testing::ElementsAre;
using Kind = Binding::Kind;

constexpr const char* games =
    R"({"name": "drive", "title": "Drive", "mach": "hikaru", "sections": [{}], "controls": [
        {"name": "Fire", "id": "fire", "switch": "1P PUSH1", "role": "button1"},
        {"name": "STEER", "id": "steer", "analog": 0, "low": "left", "role": "steer"},
        {"name": "GAS", "id": "gas", "analog": 1, "low": "released", "role": "accel"},
        {"name": "Aim", "id": "aim", "analog": 2, "low": "left", "role": "gun_x"},
        {"name": "Gear", "id": "gear", "role": "gear", "shifter": true, "positions": [
            {"name": "N", "switches": []}, {"name": "1", "switches": []}, {"name": "2", "switches": []}]},
        {"name": "2P Fire", "id": "fire2", "switch": "2P PUSH1", "role": "button1", "player": 2}]},
       {"name": "other", "title": "Other", "mach": "hikaru", "sections": [{}], "controls": [
        {"name": "Fire", "id": "fire", "switch": "1P PUSH1", "role": "button1"}]})";
// The first number is the control's index in the game "drive", so a control inserted before these
// would shift them. Position 2 of the gear lever is the one named "2", because "N" has index 0.
// Some tests write {5} for "2P Fire" in the same way.
constexpr BindingPlace fire = {0}, steer = {1}, gas = {2}, aim = {3}, gear_2 = {4, PositionList + 2};
constexpr uint64_t second = 1'000'000'000;

const VirtualDevice::Kind usual_pad = {.name = "Usual pad", .vendor = 0x045e, .product = 0x028e};
const VirtualDevice::Kind big_joystick = {.name = "Cockpit",
                                          .type = SDL_JOYSTICK_TYPE_FLIGHT_STICK,
                                          .vendor = 0x1234,
                                          .product = 0x5678,
                                          .axes = 16,
                                          .buttons = 128,
                                          .hats = 2};
const VirtualDevice::Kind known_wheel = {.name = "Wheel",  // Ivra knows that this wheel's gas pedal is axis 2
                                         .type = SDL_JOYSTICK_TYPE_WHEEL,
                                         .vendor = 0x046d,
                                         .product = 0xc24f,
                                         .axes = 4};
const VirtualDevice::Kind pedals_alone = {.name = "Pedals",
                                          .type = SDL_JOYSTICK_TYPE_WHEEL,  // SDL reports pedals as a wheel
                                          .vendor = 0x1234,
                                          .product = 0x5678};

// Builds the event without a device, so that a test can choose its timestamp or send it straight
// to the capture. The timestamp stays 0 unless the caller or take() sets it.
SDL_Event pad_event(SDL_JoystickID pad, SDL_GamepadButton button, bool down) {
    SDL_Event event{};
    event.type = down ? SDL_EVENT_GAMEPAD_BUTTON_DOWN : SDL_EVENT_GAMEPAD_BUTTON_UP;
    event.gbutton.which = pad;
    event.gbutton.button = static_cast<uint8_t>(button);
    event.gbutton.down = down;
    return event;
}

// Connects a started Ivra to the objects behind the Input page. Tests move virtual devices or make
// events, and take() passes these to the controls and to the capture. The capture changes bindings
// through the editor, bound() reads them back as text, and is_lit() asks whether the control
// reacts. The objects refer to one another, so SetUp() must create them in this order.
class BindingsTest : public testing::Test, protected StartedIvra {
protected:
    void SetUp() override {
        ASSERT_NO_FATAL_FAILURE(start(games, "drive"));
        edited_.emplace(games_, choices_, &game_);
        editor_.emplace(*edited_, choices_, cleared_);
        players_.emplace(*edited_, choices_, *controls_, keyboard_);
        // The mouse tests depend on this size: a fifth of the window is 200 pixels in both
        // directions.
        players_->set_window(1000, 1000);
        capture_.emplace(*editor_, *players_, *edited_, choices_, *controls_);
        handle_events();
    }

    // Handles an event as the menu does.
    void take(SDL_Event event) {
        if (now_) event.common.timestamp = *now_;
        // The controls get the event first, whether or not a capture is running. The capture then
        // handles it with the controls already up to date.
        controls_->handle_event(event);
        if (capture_->asked()) capture_->handle_event(event);
        // std::exchange() returns the version seen last and stores the current one. If they
        // differ, the event has changed a setting, and the controls must load the new bindings
        // before the next event.
        if (std::exchange(version_, choices_.version()) != choices_.version()) controls_->reload();
    }
    void handle_events() {
        for (SDL_Event event; SDL_PollEvent(&event);) take(event);
    }
    void press(SDL_Keycode key, bool down = true) { take(key_event(key, down)); }
    void tap(SDL_Keycode key) {
        press(key);
        press(key, false);
    }
    void move(float x, float y) {  // moves the mouse
        SDL_Event event{};
        event.type = SDL_EVENT_MOUSE_MOTION;
        event.motion.x = x;
        event.motion.y = y;
        take(event);
    }
    // SDL only queues what a virtual device does. Without handling the queue here, the change
    // would reach the capture later, mixed with the next one.
    void change_device(const std::function<void()>& change) {
        change();
        handle_events();
    }

    void start_capture(const BindingCapture::Places& places) { capture_->start_capture(places, 0); }
    std::string bound(const BindingPlace& place) {
        return bindings_text(editor_->table()[place.control].lists[place.list]);
    }
    bool is_lit(const BindingPlace& place) {
        controls_->rest();
        // The players must be looked at before the test of the controls, which reads from them
        // what each player uses.
        players_->look();
        test_.look(editor_->table(), *players_);
        return test_.is_lit(place);
    }
    std::string labels(size_t player) {
        players_->look();
        test_.look(editor_->table(), *players_);
        std::string text;
        // Marks each row in the text: "?" follows an optional row, and "!" a row that can't be
        // mapped. So "GAS,Aim LEFT?," means one plain and one optional row.
        for (const ControlRow& row : control_rows(editor_->table(), player, (*players_)[player], test_))
            text += row.label + (row.is_optional ? "?" : "") + (row.is_mappable ? "," : "!,");
        return text;
    }
    void play_with(DeviceKind kind) {
        constexpr const char* kinds[] = {"keyboard", "pad", "joystick"};
        // The names are indexed by the value of DeviceKind, so they must stay in the order of that
        // enum.
        choices_.change({{"players.drive", "device1", kinds[static_cast<size_t>(kind)]}});
        // No event passes through take() here, so the controls have to be reloaded by hand.
        controls_->reload();
    }

    // A deque, because tests keep references to devices while they add more. A vector could move
    // its elements when it grows.
    std::deque<VirtualDevice> devices_;
    std::optional<EditedGame> edited_;
    std::optional<ClearedBindings> cleared_;
    std::optional<BindingEditor> editor_;
    std::optional<EditedPlayers> players_;
    std::optional<BindingCapture> capture_;
    ControlTest test_;
    uint32_t version_ = 0;
    std::optional<uint64_t> now_;  // if set, all events get this time instead of SDL's
};

// --- Every key, button and axis can be bound. It then lights up its control.

TEST_F(BindingsTest, EveryKeyPlays) {
    const Hotkeys hotkeys = Hotkeys::defaults(Hotkeys::guide_button);
    int keys = 0;
    for (int place = 0; place < SDL_SCANCODE_COUNT; ++place) {
        const SDL_Keycode key = SDL_GetKeyFromScancode(static_cast<SDL_Scancode>(place), 0, true);
        // Many scancodes have no key in the current layout, and there is nothing to press for
        // them.
        if (key == SDLK_UNKNOWN) continue;
        start_capture({fire});
        tap(key);
        // A hotkey can't be bound, so the capture waits for another key. Escape ends the capture. The keys
        // for the cabinet's test and service buttons can be bound like any other key.
        const bool is_ivras = key != SDLK_ESCAPE && hotkeys.match({key});
        // After an ordinary key or Escape, the capture has ended. Only after a hotkey is it still
        // asking, so stop() must end it before the next key is tried.
        EXPECT_EQ(capture_->asked().has_value(), is_ivras) << key_name(key);
        capture_->stop();
        if (is_ivras || key == SDLK_ESCAPE) continue;
        ++keys;
        EXPECT_THAT(bound(fire), testing::EndsWith(", key:" + key_name(key)));
        // tap() has already released the key, so the control must be dark until the key is pressed
        // again. This shows that the new binding lights it, and not something left over from the
        // capture.
        EXPECT_FALSE(is_lit(fire));
        press(key);
        EXPECT_TRUE(is_lit(fire)) << key_name(key);
        press(key, false);
    }
    // Guards against a loop that skips nearly all keys and therefore passes without testing
    // anything.
    EXPECT_GT(keys, 100);
}

TEST_F(BindingsTest, EveryPartOfAPadPlays) {
    VirtualDevice& pad = devices_.emplace_back(usual_pad);
    handle_events();
    // Binds one input and uses it once: the capture must end at the push, the control must be lit
    // while the input is held, and dark after its release. A release that arrived late would
    // disturb the next call.
    const auto try_out = [&](const std::string& told, const std::function<void(bool)>& use) {
        start_capture({fire});
        change_device([&] { use(true); });
        EXPECT_FALSE(capture_->asked()) << told;
        EXPECT_THAT(bound(fire), testing::HasSubstr(told));
        EXPECT_TRUE(is_lit(fire)) << told;
        change_device([&] { use(false); });
        EXPECT_FALSE(is_lit(fire)) << told;
    };
    for (int button = 0; button < 15; ++button) {
        // The guide button is held together with other buttons to make combinations, so it does
        // not answer by itself. It is tried further below.
        if (button == SDL_GAMEPAD_BUTTON_GUIDE) continue;
        try_out("pad:" + pad_button_name(static_cast<uint8_t>(button)),
                [&](bool down) { pad.button(button, down); });
    }
    for (int axis = 0; axis < 4; ++axis) {
        // Only the sign is compared with the text here. That the right axis was bound follows from
        // is_lit(), since no other axis is pushed at that moment.
        for (const int way : {-32768, 32767})
            try_out(way < 0 ? "pad:-" : "pad:+", [&](bool pushed) { pad.axis(axis, pushed ? way : 0); });
    }
    // Triggers rest at the low end, unlike sticks, which rest at 0. Letting go therefore means
    // -32768.
    for (const int trigger : {4, 5})
        try_out("trigger", [&](bool pulled) { pad.axis(trigger, pulled ? 32767 : -32768); });

    // Pressing A while the guide button is held binds "guide+a". Pressing B after the guide button is
    // released binds only "b".
    change_device([&] { pad.button(SDL_GAMEPAD_BUTTON_GUIDE, true); });
    try_out("pad:guide+a", [&](bool down) { pad.button(SDL_GAMEPAD_BUTTON_SOUTH, down); });
    start_capture({fire, gear_2});
    change_device([&] { pad.button(SDL_GAMEPAD_BUTTON_SOUTH, true); });
    change_device([&] { pad.button(SDL_GAMEPAD_BUTTON_SOUTH, false); });
    // `fire` has already taken A together with the guide button. Releasing the guide button now
    // must neither end the capture nor answer for gear_2, which is still waiting for B.
    change_device([&] { pad.button(SDL_GAMEPAD_BUTTON_GUIDE, false); });
    change_device([&] { pad.button(SDL_GAMEPAD_BUTTON_EAST, true); });
    EXPECT_EQ(bound(gear_2), "pad:b");
}

TEST_F(BindingsTest, EveryPartOfAJoystickPlays) {
    VirtualDevice& joystick = devices_.emplace_back(big_joystick);
    handle_events();
    for (int axis = 0; axis < 16; ++axis) {  // shows SDL that all axes rest in the middle
        change_device([&] { joystick.axis(axis, 500); });
        change_device([&] { joystick.axis(axis, 0); });
    }
    const auto try_out = [&](const std::string& told, const std::function<void(bool)>& use) {
        start_capture({fire});
        change_device([&] { use(true); });
        EXPECT_FALSE(capture_->asked()) << told;
        // The end of the text is compared, because "joy:button1" is also a part of "joy:button12".
        EXPECT_THAT(bound(fire), testing::EndsWith("joy:" + told));
        EXPECT_TRUE(is_lit(fire)) << told;
        change_device([&] { use(false); });
        EXPECT_FALSE(is_lit(fire)) << told;
    };
    for (int button = 0; button < 128; ++button)
        try_out("button" + std::to_string(button), [&](bool down) { joystick.button(button, down); });
    for (int axis = 0; axis < 16; ++axis) {
        try_out("+axis" + std::to_string(axis), [&](bool on) { joystick.axis(axis, on ? 32767 : 0); });
        try_out("-axis" + std::to_string(axis), [&](bool on) { joystick.axis(axis, on ? -32768 : 0); });
    }
    // Each direction is one bit of the hat's value. Slanted directions, which set two bits, have
    // their own test.
    constexpr std::pair<uint8_t, const char*> directions[] = {
        {SDL_HAT_UP, "_up"}, {SDL_HAT_RIGHT, "_right"}, {SDL_HAT_DOWN, "_down"}, {SDL_HAT_LEFT, "_left"}};
    for (const int hat : {0, 1}) {
        for (const auto& [bit, name] : directions)
            try_out("hat" + std::to_string(hat) + name,
                    [&, way = bit](bool on) { joystick.hat(hat, on ? way : uint8_t{SDL_HAT_CENTERED}); });
    }
}

TEST_F(BindingsTest, TheMousePlays) {
    constexpr const char* buttons[] = {"left", "middle", "right", "side", "extra"};
    for (uint8_t button = SDL_BUTTON_LEFT; button <= SDL_BUTTON_X2; ++button) {
        start_capture({fire});
        // Clicks reach the capture through take_click() and not as SDL events. SDL numbers the
        // buttons from 1, hence `button - 1` for the name.
        capture_->take_click(button, 0);
        EXPECT_THAT(bound(fire), testing::EndsWith(std::string("mouse:") + buttons[button - 1]));
    }

    // The first movement after start_capture() sets the starting point. From there, the mouse must cross a
    // fifth of the window.
    choices_.change({{"controls.drive", "aim", ""}});
    start_capture({aim});
    move(10, 10);
    capture_->stop();
    start_capture({aim});
    move(900, 500);
    // The pointer is 890 pixels from the starting point of the stopped capture, but the new
    // capture starts at (900, 500). If the old point still counted, this first movement would bind
    // an axis.
    EXPECT_TRUE(capture_->asked());
    // From (900, 500), the mouse moves 1 pixel sideways and 400 down. Only the vertical distance
    // passes 200 pixels, so the axis must be y.
    move(901, 900);
    EXPECT_EQ(bound(aim), "mouse:y");
}

TEST_F(BindingsTest, AClickAnswersOnlyWhoUsesTheMouse) {
    devices_.emplace_back(usual_pad);
    handle_events();
    for (const DeviceKind kind : {DeviceKind::Pad, DeviceKind::Keyboard}) {
        play_with(kind);
        start_capture({fire});
        capture_->take_click(SDL_BUTTON_LEFT, 0);
        // A player with a pad clicks to use the menu, so the click must leave the capture waiting.
        // For a player with the keyboard, the mouse is part of the controls, and the same click
        // binds.
        EXPECT_EQ(capture_->asked().has_value(), kind == DeviceKind::Pad);
    }
    EXPECT_THAT(bound(fire), testing::EndsWith("mouse:left"));
}

TEST_F(BindingsTest, OneSweepOfTheMousePlaysOneControl) {
    capture_->start_capture_of_all({aim, aim}, 0);
    // The sweep passes 200 pixels early and then goes on to 900. The rest of the same movement
    // must not answer for the second `aim`, so the capture still waits afterwards.
    for (float x = 0; x <= 900; x += 50) move(x, 10);
    EXPECT_THAT(bound(aim), testing::EndsWith("mouse:x"));
    EXPECT_TRUE(capture_->asked());
    // The pointer now moves 890 pixels down without moving sideways. A new direction is a new
    // answer, and it goes to the second request.
    move(900, 900);
    EXPECT_THAT(bound(aim), testing::EndsWith("mouse:y"));
}

TEST_F(BindingsTest, AHotkeyIsRefusedWithAWord) {
    start_capture({fire});
    tap(SDLK_P);
    EXPECT_EQ(capture_->refused_key(), SDLK_P);
    tap(SDLK_X);
    start_capture({steer});
    // The refused key is remembered only for the capture in which it was pressed. A new capture
    // must start without it, or the page would complain about a key that nobody has pressed for
    // this control.
    EXPECT_EQ(capture_->refused_key(), 0u);
}

TEST_F(BindingsTest, ThePadsHotkeyButtonAloneEndsTheAsking) {
    const SDL_JoystickID pad = devices_.emplace_back(usual_pad).id();
    handle_events();
    const auto press = [&](SDL_GamepadButton button, bool down) { take(pad_event(pad, button, down)); };
    capture_->start_capture_of_all({fire, steer}, 0);
    press(SDL_GAMEPAD_BUTTON_GUIDE, true);
    press(SDL_GAMEPAD_BUTTON_WEST, true);
    press(SDL_GAMEPAD_BUTTON_GUIDE, false);
    // The guide button was used for a combination, so its release must not end the asking. X was
    // bound together with it to `fire`, and the capture goes on to `steer`.
    EXPECT_EQ(capture_->asked(), steer);
    EXPECT_THAT(bound(fire), testing::HasSubstr("pad:guide+x"));

    for (const SDL_GamepadButton button : {SDL_GAMEPAD_BUTTON_GUIDE, SDL_GAMEPAD_BUTTON_BACK}) {
        choices_.change({{"hotkeys", "button", pad_button_name(static_cast<uint8_t>(button))}});
        capture_->start_capture_of_all({fire, steer}, 0);
        press(button, true);
        // The press alone decides nothing, because another button could still follow and make a
        // combination. Only the release without another button in between ends the asking.
        EXPECT_TRUE(capture_->asked());
        press(button, false);
        EXPECT_FALSE(capture_->asked());
    }
}

TEST_F(BindingsTest, AModifierAnswersWhenItIsReleasedAfterNoOtherKey) {
    const auto ctrl = [&](bool down) { press(SDLK_LCTRL, down); };
    const auto alt = [&](bool down) { press(SDLK_RALT, down); };
    ctrl(true);
    start_capture({fire, gear_2});
    ctrl(false);  // pressed before the capture, so releasing it binds nothing
    EXPECT_EQ(capture_->asked(), fire);
    ctrl(true);
    // Pressing a modifier is no answer yet, because another key may follow while it is held. The
    // release decides.
    EXPECT_EQ(capture_->asked(), fire);
    ctrl(false);
    EXPECT_EQ(capture_->asked(), gear_2);
    EXPECT_THAT(bound(fire), testing::EndsWith("key:Left Ctrl"));

    // Some computers report the key AltGr as Ctrl and Alt. Either of the two may be released first.
    for (const bool ctrl_first : {true, false}) {
        start_capture({fire, gear_2});
        ctrl(true);
        alt(true);
        // Alt was pressed last, so it is the answer in both orders. The second release must not
        // answer for gear_2 as well.
        ctrl_first ? ctrl(false) : alt(false);
        ctrl_first ? alt(false) : ctrl(false);
        EXPECT_EQ(capture_->asked(), gear_2);
        EXPECT_THAT(bound(fire), testing::EndsWith("key:Right Alt"));
        capture_->stop();
    }

    start_capture({fire, gear_2});
    ctrl(true);
    tap(SDLK_X);
    // X was pressed while Ctrl was held, so X is the answer. Ctrl then no longer counts by itself,
    // and its release must leave gear_2 waiting.
    ctrl(false);
    EXPECT_EQ(capture_->asked(), gear_2);
    EXPECT_THAT(bound(fire), testing::EndsWith("key:X"));
}

// Alt+Tab must not bind Alt, whether or not the window stays active.
TEST_F(BindingsTest, AltTabIsNoAnswer) {
    if (!XDisplay::is_there() || !WindowManager::is_there() || !is_installed("xdotool"))
        GTEST_SKIP() << "no display, jwm or xdotool";
    ASSERT_TRUE(SDL_InitSubSystem(SDL_INIT_VIDEO)) << SDL_GetError();
    const auto xdotool = [](const std::string& keys) {
        EXPECT_EQ(std::system(("timeout 60 xdotool " + keys).c_str()), 0);
    };
    // Handles events until one of the wanted type has been handled. If none arrives within the
    // wait, the loop ends with another type and the check fails instead of hanging. Events that
    // are still queued behind the wanted one are left for the next call.
    const auto take_until = [&](SDL_EventType last) {
        constexpr int longest = 60'000;  // ms
        SDL_Event event{};
        while (event.type != last && SDL_WaitEventTimeout(&event, longest)) take(event);
        EXPECT_EQ(event.type, last);
    };
    const CPointer<SDL_Window, SDL_DestroyWindow> window(SDL_CreateWindow("Keys", 320, 240, 0));
    take_until(SDL_EVENT_WINDOW_FOCUS_GAINED);

    start_capture({fire});
    xdotool("keydown alt key Tab keyup alt");
    take_until(SDL_EVENT_KEY_UP);
    EXPECT_TRUE(capture_->asked()) << "the window stays active: " << bound(fire);

    xdotool("keydown alt");
    take_until(SDL_EVENT_KEY_DOWN);
    // Hiding the window while Alt is held takes the focus away. SDL then releases the held keys by
    // itself, and the capture must not take this release of Alt for an answer.
    SDL_HideWindow(window.get());
    take_until(SDL_EVENT_WINDOW_FOCUS_LOST);
    EXPECT_TRUE(capture_->asked()) << "it does not: " << bound(fire);
    xdotool("keyup alt");
    SDL_ShowWindow(window.get());
    take_until(SDL_EVENT_WINDOW_FOCUS_GAINED);

    // The counterpart to both cases above: Alt pressed and released alone does bind. Without this,
    // the test would also pass if Alt could not be bound at all.
    xdotool("key alt");
    take_until(SDL_EVENT_KEY_UP);
    EXPECT_FALSE(capture_->asked());
    EXPECT_THAT(bound(fire), testing::EndsWith("key:Left Alt"));
}

TEST_F(BindingsTest, AButtonThatIsPressedTwiceAnswersOnce) {
    VirtualDevice& pad = devices_.emplace_back(usual_pad);
    VirtualDevice& joystick = devices_.emplace_back(big_joystick);
    handle_events();
    const auto use = [&](VirtualDevice& device, int button) {
        for (const bool down : {true, false}) change_device([&] { device.button(button, down); });
    };
    const std::function<void(bool)> presses[] = {
        [&](bool other) { tap(other ? SDLK_Y : SDLK_X); },
        [&](bool other) { use(pad, other ? SDL_GAMEPAD_BUTTON_EAST : SDL_GAMEPAD_BUTTON_SOUTH); },
        [&](bool other) { use(joystick, other ? 1 : 0); }};
    for (const auto& press_button : presses) {
        // From here on, take() stamps the events with this time, so the test decides how far apart
        // two presses are. The press and release of one use have the same time.
        now_ = 10 * second;
        capture_->start_capture_of_all({fire, gear_2, fire, gear_2}, *now_);
        press_button(false);
        *now_ += second / 4;
        press_button(false);
        // The same button again after a quarter of a second counts as the same answer. A different
        // button counts at once, without any waiting, which takes the number from 1 to 2.
        EXPECT_EQ(capture_->number(), 1u);
        press_button(true);
        EXPECT_EQ(capture_->number(), 2u);
        *now_ += second;
        press_button(true);
        // After a full second the same button is a new answer. The capture must have gone beyond
        // number 2 or have ended.
        EXPECT_FALSE(capture_->number() == 2 && capture_->asked());
        capture_->stop();
    }
}

// After the last control is bound, the focus is on "Map all". A quick second press must not choose it.
TEST_F(BindingsTest, TheLastAnswersSecondPressIsNotTheMenus) {
    VirtualDevice& pad = devices_.emplace_back(usual_pad);
    handle_events();
    for (SDL_Event event :
         {key_event(SDLK_RETURN, true), pad_event(pad.id(), SDL_GAMEPAD_BUTTON_SOUTH, true)}) {
        event.common.timestamp = 10 * second;
        // The event goes straight to the capture, because take() would leave it out when nothing
        // is asked. The result tells whether the capture used the event up: false leaves it to the
        // menu, as here, before any capture.
        EXPECT_FALSE(capture_->handle_event(event));
        start_capture({fire});
        EXPECT_TRUE(capture_->handle_event(event));
        EXPECT_FALSE(capture_->asked());
        event.common.timestamp += second / 4;
        // The capture is over, but a press of the same button a quarter of a second later still
        // belongs to it. One more second later, the press is the menu's again.
        EXPECT_TRUE(capture_->handle_event(event));
        event.common.timestamp += second;
        EXPECT_FALSE(capture_->handle_event(event));
    }
}

TEST_F(BindingsTest, ASlantedPushOfADPadAnswersOnce) {
    VirtualDevice& pad = devices_.emplace_back(usual_pad);
    VirtualDevice& other_pad = devices_.emplace_back(usual_pad);
    VirtualDevice& joystick = devices_.emplace_back(big_joystick);
    handle_events();
    constexpr std::pair<uint8_t, int> pad_buttons[] = {{SDL_HAT_UP, SDL_GAMEPAD_BUTTON_DPAD_UP},
                                                       {SDL_HAT_RIGHT, SDL_GAMEPAD_BUTTON_DPAD_RIGHT},
                                                       {SDL_HAT_DOWN, SDL_GAMEPAD_BUTTON_DPAD_DOWN},
                                                       {SDL_HAT_LEFT, SDL_GAMEPAD_BUTTON_DPAD_LEFT}};
    // Both buttons are held before the capture begins and stay held throughout. Neither the other
    // pad's direction nor this pad's shoulder button may keep the capture from noticing that the
    // d-pad has been released.
    other_pad.button(SDL_GAMEPAD_BUTTON_DPAD_DOWN, true);
    pad.button(SDL_GAMEPAD_BUTTON_LEFT_SHOULDER, true);
    handle_events();
    for (VirtualDevice* const device : {&pad, &joystick}) {
        const bool is_pad = device == &pad;
        const auto push = [&](std::initializer_list<uint8_t> ways) {
            for (const uint8_t way : ways) {
                change_device([&] {
                    if (!is_pad) return device->hat(0, way);
                    // A hat reports one value for all directions, but a pad has four buttons. `way
                    // & bit` presses those whose bit is set and releases the rest, so the same
                    // list of directions works for both.
                    for (const auto& [bit, button] : pad_buttons) device->button(button, way & bit);
                });
            }
        };
        choices_.change({{"controls.drive", "fire", ""}, {"controls.drive", "gear_2", ""}});
        controls_->reload();
        capture_->start_capture_of_all({fire, gear_2, aim}, 0);
        // The thumb rolls from up over right to right-down. Only the first direction may answer:
        // if each new one counted, `right` would be bound to gear_2 before the d-pad is back in
        // the middle.
        push({SDL_HAT_UP, SDL_HAT_RIGHTUP, SDL_HAT_RIGHT, SDL_HAT_RIGHTDOWN, SDL_HAT_CENTERED});
        EXPECT_EQ(capture_->asked(), gear_2);
        // A hat can jump straight to a slanted value, which names no single direction and so binds
        // nothing. A pad sends two button events instead, and the first of them would already be
        // an answer, so this step is left out for it.
        if (!is_pad) push({SDL_HAT_LEFTDOWN, SDL_HAT_CENTERED});
        EXPECT_EQ(capture_->asked(), gear_2);
        push({SDL_HAT_LEFT, SDL_HAT_LEFTUP, SDL_HAT_CENTERED});
        EXPECT_EQ(capture_->asked(), aim);
        EXPECT_EQ(bound(fire) + " " + bound(gear_2),
                  is_pad ? "pad:dpup pad:dpleft" : "joy:hat0_up joy:hat0_left");
    }
}

// --- Analog controls

TEST_F(BindingsTest, KeysSteerBothWays) {
    play_with(DeviceKind::Keyboard);
    start_capture({steer, gas, fire});
    // With the keyboard, an analog control needs more than one key. `steer` takes A for its first
    // list and D for its second, `gas` needs only W for its second list, and S is left for `fire`.
    for (const SDL_Keycode key : {SDLK_A, SDLK_D, SDLK_W, SDLK_S}) tap(key);
    EXPECT_EQ(bound({1, FirstList}) + bound({1, SecondList}) + bound({2, SecondList}) + bound(fire),
              "key:Akey:Dkey:Wpad:a, mouse:left, key:S");
}

TEST_F(BindingsTest, AnAxisCountsOnlyFromItsRest) {
    VirtualDevice& pad = devices_.emplace_back(usual_pad);
    handle_events();
    // The stick has just moved the menu's focus to this control, and is still pushed.
    change_device([&] { pad.axis(SDL_GAMEPAD_AXIS_LEFTY, 32767); });
    start_capture({steer, gas, fire});
    // The stick has moved a little but has not been released since the capture began. It must come
    // back to the middle before a push of it counts.
    change_device([&] { pad.axis(SDL_GAMEPAD_AXIS_LEFTY, 30000); });
    EXPECT_EQ(*capture_->asked(), steer);
    change_device([&] { pad.axis(SDL_GAMEPAD_AXIS_LEFTY, 0); });
    change_device([&] { pad.axis(SDL_GAMEPAD_AXIS_LEFTX, -32768); });
    EXPECT_THAT(bound(steer), testing::EndsWith("pad:leftx"));
    change_device([&] { pad.axis(SDL_GAMEPAD_AXIS_LEFTX, -30000); });  // the stick has not been released yet
    EXPECT_EQ(*capture_->asked(), gas);
    // Forward is the negative end of the axis. The binding is therefore inverted, so that pushing
    // forward gives more gas.
    change_device([&] { pad.axis(SDL_GAMEPAD_AXIS_RIGHTY, -32768); });  // pushes the stick forward
    EXPECT_THAT(bound(gas), testing::EndsWith("pad:righty:invert"));
    EXPECT_TRUE(is_lit(gas));
    // `fire` is a switch, so it is bound to one direction, "+rightx". `gas` and `steer` were bound
    // to whole axes, without a sign.
    change_device([&] { pad.axis(SDL_GAMEPAD_AXIS_RIGHTX, 32767); });
    EXPECT_THAT(bound(fire), testing::EndsWith("pad:+rightx"));
}

TEST_F(BindingsTest, ADigitalJoysticksFirstPushCounts) {
    VirtualDevice& joystick = devices_.emplace_back(big_joystick);
    handle_events();
    start_capture({fire});
    change_device([&] { joystick.axis(0, -32768); });
    // The axis has reported nothing before this push, so its rest is not known when the push
    // arrives. Going back to 0 must not turn the answer into the opposite direction.
    change_device([&] { joystick.axis(0, 0); });
    EXPECT_THAT(bound(fire), testing::EndsWith("joy:-axis0"));
}

// Many devices report nothing until they are touched. Then they report all their axes at once.
TEST_F(BindingsTest, APedalsFirstReportIsItsRest) {
    VirtualDevice& wheel = devices_.emplace_back(big_joystick);
    for (const int axis : {1, 2}) wheel.axis(axis, -32768);
    handle_events();
    start_capture({fire});
    change_device([&] { wheel.axis(2, 32767); });
    // The first report of this axis during the capture says 32767, which is where this pedal
    // rests. The jump from -32768 looks like a full push but must not answer.
    ASSERT_TRUE(capture_->asked()) << bound(fire);
    for (const int value : {20000, 10000, -32768}) change_device([&] { wheel.axis(2, value); });
    EXPECT_THAT(bound(fire), testing::EndsWith("joy:-axis2"));
    change_device([&] { wheel.axis(2, 32767); });
    // The pedal is back at its rest, so the control must be dark. This would fail if the binding
    // had the wrong direction.
    EXPECT_FALSE(is_lit(fire));

    // Releasing a stick that was already pushed must not bind the opposite direction.
    start_capture({fire});
    for (const int value : {32767, 0}) change_device([&] { wheel.axis(1, value); });
    ASSERT_TRUE(capture_->asked()) << bound(fire);
    change_device([&] { wheel.axis(1, 32767); });
    EXPECT_THAT(bound(fire), testing::EndsWith("joy:+axis1"));
}

// Turning a wheel or pushing a stick binds a control. Moving it back must not bind the next control.
TEST_F(BindingsTest, AWheelOrStickIsMovedBothWaysForOneControl) {
    VirtualDevice& pad = devices_.emplace_back(usual_pad);
    VirtualDevice& stick = devices_.emplace_back(big_joystick);
    handle_events();
    for (VirtualDevice* const device : {&pad, &stick}) {
        const auto move = [&](int axis, std::initializer_list<int> ways) {
            for (const int way : ways) change_device([&] { device->axis(axis, way); });
        };
        play_with(device == &pad ? DeviceKind::Pad : DeviceKind::Joystick);
        capture_->start_capture_of_all({aim, steer, gas, fire}, 0);
        // Skips `aim`, so the first movement answers for `steer`.
        capture_->skip(0);
        // One turn to both ends and back, and then once more to the left, all belongs to `steer`.
        // If any part of it counted again, the capture would not be waiting for `gas`.
        move(0, {-32768, 32767, 0, -32768, 0});
        EXPECT_EQ(capture_->asked(), gas);
        move(1, {-32768, 0});  // two pedals may share an axis
        EXPECT_EQ(capture_->asked(), fire);
        move(1, {32767, 0});
        EXPECT_FALSE(capture_->asked());
        start_capture({gear_2});
        // In a new capture, the axis that steers may be used again. gear_2 is a switch, so it gets
        // only the direction that was pushed.
        move(0, {-32768, 0});
        EXPECT_FALSE(capture_->asked());
    }
    // Both rounds leave their bindings side by side. Binding the joystick in the second round must
    // not remove what the pad got in the first.
    EXPECT_EQ(bound(steer) + " " + bound(gear_2), "pad:leftx, joy:axis0 pad:-leftx, joy:-axis0");
}

// Pressing the same pedal several times must bind only one control.
TEST_F(BindingsTest, APedalAnswersOnce) {
    constexpr int rest = -32768, pressed = 32767;
    VirtualDevice& pad = devices_.emplace_back(usual_pad);
    VirtualDevice& pedals = devices_.emplace_back(pedals_alone);
    handle_events();
    for (VirtualDevice* const device : {&pad, &pedals}) {
        for (const int axis : {4, 5}) change_device([&] { device->axis(axis, rest); });
        const auto press = [&](int axis) {
            // A press passes through the middle on its way down and up, like a real pedal. The
            // stop at 300 on the way back must not look like the rest of a stick.
            for (const int way : {0, pressed, 300, rest}) change_device([&] { device->axis(axis, way); });
        };
        play_with(device == &pad ? DeviceKind::Pad : DeviceKind::Joystick);
        capture_->start_capture_of_all({gas, fire, gear_2}, 0);
        // The first press binds `gas`. The other two are the same pedal again, so `fire` is still
        // waiting until the pedal on axis 4 is pressed.
        for (int i = 0; i < 3; ++i) press(5);
        EXPECT_EQ(capture_->asked(), fire);
        press(4);
        EXPECT_EQ(capture_->asked(), gear_2);
        // "Map all" is waiting for gear_2, its last control. The first call skips this control, which ends
        // "Map all". The second call begins a new capture.
        start_capture({gear_2});
        start_capture({gear_2});
        press(5);  // in a new capture, the pedal for `gas` can be bound again
        EXPECT_FALSE(capture_->asked());
    }
    EXPECT_THAT(bound(gas), testing::EndsWith("pad:righttrigger, joy:axis5"));
    EXPECT_THAT(bound(fire), testing::EndsWith("pad:lefttrigger, joy:+axis4"));
    EXPECT_EQ(bound(gear_2), "pad:righttrigger, joy:+axis5");
}

TEST_F(BindingsTest, AWheelSteersWithAShortTurnAndAnswersForNoPedalOrButton) {
    VirtualDevice& wheel = devices_.emplace_back(known_wheel);
    devices_.emplace_back(known_wheel);  // player 2's wheel
    VirtualDevice& pedals = devices_.emplace_back(pedals_alone);
    handle_events();
    const auto move = [&](VirtualDevice& device, std::initializer_list<int> places) {
        for (const int place : places) change_device([&] { device.axis(0, place); });
    };
    move(pedals, {-32768});
    capture_->start_capture_of_all({gas, fire, steer, gear_2}, 0);
    // The wheel turns fully both ways while the capture asks for a pedal. A wheel that is known to
    // have its steering on this axis must not be bound to `gas`.
    move(wheel, {-32768, 0, 32767, 0});
    EXPECT_EQ(capture_->asked(), gas);
    // The small movement to -30000 is not enough. The full press binds `gas`, and the way back to
    // the rest does not answer for `fire`.
    move(pedals, {-30000, 32767, -32768});
    EXPECT_EQ(capture_->asked(), fire);
    move(wheel, {-20000, 0, 9000});
    EXPECT_EQ(capture_->asked(), fire);
    // `fire` takes the wheel's button after ignoring its turn. The wheel itself stays at 9000,
    // which is the position from which the next turn is measured.
    change_device([&] { wheel.button(1, true); });
    EXPECT_EQ(capture_->asked(), steer);
    move(wheel, {9100, 8900});  // the wheel stays turned
    EXPECT_EQ(capture_->asked(), steer);
    // For `steer`, a turn of 0x1000 from where the wheel stands is enough. The positions 9100 and
    // 8900 before it were only 100 away from 9000.
    move(wheel, {9000 + 0x1000});
    EXPECT_EQ(capture_->asked(), gear_2);
    move(wheel, {20000, 0, -20000, 0});
    EXPECT_EQ(capture_->asked(), gear_2);
    start_capture({fire});  // a new capture for this control alone
    // When `fire` is asked for alone, the wheel may answer, since the player has picked just this
    // control. But the short turn that suffices for steering does not; it takes a clear turn to
    // -20000.
    move(wheel, {-0x1000, 0});
    EXPECT_TRUE(capture_->asked());
    move(wheel, {-20000, 0});
    EXPECT_FALSE(capture_->asked());
    // The pedals are a different device than the wheel, so their binding names the device after
    // "joy@". The bindings of the wheel do not need this.
    EXPECT_THAT(bound(gas), testing::ContainsRegex(", joy@.*:axis0$"));
    EXPECT_THAT(bound(steer), testing::EndsWith(", joy:axis0"));
    EXPECT_THAT(bound(fire), testing::EndsWith(", joy:-axis0"));
}

// Only a push during the capture binds a control. It makes no difference what the device reported before, or
// in how many steps the axis moves.
TEST_F(BindingsTest, OnlyAPushIsAnAnswer) {
    constexpr int low = -32768, high = 32767;
    const VirtualDevice::Kind unknown = {.name = "Pedals", .type = SDL_JOYSTICK_TYPE_UNKNOWN, .axes = 4};
    const VirtualDevice::Kind wheel = {.name = "Wheel", .type = SDL_JOYSTICK_TYPE_WHEEL, .axes = 4};
    // Each case is one axis with its history. `answers` lists what `gas` got and then what `fire`
    // got, if anything. So "axis1:invert +axis1" means two answers, and a single name means that
    // the way back or a second press did not bind `fire`.
    const struct {
        const char* what;
        const VirtualDevice::Kind& kind;
        int axis;
        // The positions that the axis reports. `before_opening` means before Ivra opens the device.
        std::vector<int> before_opening, before_capture, during_capture;
        const char* answers;
        bool is_next_game = false;
    } cases[] = {
        {"a pedal", unknown, 2, {low}, {high}, {low, 0, high}, "axis2:invert"},
        {"pressed in two steps", unknown, 2, {low}, {high}, {0, low, 300, high}, "axis2:invert"},
        {"in more steps", unknown, 2, {low}, {high}, {16384, 0, -16384, low, 300, high}, "axis2:invert"},
        {"pressed slowly", unknown, 2, {low}, {}, {-30000, -13600, -13700, -13600, high, low}, "axis2"},
        {"pressed quickly", wheel, 2, {}, {}, {-25500, -18200, -10900, -3600, 3600, high, 0, low}, "axis2"},
        {"pressed twice", unknown, 2, {low}, {high}, {low, high, low, high}, "axis2:invert"},
        {"held down", unknown, 2, {low}, {high, low}, {-32000, 0, high, low, high}, "axis2:invert", true},
        {"a wheel's", wheel, 2, {low}, {high}, {0, low, 300, high}, "axis2:invert"},
        {"a known one's", known_wheel, 2, {low}, {}, {high, 0, low, 0, high}, "axis2:invert"},
        {"two on one axis", unknown, 1, {}, {}, {low, 0, high, 0}, "axis1:invert +axis1"},
        {"two of a wheel", wheel, 1, {}, {300, 0}, {low, 0, high, 0}, "axis1:invert +axis1"},
        {"which tells them late", wheel, 1, {}, {}, {low, 0, low, 0, high}, "axis1:invert +axis1"},
        {"a stick", unknown, 0, {}, {300, 0}, {high, 0, low, 0}, "axis0 -axis0"},
        {"held as it was found", unknown, 0, {low}, {high}, {0, high, 0, low}, "axis0 -axis0"},
        {"and pushed back", unknown, 0, {low}, {high}, {0, low, 0, high}, "axis0:invert +axis0"},
        {"half-way, and let go slowly", wheel, 2, {}, {-17000, -9000, 0}, {high, 0, low, 0}, "axis2 -axis2"},
        {"a wheel that was left turned", known_wheel, 0, {low}, {}, {-30000, -9000, 0}, ""},
    };
    for (const auto& test : cases) {
        SCOPED_TRACE(test.what);
        choices_.change({{"controls.drive", "gas", ""}, {"controls.drive", "fire", ""}});
        controls_->reload();
        VirtualDevice device(test.kind);
        // These values are set before the first handle_events(), so they are the state in which
        // Ivra finds the device and not movements that it sees.
        for (const int value : test.before_opening) device.axis(test.axis, value);
        handle_events();
        const auto move = [&](const std::vector<int>& values) {
            for (const int value : values) change_device([&] { device.axis(test.axis, value); });
        };
        move(test.before_capture);
        // Builds the controls anew while the device and `gamepads_` stay, as when the player goes
        // on to another game. What was already learned about the axis must not be lost by this.
        if (test.is_next_game)
            controls_.emplace(keyboard_, gamepads_, game_, settings_, open_wheel_motor, find_pointers_);
        // Asks for a second control so that one answer too many becomes visible. With `gas` alone,
        // the capture would end at the first answer and hide it.
        start_capture({gas, fire});
        move(test.during_capture);
        std::string answers = bound(gas);
        if (!bound(fire).empty()) answers += " " + bound(fire);
        // Removes the prefix from each binding, so "joy:axis2:invert" is compared as
        // "axis2:invert".
        for (size_t at; (at = answers.find("joy:")) != answers.npos;) answers.erase(at, 4);
        EXPECT_EQ(answers, test.answers);
        capture_->stop();
        // The next case must find only its own device.
        change_device([&] { device.unplug(); });
    }
}

// --- "Map all", which asks for all controls in turn

TEST_F(BindingsTest, EachOfAllHasItsTime) {
    capture_->start_capture_of_all({fire, steer, gear_2}, 0);
    // Five seconds without an answer are not yet too long, so X still answers for `fire`.
    capture_->look(5 * second);
    tap(SDLK_X);
    EXPECT_EQ(*capture_->asked(), steer);
    SDL_Event event = key_event(SDLK_A, true);
    event.key.timestamp = 6 * second;
    take(event);
    EXPECT_EQ(*capture_->asked(), (BindingPlace{1, SecondList}));
    // Now the time is over. `steer` had its first key but not its second, and the capture goes on
    // to the next control instead of waiting for the missing key.
    capture_->look(100 * second);
    EXPECT_EQ(*capture_->asked(), gear_2);
    // `steer` asked for two keys but counts as one control. `fire` is number 0, `steer` 1 and
    // gear_2 number 2.
    EXPECT_EQ(capture_->number(), 2u);
    start_capture({gear_2});  // skips gear_2, because "Map all" is already waiting for it
    EXPECT_FALSE(capture_->asks_for_all());
    // The key that was given before the time ran out is kept, although its partner is missing.
    EXPECT_EQ(bound({1, FirstList}), "key:A");
}

// Every movement gives the player more time, up to a limit. Otherwise, the time could run out during a slow
// push, and the rest of the push would bind the next control.
TEST_F(BindingsTest, WhatMovesGetsMoreTimeButNotForever) {
    VirtualDevice& wheel = devices_.emplace_back(known_wheel);
    handle_events();
    now_ = 100 * second;
    const auto move = [&](int axis, int value) {
        change_device([&] { wheel.axis(axis, value); });
        capture_->look(*now_);
    };
    capture_->start_capture_of_all({gas, fire}, *now_);
    // Moves the pedal from 32767 to 16379 in five reports, five seconds apart. Each step is just
    // over 0x1000. Together they are a quarter of the axis, and only this must bind `gas`, after
    // 25 seconds of waiting.
    for (int value = 32767; value > 15000; value -= 0x1001) {
        *now_ += 5 * second;
        move(2, value);
    }
    EXPECT_EQ(capture_->asked(), fire);
    EXPECT_THAT(bound(gas), testing::EndsWith("joy:axis2:invert"));

    // This axis swings between 0 and 0x1800, enough to count as movement but too little for an
    // answer. `fire` is still asked for after 29 seconds, and the movement in the thirtieth no
    // longer helps.
    for (int i = 0; i < 29; ++i) {
        *now_ += second;
        move(1, i % 2 * 0x1800);  // nothing is connected to this axis
    }
    EXPECT_EQ(capture_->asked(), fire);
    *now_ += second;
    move(1, 0x1800);
    EXPECT_FALSE(capture_->asked());
}

TEST_F(BindingsTest, AFootMayRestOnThePedal) {
    VirtualDevice& wheel = devices_.emplace_back(known_wheel);  // its pedals rest at the high end
    handle_events();
    const auto move = [&](std::initializer_list<int> places) {
        for (const int place : places) change_device([&] { wheel.axis(2, place); });
    };
    // The pedal goes from near its rest to 5000 before the capture starts. This half-pressed
    // position is now what a push has to be measured from.
    move({30000, 5000});
    capture_->start_capture_of_all({gas, fire}, 0);
    move({7000, 3000, 9000, 4000});  // the pedal trembles
    EXPECT_EQ(capture_->asked(), gas);
    // The foot presses down from about 5000 to -30000, which binds `gas`. Letting the pedal return
    // to 5000 must not answer for `fire`.
    move({-10000, -30000, 5000});
    EXPECT_EQ(capture_->asked(), fire);
    EXPECT_THAT(bound(gas), testing::EndsWith("joy:axis2:invert"));
}

// When Ivra starts, the wheel is not in the middle, and a foot rests on the pedal. Even then, the wheel must
// not be bound to `gas`.
TEST_F(BindingsTest, AWheelMayBeFoundTurnedAndItsPedalUnderAFoot) {
    VirtualDevice& wheel = devices_.emplace_back(VirtualDevice::Kind{
        .name = "Wheel", .type = SDL_JOYSTICK_TYPE_WHEEL, .vendor = 0x1234, .product = 1, .axes = 4});
    wheel.axis(0, 20000);
    wheel.axis(2, -18000);
    for (SDL_Event event; SDL_PollEvent(&event);) {  // drops these events, because Ivra has not started yet
    }
    // The new controls get no events about the earlier movements, so they have to work with the
    // positions in which they find the axes.
    controls_.emplace(keyboard_, gamepads_, game_, settings_, open_wheel_motor, find_pointers_);
    const auto move = [&](int axis, std::initializer_list<int> places) {
        for (const int place : places) change_device([&] { wheel.axis(axis, place); });
    };
    capture_->start_capture_of_all({gas, steer, fire}, 0);
    // The wheel passes far to both sides of where it was found. Even such a turn must not be taken
    // for a pedal.
    move(0, {21000, 5000, -20000, 21000});
    EXPECT_EQ(capture_->asked(), gas);
    // The foot presses from -18000 up to 30000 and then lets go completely, to -32768. The end
    // lies below the position that was found at the start, and this must neither reverse the
    // binding nor answer for `steer`.
    move(2, {-17000, -9000, 0, 3000, 9000, 30000, 0, -18000, -32768});
    EXPECT_EQ(capture_->asked(), steer);
    // From 21000, this is a turn of 5000, a little more than the 0x1000 that `steer` needs.
    move(0, {26000});
    EXPECT_EQ(capture_->asked(), fire);
    EXPECT_THAT(bound(gas), testing::EndsWith("joy:axis2"));
    EXPECT_THAT(bound(steer), testing::EndsWith("joy:axis0"));
}

// Until a wheel without buttons moves, it could also be pedals. Then the player seems to use the pad.
TEST_F(BindingsTest, AWheelWithoutButtonsAnswersWithItsFirstTurn) {
    devices_.emplace_back(usual_pad);
    VirtualDevice& wheel = devices_.emplace_back(VirtualDevice::Kind{
        .name = "Wheel", .type = SDL_JOYSTICK_TYPE_WHEEL, .vendor = 0x1234, .axes = 1, .buttons = 0});
    handle_events();
    players_->look();
    EXPECT_EQ((*players_)[0].plays_with, DeviceKind::Pad);
    choices_.change({{"controls.drive", "steer", ""}});
    capture_->start_capture_of_all({steer, fire}, 0);
    // From the first position, 1000, the wheel has turned 5000 at the last step. That is enough to
    // bind `steer`.
    for (const int place : {1000, 3000, 6000}) change_device([&] { wheel.axis(0, place); });
    EXPECT_EQ(capture_->asked(), fire);
    EXPECT_EQ(bound(steer), "joy:axis0");
    // The turn has shown that this is a wheel, and the player now counts as one who plays with it
    // instead of the pad.
    EXPECT_EQ((*players_)[0].plays_with, DeviceKind::Joystick);
}

// A wheel without buttons that stands at its end when Ivra starts looks like pedals, which don't steer the
// car of a player with a pad.
TEST_F(BindingsTest, AWheelThatLooksLikePedalsSteersIfThePlayerBindsIt) {
    devices_.emplace_back(usual_pad);
    VirtualDevice& wheel = devices_.emplace_back(VirtualDevice::Kind{
        .name = "Wheel", .type = SDL_JOYSTICK_TYPE_WHEEL, .vendor = 0x1234, .axes = 1, .buttons = 0});
    wheel.axis(0, -32768);
    handle_events();
    choices_.change({{"controls.drive", "steer", ""}});
    capture_->start_capture({steer}, 0);
    // The wheel turns from one end almost to the other, and stays at 31000. The axis must still be
    // off its middle when is_lit() looks at it below.
    for (int place = -32000; place < 32000; place += 1000) change_device([&] { wheel.axis(0, place); });
    EXPECT_EQ((*players_)[0].plays_with, DeviceKind::Pad);
    // The player still counts as playing with the pad, but has bound this axis by hand. The
    // binding must work even so.
    EXPECT_TRUE(is_lit(steer)) << bound(steer);
}

TEST_F(BindingsTest, ALongPressOfThePadsOwnButtonSkips) {
    VirtualDevice& pad = devices_.emplace_back(usual_pad);
    handle_events();
    const auto button = [&](bool down, uint64_t time) {
        SDL_Event event = pad_event(pad.id(), SDL_GAMEPAD_BUTTON_SOUTH, down);
        event.gbutton.timestamp = time;
        take(event);
    };
    const std::string before = bound(fire);
    capture_->start_capture_of_all({fire, steer, gas}, 0);
    button(true, second);
    // The button has been held for half a second, and the result is 0.5. At a full second, look()
    // skips the control.
    EXPECT_DOUBLE_EQ(capture_->skip_held(second * 3 / 2), 0.5);
    // The press has not bound anything yet. In a capture of all controls, this button answers only
    // when it is released, because it could still become a long press.
    EXPECT_EQ(*capture_->asked(), fire);
    capture_->look(second * 2);
    EXPECT_EQ(*capture_->asked(), steer);
    // The release of the long press must not answer for `steer`, which came up while the button
    // was held.
    button(false, second * 3);
    EXPECT_EQ(*capture_->asked(), steer);
    EXPECT_EQ(bound(fire), before);
    button(true, second * 3);
    button(false, second * 3);
    // A short press is an ordinary answer again. It takes the first list of `steer`, so the
    // capture now asks for the second.
    EXPECT_EQ(*capture_->asked(), (BindingPlace{1, SecondList}));
}

TEST_F(BindingsTest, AnotherGameOrDeviceEndsTheAsking) {
    const auto ask = [&] { capture_->start_capture_of_all({fire, steer}, 0); };
    ask();
    tap(SDLK_ESCAPE);
    EXPECT_FALSE(capture_->asked());
    ask();
    edited_->choose(1);
    // The capture was started for "drive". With another game chosen, X must end it and not be
    // bound there, which the check for an empty "controls.other" confirms.
    tap(SDLK_X);
    EXPECT_FALSE(capture_->asked());
    EXPECT_EQ(settings_.section("controls.other"), SettingPairs());
    edited_->choose(0);

    VirtualDevice& pad = devices_.emplace_back(usual_pad);
    handle_events();
    ask();
    change_device([&] { pad.unplug(); });
    // No event of the pad answers the capture here. look() is what has to notice that a device is
    // gone.
    capture_->look(0);
    EXPECT_FALSE(capture_->asked());
}

// --- Edits

TEST_F(BindingsTest, AfterManyEditsTheFileSaysWhatHolds) {
    // The fixed seed makes each run perform the same edits, so a failure can be repeated.
    std::mt19937 random(1);
    const auto number = [&](size_t below) { return random() % below; };
    const std::vector<const char*> inputs = {
        "key:X",       "key:Comma",  "pad:a",    "pad:guide+b", "mouse:off",       "joy:button7",
        "joy:hat0_up", "pad:+lefty", "key:Ctrl", "mouse:left",  "joy:paddle_left", "pad:lefttrigger"};
    for (int edit = 0; edit < 1000; ++edit) {
        const size_t control = number(editor_->table().size());
        const BoundControl& bound = editor_->table()[control];
        const BindingPlace place = {control, number(bound.lists.size())};
        const auto binding = parse_binding(inputs[number(inputs.size())]);
        // The main list of an analog control is for axes, and the inputs above are bound as
        // switches. So bind() is left out for that list, while clearing and restoring defaults are
        // tried on it too.
        const bool is_switch = bound.control.kind != ControlKind::Analog || place.list != MainList;
        switch (number(20)) {
            case 0: editor_->clear_all(number(2), 0); break;
            case 1: editor_->set_defaults(number(2)); break;
            case 2: editor_->undo(); break;
            case 3: editor_->clear(place, {Kind::Key, Kind::Mouse}); break;
            case 4: editor_->set_default(place, {Kind::Pad}); break;
            // Fifteen of the twenty numbers lead here, so there are far more bindings than
            // clearings, and the clearings have something to remove.
            default:
                if (binding && is_switch && works_as_switch(*binding)) editor_->bind(place, *binding);
        }
    }
    const TemporaryFolder folder;
    ASSERT_TRUE(settings_.write(folder / "ivra.ini"));
    Settings read;
    ASSERT_TRUE(read.load(folder / "ivra.ini"));
    // Loads the bindings from the written file alone. They must equal the editor's table list by
    // list, which fails if an edit changed the table but not the settings, or the reverse.
    const BindingTable again = load_controls(game_.controls, read, "drive");
    ASSERT_EQ(again.size(), editor_->table().size());
    for (size_t i = 0; i < again.size(); ++i) EXPECT_EQ(again[i].lists, editor_->table()[i].lists) << i;
}

TEST_F(BindingsTest, ClearingAllCanBeTakenBack) {
    // The lines are deliberately uneven: one has an empty key and one is empty altogether. Undoing
    // must bring back exactly these texts, not just bindings that mean the same.
    const SettingPairs before = {{"fire", "key:X"}, {"steer", "pad:leftx, key:"}, {"coin1", ""}};
    settings_.sections["controls.drive"] = before;
    choices_.change({{"menu", "classic", "on"}});
    const auto lines = [&] { return settings_.section("controls.drive"); };
    editor_->clear_all(0, 0);
    EXPECT_EQ(bound(fire) + bound(steer) + bound({2, SecondList}), "");
    EXPECT_NE(bound({5}), "") << "player 2 keeps theirs";
    EXPECT_FALSE(editor_->can_undo(5 * second));
    // The player wants to click "Undo", but the button has just changed back to "Clear all". So everything is
    // cleared a second time. "Undo" must still restore the original bindings.
    editor_->clear_all(0, 6 * second);
    EXPECT_TRUE(editor_->can_undo(7 * second));
    editor_->undo();
    EXPECT_THAT(lines(), testing::UnorderedElementsAreArray(before));

    editor_->clear_all(0, 0);
    editor_->bind(fire, *parse_binding("key:Y"));
    // The new binding is an edit made after clearing. Undoing now would throw it away, so it is no
    // longer offered.
    EXPECT_FALSE(editor_->can_undo(0));
    editor_->set_defaults(0);
    // Defaults are kept as missing lines. After set_defaults(), the section must be empty instead
    // of listing the default bindings.
    EXPECT_THAT(lines(), ElementsAre());
}

TEST_F(BindingsTest, AJoystickKeepsWhatAnotherOnePlays) {
    const std::string one = "joy@" + std::string(32, '1'), other = "joy@" + std::string(32, '2');
    choices_.change({{"controls.drive", "fire", "key:X, " + one + ":button1"}});
    editor_->bind(fire, *parse_binding(other + ":button2"));
    // This joystick already has button 1 here, which button 3 replaces. The binding of the other
    // joystick and the key stay, because a new binding takes the place only of one from the same
    // device.
    editor_->bind(fire, *parse_binding(one + ":button3"));
    EXPECT_EQ(bound(fire), "key:X, " + other + ":button2, " + one + ":button3");
}

// The system may list the joysticks in a different order at the next start.
TEST_F(BindingsTest, TheJoystickThatWasBoundStaysThePlayersOwn) {
    constexpr SDL_JoystickType stick = SDL_JOYSTICK_TYPE_FLIGHT_STICK, wheel = SDL_JOYSTICK_TYPE_WHEEL;
    const struct {
        const char* what;
        size_t game;
        SDL_JoystickType type;
        bool is_chosen, stays;
    } cases[] = {{"a stick", 1, stick, false, true},
                 {"a wheel", 0, wheel, false, true},
                 {"a stick, where a wheel may yet come", 0, stick, false, false},
                 {"in place of the chosen one, which is not there", 1, stick, true, false}};
    for (const auto& [what, game, type, is_chosen, stays] : cases) {
        SCOPED_TRACE(what);
        edited_->choose(game);
        const std::string section = "players." + edited_->game().name;
        // An identifier that matches neither of the two devices below, so the chosen joystick
        // counts as absent.
        const std::string absent = std::string(32, '9') + " Stick";
        choices_.change({{section, "joy1", is_chosen ? std::optional(absent) : std::nullopt}});
        const VirtualDevice::Kind kind = {.name = "One", .type = type, .vendor = 0x1234, .product = 1};
        std::optional<VirtualDevice> one(kind);
        const VirtualDevice other({.name = "Other", .type = type, .vendor = 0x1234, .product = 2});
        handle_events();
        start_capture({fire});
        change_device([&] { one->button(3, true); });
        EXPECT_THAT(bound(fire), testing::EndsWith("joy:button3"));
        // One line is expected if the player had chosen a joystick, or if binding has just written
        // the choice. Otherwise the section must remain empty.
        EXPECT_EQ(settings_.section(section).size(), is_chosen || stays ? 1u : 0u);

        one.reset();
        // Plugs the first joystick in again after the other one, so SDL now lists them in the
        // reverse order. Picking the first in the list would then give the wrong one.
        one.emplace(kind);
        handle_events();
        gamepads_.joysticks = {};  // as if Ivra had just been started
        const PlayerIds next_start = controls_->devices().joysticks_in(
            edited_->game(), player_settings(settings_, edited_->game().name));
        // If `stays` is false, the bound joystick must not have become the player's own: either a
        // wheel is still preferred, or the absent one remains the player's choice.
        EXPECT_EQ(next_start[0] == one->id(), stays);
    }
}

// --- What the page lists

TEST_F(BindingsTest, RowsAreWhatTheDeviceCanPlay) {
    // Without a device, the steering is shown as one row for each direction, as keys need it. A
    // pad brings the single row "STEER" back and makes the two directions optional.
    EXPECT_EQ(labels(0),
              "Fire,STEER LEFT,STEER RIGHT,GAS,Aim,Aim LEFT?,Aim RIGHT?,GEAR UP,GEAR DOWN,GEAR N,GEAR 1,"
              "GEAR 2,COIN,SERVICE,TEST,");
    EXPECT_EQ(labels(1), "2P Fire,COIN,SERVICE,");
    devices_.emplace_back(usual_pad);
    handle_events();
    EXPECT_THAT(labels(0), testing::StartsWith("Fire,STEER,STEER LEFT?,STEER RIGHT?,GAS,GAS (button)?,Aim,"));
    edited_->choose(1);
    EXPECT_EQ(labels(0), "Fire,COIN,SERVICE,TEST,");
}

TEST_F(BindingsTest, OnlyAKnownWheelHasAGasPedal) {
    const auto gas_pedal = [&](uint16_t vendor, uint16_t product) {
        // The wheel exists only during this call, so the second call does not find the first
        // wheel.
        const VirtualDevice wheel({.name = "Wheel",
                                   .type = SDL_JOYSTICK_TYPE_WHEEL,
                                   .vendor = vendor,
                                   .product = product,
                                   .axes = 4});
        handle_events();
        players_->look();
        test_.look(editor_->table(), *players_);
        const ControlRows rows = control_rows(editor_->table(), 0, (*players_)[0], test_);
        return bindings_label(*std::ranges::find(rows, gas, &ControlRow::place), {}, {});
    };
    EXPECT_EQ(gas_pedal(0x046d, 0xc24f), "Gas");
    // The axis layout of this wheel is not known, so no pedal is claimed for it and the row stays
    // without a binding.
    EXPECT_EQ(gas_pedal(0x1234, 0x5678), "-");
}

TEST_F(BindingsTest, ALeverStaysWhereItWasPut) {
    choices_.change({{"controls.drive", "gear_2", "key:X"}});
    EXPECT_FALSE(is_lit(gear_2));
    press(SDLK_X);
    EXPECT_TRUE(is_lit(gear_2));
    press(SDLK_X, false);
    EXPECT_FALSE(is_lit(gear_2));
    // Releasing the key darkens the row, but the lever itself remains in position 2. A key only
    // moves the lever; it doesn't hold it there.
    EXPECT_EQ(test_.values()[4].position, 2u);
}

TEST_F(BindingsTest, ALeverStandsAsInTheGameOrAsThePlayersOwn) {
    VirtualDevice& shifter = devices_.emplace_back(big_joystick);
    choices_.change({{"controls.drive", "gear_up", "key:U"}, {"controls.drive", "gear_1", "joy:button1"}});
    handle_events();
    controls_->reload();
    const auto position = [&] {
        players_->look();
        test_.look(editor_->table(), *players_);
        return test_.values()[4].position;
    };
    tap(SDLK_U);
    controls_->inputs();
    controls_->inputs();
    // The second tap moves the lever from position 1 to 2. Both taps are already over when
    // inputs() is called, and they must count all the same.
    tap(SDLK_U);
    controls_->inputs();
    controls_->reload();  // as if a binding had been changed
    // The new test starts with the lever positions of the game. Reloading the bindings must not
    // have put the lever back to 0.
    test_ = ControlTest(controls_->levers());
    EXPECT_EQ(position(), 2u);

    change_device([&] { shifter.button(1, true); });
    controls_->ignore_held();
    EXPECT_EQ(position(), 1u);
    change_device([&] { shifter.button(1, false); });
    // Here gear 1 is a button of a joystick, as on a real shifter. Its release means that the
    // lever has left the gear, so the position returns to 0, "N", unlike with a key.
    EXPECT_EQ(position(), 0u);
}

TEST(BindingNames, AreWhatStandsOnTheDevice) {
    const std::string guid(32, '1');
    const std::vector<ListedDevice> joysticks = {{{1, guid, "", "Stick"}, 0, {}, {}}};
    // The position in this list gives the number. The identifier stands at index 1, so its
    // bindings are marked with "②" instead of the device's name.
    const std::vector<std::string> numbered = {"", guid};
    const BindingNaming xbox = {.pad_kind = SDL_GAMEPAD_TYPE_XBOX360, .joysticks = joysticks};
    const BindingNaming in_list = {.joysticks = joysticks, .numbered = numbered};
    const auto label = [](const std::string& text, const BindingNaming& naming) {
        return binding_label(parse_binding(text).value(), naming);
    };
    EXPECT_EQ(label("pad:guide+a", xbox), "Guide + A");
    EXPECT_EQ(label("key:Return", xbox), "Enter");
    EXPECT_EQ(label("key:Left", xbox), "←");
    EXPECT_EQ(label("mouse:off", xbox), "Mouse off-screen");
    EXPECT_EQ(label("joy:-axis2", xbox), "Axis 2 −");
    EXPECT_EQ(label("joy@" + guid + ":button3", xbox), "Button 3 · Stick");
    // No listed joystick has this identifier, so the label says "unplugged" where the name would
    // stand.
    EXPECT_EQ(label("joy@" + std::string(32, '2') + ":hat0_up", xbox), "Hat 0 ↑ · unplugged");
    EXPECT_EQ(label("joy@" + guid + ":button3", in_list), "② Button 3");
    // Numbers are counted from 0, so 9 is the tenth, and this one is written in parentheses.
    EXPECT_EQ(circled_number(9), "(10)");

    EXPECT_EQ(joined_labels({"HORN"}), "HORN");
    // Two opposite arrows together mean the whole control, so they are dropped. Labels that share
    // their first word name it once, and labels with nothing in common are simply joined.
    EXPECT_EQ(joined_labels({"STEER ←", "STEER →"}), "STEER");
    EXPECT_EQ(joined_labels({"BRAKE LEFT", "BRAKE RIGHT"}), "BRAKE LEFT · RIGHT");
    EXPECT_EQ(joined_labels({"COIN", "START"}), "COIN · START");
}

}  // namespace
}  // namespace ivra
