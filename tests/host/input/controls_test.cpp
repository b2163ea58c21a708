/*
 * Feeds virtual pads, sticks, wheels, keys and mouse events into a Controls, and checks the
 * cabinet inputs, hotkeys, motor levels and player assignments that come out. A test fills
 * settings_, then play() builds a Controls from the fixture's keyboard, gamepad system, game and
 * settings. What a VirtualDevice does arrives through SDL's event queue, so it counts after the
 * next frame() or handle_events(); key() and direct handle_event() calls skip that queue. Calling
 * play() again stands for the next game: the Controls is new, while keyboard_, gamepads_ and the
 * plugged devices carry on.
 */
#include "host/input/controls.h"

#include <gmock/gmock.h>

#include <deque>

#include "host/input/devices/list.h"
#include "host/input/driving_board.h"
#include "host/input/driving_game.h"
#include "host/input/key_event.h"
#include "host/input/virtual_device.h"

namespace ivra {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

// Analog inputs span 16 bits. A steering axis is shifted by 0x8000, so -32768 gives 0, 0 gives
// rest and 32767 gives full.
constexpr int rest = 0x8000, full = 0xffff;

// Records the levels sent to a wheel's motor. `let_go_in_time` becomes false if the joystick is closed before
// its motor.
struct MotorLog {
    // Holds accepted levels only: a push that fails while `works` is false leaves no entry.
    std::vector<int> levels;
    bool works = true;
    // The constructor of LoggedMotor raises this and its destructor lowers it, so 0 means that no
    // motor is held any more.
    int open = 0;
    bool let_go_in_time = true;
};
// Keeps a reference to the log, so the log must outlive it. The fixture sees to that by declaring
// motor_ before controls_.
class LoggedMotor : public WheelMotor {
public:
    LoggedMotor(MotorLog& log, SDL_Joystick* wheel) : log_(log), wheel_(wheel) { ++log.open; }
    ~LoggedMotor() override {
        --log_.open;
        // SDL_GetJoystickID returns 0 for a joystick that is no longer open. The &= keeps an
        // earlier failure from being hidden by a later motor that is closed in time.
        log_.let_go_in_time &= SDL_GetJoystickID(wheel_) != 0;
    }
    bool push(int16_t level) override {
        if (log_.works) log_.levels.push_back(level);
        return log_.works;
    }

private:
    MotorLog& log_;
    SDL_Joystick* const wheel_;
};

// The order of the members matters: controls_ is declared last, so it is destroyed first, while
// the devices, the motor log and the settings still exist.
class ControlsTest : public testing::Test {
protected:
    // emplace() destroys the previous Controls before it builds the new one, so a second call ends
    // one game and starts the next. References to the old Controls are invalid afterwards.
    Controls& play() {
        controls_.emplace(keyboard_, gamepads_, game_, settings_, [&](SDL_Joystick* device) {
            return std::make_unique<LoggedMotor>(motor_, device);
        });
        return *controls_;
    }
    // Handles all waiting events, and returns the hotkeys that they triggered.
    std::vector<Hotkey> handle_events() {
        std::vector<Hotkey> hotkeys;
        // Drains the queue completely, so several changes made between two calls are handled
        // together. play() must have been called, since controls_ is empty before.
        for (SDL_Event event; SDL_PollEvent(&event);) {
            if (const auto hotkey = controls_->handle_event(event)) hotkeys.push_back(*hotkey);
        }
        return hotkeys;
    }
    // Drops the hotkeys that the waiting events trigger. A test that wants them calls
    // handle_events() itself first.
    CabinetInputs frame() {
        handle_events();
        return controls_->inputs();
    }
    // Reaches the Controls at once, ahead of any device events that are still waiting in SDL's
    // queue.
    std::optional<Hotkey> key(SDL_Keycode code, bool down, SDL_Keymod modifiers = 0,
                              SDL_Scancode place = SDL_SCANCODE_UNKNOWN) {
        return controls_->handle_event(key_event(code, down, modifiers, place));
    }
    VirtualDevice& plug(const VirtualDevice::Kind& kind) { return devices_.emplace_back(kind); }

    Game game_ = driving_game();
    Settings settings_;
    Keyboard keyboard_;
    GamepadSystem gamepads_;
    MotorLog motor_;
    // A deque, because plug() hands out references and emplace_back() on a deque leaves references
    // to earlier elements valid. A vector could move them.
    std::deque<VirtualDevice> devices_;
    // Optional, so that a test can reset() it before a device local to a loop goes out of scope.
    std::optional<Controls> controls_;
};

const VirtualDevice::Kind usual_pad = {.name = "Usual pad", .vendor = 0x045e, .product = 0x028e};
const VirtualDevice::Kind flight_stick = {
    .name = "Stick", .type = SDL_JOYSTICK_TYPE_FLIGHT_STICK, .axes = 3, .buttons = 12, .hats = 1};

VirtualDevice::Kind wheel(uint16_t vendor, uint16_t product) {
    // The values go by position: type, ids, 8 axes, 40 buttons and 1 hat. The tests steer with
    // axis 0 of such a wheel.
    return {"Wheel", SDL_JOYSTICK_TYPE_WHEEL, vendor, product, 8, 40, 1};
}

TEST_F(ControlsTest, UsualPadDrivesAtOnce) {
    play();
    VirtualDevice& pad = plug(usual_pad);
    const CabinetInputs untouched = frame();
    // Steering rests in the middle and gas at 0, but the brake runs the other way: released it
    // reads full, and pressed it goes down to 0.
    EXPECT_THAT(untouched.analog, ElementsAre(rest, 0, full, rest, rest, rest, rest, rest));

    pad.axis(SDL_GAMEPAD_AXIS_LEFTX, -32768);
    pad.axis(SDL_GAMEPAD_AXIS_RIGHT_TRIGGER, 32767);
    pad.button(SDL_GAMEPAD_BUTTON_SOUTH, true);
    pad.button(SDL_GAMEPAD_BUTTON_BACK, true);
    CabinetInputs inputs = frame();
    EXPECT_EQ(inputs.analog[0], 0);
    EXPECT_EQ(inputs.analog[1], full);
    EXPECT_EQ(inputs.switches[0], fire_switch);
    EXPECT_TRUE(inputs.coins[0]);
    // The button is still held here, yet a coin counts for a single frame.
    EXPECT_FALSE(frame().coins[0]);

    pad.button(SDL_GAMEPAD_BUTTON_SOUTH, false);
    pad.button(SDL_GAMEPAD_BUTTON_START, true);
    pad.button(SDL_GAMEPAD_BUTTON_START, false);
    // Press and release were both handled before inputs() was read. The press must still show for
    // one frame, or a quick tap would be lost, and be gone in the next.
    EXPECT_EQ(frame().switches[0], start_switch) << "shorter than a frame";
    EXPECT_EQ(frame().switches[0], 0);
}

TEST_F(ControlsTest, EveryKnownWheelDrivesAtOnceEvenWithAFootOnItsGas) {
    // The axis of the gas pedal, its values when released and pressed, and the paddle that shifts up.
    const struct {
        uint16_t vendor, product;
        int gas, released, pressed, paddle;
    } wheels[] = {
        {0x046d, 0xc24f, 2, 32767, -32768, 4},  {0x046d, 0xc262, 1, 32767, -32768, 4},
        {0x046d, 0xc294, 1, 32767, -32768, 10}, {0x046d, 0xc272, 2, -32768, 32767, 4},
        {0x044f, 0xb696, 5, 32767, -32768, 1},  {0x346e, 0x0006, 2, -32768, 32767, 13},
    };
    for (const auto& known : wheels) {
        SCOPED_TRACE(testing::Message() << std::hex << known.vendor << ':' << known.product);
        VirtualDevice device(wheel(known.vendor, known.product));
        // The pedal is already down before the Controls exists, so taking the position found at
        // the start as its rest would turn the pedal round.
        device.axis(known.gas, known.pressed);
        play();
        frame();
        // A small move near the pressed end: from -32768 it goes to -28672, from 32767 to 28672.
        // Gas must stay 0 until a further move. Steering gets its first move here too, so that the
        // later one counts.
        device.axis(known.gas, known.pressed - known.pressed / 8);
        device.axis(0, 1000);
        EXPECT_EQ(frame().analog[1], 0) << "a first move only tells where it is";
        // Half the pressed value is three quarters of the whole travel: from 32767 down to -16384
        // is 49151 of 65535 steps, which is about 0xc000.
        device.axis(known.gas, known.pressed / 2);
        const int half = frame().analog[1];
        EXPECT_NEAR(half, 0xc000, 0x100);
        device.axis(known.gas, known.released);
        EXPECT_EQ(frame().analog[1], 0);

        device.axis(0, 16384);
        device.button(known.paddle, true);
        const CabinetInputs inputs = frame();
        // 16384 + 0x8000 is 0xc000.
        EXPECT_EQ(inputs.analog[0], 0xc000);
        EXPECT_EQ(inputs.switches[0], low_gear);
        // Closes the wheel before `device` is destroyed at the end of this round, and lets the
        // next wheel meet a fresh Controls.
        controls_.reset();
    }
}

TEST_F(ControlsTest, PedalsOfAnUnknownWheelRestWhereTheFirstGameFoundThem) {
    // `found` is the position before the game starts and `first` the first move after it;
    // `released` and `pressed` must then give 0 and full. Without invert, an axis found at either
    // end rests at that end. With invert, both ends lead to a rest at the high end. At 9000, near
    // neither end nor the middle, the binding decides: low end, or high end if inverted. Near the
    // middle, as with 100, the rest is there, and half the axis presses the pedal fully.
    const struct {
        const char* binding;
        int found, first, released, pressed;
    } cases[] = {
        {"joy:axis2", -32768, -30000, -32768, 32767},
        {"joy:axis2", 32767, 30000, 32767, -32768},
        {"joy:axis2:invert", 32767, 30000, 32767, -32768},
        {"joy:axis2:invert", -32768, -30000, 32767, -32768},
        {"joy:axis2", 9000, 12000, -32768, 32767},
        {"joy:axis2:invert", 9000, 12000, 32767, -32768},
        {"joy:axis2", 100, 12000, 100, 32767},
        {"joy:axis2:invert", -32768, 300, 300, -32768},
    };
    for (const auto& [binding, found, first, released, pressed] : cases) {
        SCOPED_TRACE(testing::Message() << binding << " is found at " << found);
        settings_.sections["controls.drive"] = {{"gas", binding}};
        VirtualDevice device(wheel(1, 1));
        device.axis(2, found);
        play();
        frame();
        device.axis(2, first);
        frame();
        // The second round checks that the rest learnt in the first game outlives its Controls.
        // Judged anew, the pressed pedal could be taken for a released one.
        for (const char* game : {"first", "next"}) {
            device.axis(2, released);
            EXPECT_EQ(frame().analog[1], 0) << game;
            device.axis(2, pressed);
            EXPECT_EQ(frame().analog[1], full) << game;
            play();  // the next game begins with the pedal pressed
            frame();
            // Moves the axis slightly so that it reports something in the new game while the pedal
            // is still nearly pressed.
            device.axis(2, pressed - pressed / 8);
            frame();
        }
        controls_.reset();
    }
}

TEST_F(ControlsTest, SticksAndButtonsPressPedalsFromTheirRest) {
    // One stick works both pedals: up, which is negative, is gas through the invert, and down is
    // brake. The brake can also come from the joystick.
    settings_.sections["controls.drive"] = {{"gas", "pad:righty:invert"}, {"brake", "pad:righty, joy:brake"}};
    VirtualDevice& pad = plug(usual_pad);
    VirtualDevice& buttons = plug(wheel(0x044f, 0xb65d));
    play();
    const auto pedals = [&](int stick) {
        pad.axis(SDL_GAMEPAD_AXIS_RIGHTY, stick);
        const CabinetInputs inputs = frame();
        return std::pair<int, int>(inputs.analog[1], inputs.analog[2]);
    };
    // A stick rests in its middle, so 0 must leave both pedals released: gas at 0, brake at full.
    // Treated like a pedal's whole travel, it would press both halfway.
    EXPECT_EQ(pedals(0), std::pair(0, full));
    EXPECT_EQ(pedals(-32768), std::pair(full, full));
    EXPECT_EQ(pedals(32767), std::pair(0, 0));
    EXPECT_EQ(pedals(0), std::pair(0, full));
    buttons.button(7, true);
    // Button 7 is this wheel's brake. It must press the pedal although the stick, the other
    // source, is at rest; 1 is allowed for rounding.
    EXPECT_LE(frame().analog[2], 1);
}

TEST_F(ControlsTest, WhileAnotherWindowIsActiveDevicesCanOnlyBeLetGo) {
    settings_.sections["controls.drive"] = {{"brake", "joy:axis1"}, {"view", "joy:button0"}};
    VirtualDevice& pad = plug(usual_pad);
    VirtualDevice& pedals = plug(flight_stick);
    // Passes the event straight to the Controls, so events still queued from devices are handled
    // after the change of focus.
    const auto window = [&](SDL_EventType what) {
        SDL_Event event{};
        event.type = what;
        controls_->handle_event(event);
    };
    // Puts the pedal at its low end before the game starts, so that this end is taken as its rest
    // and 32767 as fully pressed.
    pedals.axis(1, -32768);
    play();
    pedals.axis(1, -32000);
    frame();
    pedals.axis(1, 32767);
    pad.axis(SDL_GAMEPAD_AXIS_RIGHT_TRIGGER, 32767);
    pad.button(SDL_GAMEPAD_BUTTON_SOUTH, true);
    CabinetInputs inputs = frame();
    EXPECT_EQ(inputs.analog[1], full);
    EXPECT_LE(inputs.analog[2], 1);

    window(SDL_EVENT_WINDOW_FOCUS_LOST);
    // Losing the focus does not release anything by itself: what was held stays held until its
    // device lets go.
    EXPECT_EQ(frame().switches[0], fire_switch);
    pedals.axis(1, -32768);
    pad.axis(SDL_GAMEPAD_AXIS_RIGHT_TRIGGER, -32768);
    pad.button(SDL_GAMEPAD_BUTTON_SOUTH, false);
    frame();
    // These are new presses, made after everything was let go. None of them may reach the game
    // while the other window is active.
    pad.axis(SDL_GAMEPAD_AXIS_LEFTX, 32767);
    pad.button(SDL_GAMEPAD_BUTTON_START, true);
    pedals.button(0, true);
    inputs = frame();
    EXPECT_THAT(std::vector(inputs.analog.begin(), inputs.analog.begin() + 3), ElementsAre(rest, 0, full));
    EXPECT_EQ(inputs.switches[0], 0);

    window(SDL_EVENT_WINDOW_FOCUS_GAINED);
    inputs = frame();
    // The stick's position counts again at once, without a new move, but Start, which went down in
    // the meantime, has to be released and pressed again.
    EXPECT_EQ(inputs.analog[0], full);
    EXPECT_EQ(inputs.switches[0], 0);
    pad.button(SDL_GAMEPAD_BUTTON_START, false);
    pad.button(SDL_GAMEPAD_BUTTON_START, true);
    EXPECT_EQ(frame().switches[0], start_switch);
}

TEST_F(ControlsTest, WheelTurnsAsFarAsThePlayerSays) {
    settings_.sections["players.drive"] = {{"wheel_rotation", "270"}};
    VirtualDevice& device = plug(wheel(0x046d, 0xc24f));
    play();
    frame();
    // Uses up the first move of the axis, so that the next one is taken as a real turn.
    device.axis(0, 100);
    frame();
    device.axis(0, 3000);
    // The turn is scaled by 10/3: 3000 becomes 10000.
    EXPECT_EQ(frame().analog[0], rest + 10000);
    device.axis(0, -20000);
    // -20000 times 10/3 is about -66667, beyond the range, so the result must stop at 0 instead of
    // wrapping round.
    EXPECT_EQ(frame().analog[0], 0);
}

TEST_F(ControlsTest, WhatWasHeldBeforeCountsOnlyAfterItsReleaseButNotAGear) {
    settings_.sections["controls.drive"] = {{"fire", "joy:button0, key:A"}, {"gear_2", "joy:button1"}};
    VirtualDevice& stick = plug(flight_stick);
    stick.button(0, true);
    stick.button(1, true);
    // Goes to the keyboard directly because there is no Controls yet; the key is already down when
    // the game starts.
    keyboard_.button_event(SDLK_A, true);
    play();
    // Fire is held by two sources and ignored, but the gear counts: a shifter tells where it
    // stands, and ignoring it would leave the car in the wrong gear.
    EXPECT_EQ(frame().switches[0], high_gear);

    // Three moments from which held buttons must be ignored. "start" does nothing because play()
    // has just run.
    const struct {
        const char* what;
        std::function<void()> happens;
    } cases[] = {
        {"start", [] {}}, {"menu", [&] { controls_->ignore_held(); }}, {"window", [&] {
                                                                            SDL_Event event{};
                                                                            event.type =
                                                                                SDL_EVENT_WINDOW_FOCUS_GAINED;
                                                                            controls_->handle_event(event);
                                                                        }}};
    for (const auto& [what, happens] : cases) {
        happens();
        EXPECT_EQ(frame().switches[0], high_gear) << what;
        // Both sources of fire are let go before one is pressed again, so the new press is clearly
        // told from what was held.
        key(SDLK_A, false);
        stick.button(0, false);
        frame();
        stick.button(0, true);
        EXPECT_EQ(frame().switches[0], high_gear | fire_switch) << what;
        // Together with the stick's button, which is still down, this restores the state in which
        // the next case begins: both sources of fire held.
        key(SDLK_A, true);
    }
}

TEST_F(ControlsTest, GearAndPedalStayWhereTheyAreWhileThePlayerChangesTheVolume) {
    const VirtualDevice::Kind kind = wheel(0x046d, 0xc24f);
    VirtualDevice& device = plug(kind);
    play();
    // The first move shows where the pedal is, so that -32768 then counts as pressed.
    device.axis(2, 20000);
    frame();
    device.axis(2, -32768);
    key(SDLK_C, true);
    CabinetInputs inputs = frame();
    ASSERT_EQ(inputs.switches[0], low_gear);
    ASSERT_EQ(inputs.analog[1], full);

    // C is released before the reload, so low gear now exists only as remembered state. If
    // reload() started afresh, the gear would be lost, and the pedal too, since no new axis event
    // follows.
    key(SDLK_C, false);
    settings_.sections["sound"] = {{"volume", "50"}};
    controls_->reload();
    inputs = frame();
    EXPECT_EQ(inputs.switches[0], low_gear);
    EXPECT_EQ(inputs.analog[1], full);
}

TEST_F(ControlsTest, PlayingWithCtrlAsksForNoHotkey) {
    // Left Ctrl fires and R steers, so pressing both is ordinary play and must not reset the game.
    settings_.sections["controls.drive"] = {{"fire", "key:Left Ctrl"}, {"steer_left", "key:R"}};
    play();
    // Left Ctrl with R gives nothing, but right Ctrl with R resets, even if left Ctrl is held as
    // well. Q and P play no part in this game, so left Ctrl still works with them.
    const struct {
        SDL_Keycode key;
        SDL_Keymod modifiers;
        std::optional<Hotkey> hotkey;
    } cases[] = {
        {SDLK_R, SDL_KMOD_LCTRL, {}},
        {SDLK_R, SDL_KMOD_RCTRL, Hotkey::Reset},
        {SDLK_R, SDL_KMOD_LCTRL | SDL_KMOD_RCTRL, Hotkey::Reset},
        {SDLK_Q, SDL_KMOD_LCTRL, Hotkey::Quit},
        {SDLK_P, SDL_KMOD_LCTRL, Hotkey::Pause},
    };
    for (const auto& [code, modifiers, hotkey] : cases) {
        EXPECT_EQ(key(code, true, modifiers), hotkey) << code << ' ' << modifiers;
        key(code, false, modifiers);
    }
}

TEST_F(ControlsTest, KeyThatPlaysTheGameIsNoPlainHotkey) {
    settings_.sections["controls.drive"] = {{"view", "key:F4"}, {"steer_left", "key:R"}};
    // Capturing has to begin before play(), which prints the message while it sets up the
    // bindings.
    testing::internal::CaptureStdout();
    play();
    EXPECT_THAT(testing::internal::GetCapturedStdout(),
                testing::HasSubstr("hotkeys: F4 plays this game, so it is not for \"Load state\"\n"));
    EXPECT_EQ(key(SDLK_F4, true), std::nullopt);
    EXPECT_EQ(frame().switches[0], view_switch);
    EXPECT_EQ(key(SDLK_F2, true), Hotkey::SaveState);
    // R steers as well, but its hotkey needs Ctrl and so does not collide with the plain key.
    EXPECT_EQ(key(SDLK_R, true, SDL_KMOD_RCTRL), Hotkey::Reset);
}

TEST_F(ControlsTest, KeyOfAHotkeyDoesNotPlayTheGameAsWell) {
    settings_.sections["controls.drive"] = {{"fire", "key:Return"}};
    play();
    // Return is bound to fire, yet with Alt it is a hotkey. The press must be used up by the
    // hotkey, or switching to full screen would also fire a shot.
    EXPECT_EQ(key(SDLK_RETURN, true, SDL_KMOD_RALT), Hotkey::FullScreen);
    EXPECT_EQ(frame().switches[0], 0);
    key(SDLK_RETURN, false);
    key(SDLK_RETURN, true);
    EXPECT_EQ(frame().switches[0], fire_switch);
}

TEST_F(ControlsTest, ButtonsThatPlayTheGameTogetherAreNoHotkey) {
    // Guide is also the hotkey button, so guide with B could mean a hotkey or fire. The binding of
    // the pair wins.
    settings_.sections["controls.drive"] = {{"fire", "pad:guide+b"}, {"view", "pad:y"}};
    play();
    VirtualDevice& pad = plug(usual_pad);
    handle_events();
    for (const int button : {SDL_GAMEPAD_BUTTON_GUIDE, SDL_GAMEPAD_BUTTON_EAST}) pad.button(button, true);
    EXPECT_THAT(handle_events(), testing::IsEmpty());
    EXPECT_EQ(frame().switches[0], fire_switch);
    // Guide is still held. Y is bound only on its own, so guide with Y remains a hotkey, as does
    // guide with Start.
    for (const int button : {SDL_GAMEPAD_BUTTON_NORTH, SDL_GAMEPAD_BUTTON_START}) pad.button(button, true);
    EXPECT_THAT(handle_events(), ElementsAre(Hotkey::Card, Hotkey::Quit));
}

TEST_F(ControlsTest, KeyIsReleasedAsItWasPressedWhenTheLayoutChanges) {
    settings_.sections["controls.drive"] = {{"fire", "key:Q"}, {"view", "key:A"}};
    play();
    key(SDLK_Q, true, 0, SDL_SCANCODE_Q);
    EXPECT_EQ(frame().switches[0], fire_switch);
    // The same place on the keyboard now reports A, because the layout changed while the key was
    // down. The release must be matched by its scancode; matched by key code, Q would stay pressed
    // and fire for good.
    key(SDLK_A, false, 0, SDL_SCANCODE_Q);
    EXPECT_EQ(frame().switches[0], 0);
    // A new press goes by the new layout, so the same place now means A and works the view.
    key(SDLK_A, true, 0, SDL_SCANCODE_Q);
    EXPECT_EQ(frame().switches[0], view_switch);
}

TEST_F(ControlsTest, PadAsksForHotkeysWithItsHotkeyButton) {
    VirtualDevice& pad = plug(usual_pad);
    const auto press = [&](SDL_GamepadButton button, bool down) {
        pad.button(button, down);
        return handle_events();
    };
    const auto guide = SDL_GAMEPAD_BUTTON_GUIDE, back = SDL_GAMEPAD_BUTTON_BACK;
    const auto start = SDL_GAMEPAD_BUTTON_START, south = SDL_GAMEPAD_BUTTON_SOUTH;
    play();
    handle_events();
    EXPECT_THAT(press(guide, true), IsEmpty());
    EXPECT_THAT(press(back, true), ElementsAre(Hotkey::Pause));
    EXPECT_THAT(press(south, true), IsEmpty());
    CabinetInputs inputs = frame();
    EXPECT_EQ(inputs.switches[0], 0) << "they do not play the game as well";
    EXPECT_FALSE(inputs.coins[0]);
    // Guide is let go last and asks for nothing, because other buttons were pressed during its
    // hold.
    for (const auto button : {back, south, guide}) EXPECT_THAT(press(button, false), IsEmpty());
    frame();
    EXPECT_THAT(press(guide, true), IsEmpty());
    // Guide alone can be recognised only on its release, since until then another button may
    // follow.
    EXPECT_THAT(press(guide, false), ElementsAre(Hotkey::Menu)) << "alone";
    EXPECT_THAT(press(start, true), IsEmpty()) << "however soon after it";
    EXPECT_EQ(frame().switches[0], start_switch);
    press(start, false);

    // Makes Back the hotkey button while it is also the coin button, so one press now has two
    // possible uses.
    settings_.sections["hotkeys"] = {{"button", "back"}};
    controls_->reload();
    frame();
    press(back, true);
    EXPECT_THAT(press(start, true), ElementsAre(Hotkey::Quit));
    press(south, true);
    inputs = frame();
    EXPECT_EQ(inputs.switches[0], 0) << "south with back is the menu";
    EXPECT_TRUE(inputs.coins[0]) << "back plays the game too, although it was a hotkey before";
    press(back, false);
    press(south, false);
    frame();
    press(south, true);
    // Once both are released, South on its own fires again.
    EXPECT_EQ(frame().switches[0], fire_switch);
}

TEST_F(ControlsTest, DevicesComeAndGoWhileTheGameRuns) {
    play();
    VirtualDevice& first = plug(usual_pad);
    VirtualDevice& second = plug(usual_pad);
    // The name contains a terminal control sequence. The message expected below has lost the
    // escape character and the bracket, so printing the name cannot clear the player's screen.
    VirtualDevice& third = plug({.name = "T\033[2Jhird", .vendor = 2, .product = 2});
    testing::internal::CaptureStdout();
    frame();
    EXPECT_THAT(testing::internal::GetCapturedStdout(),
                testing::HasSubstr("pad: 'T2Jhird' waits, both players have one\n"));

    third.button(SDL_GAMEPAD_BUTTON_SOUTH, true);
    EXPECT_EQ(frame().switches[0], 0);
    first.unplug();
    // The waiting pad takes the free place, and its button, held since before, counts at once.
    EXPECT_EQ(frame().switches[0], fire_switch);
    EXPECT_EQ(controls_->devices().pad(0)->device().id, third.id());
    EXPECT_EQ(controls_->devices().pad(1)->device().id, second.id());

    play();
    // The second pad was plugged in before the third, so handing pads out afresh by their order
    // would swap the players.
    EXPECT_EQ(controls_->devices().pad(0)->device().id, third.id()) << "in the next game, too";
    EXPECT_EQ(controls_->devices().pad(1)->device().id, second.id());

    VirtualDevice& stick = plug(flight_stick);
    frame();
    EXPECT_EQ(controls_->devices().joystick(0)->device().id, stick.id());
    VirtualDevice& late_wheel = plug(wheel(0x046d, 0xc24f));
    frame();
    // In a driving game a wheel goes to the first player even if a stick was there earlier; the
    // stick moves on to the second.
    EXPECT_EQ(controls_->devices().joystick(0)->device().id, late_wheel.id());
    EXPECT_EQ(controls_->devices().joystick(1)->device().id, stick.id());
}

TEST_F(ControlsTest, MouseAimsInThePictureAsItIsShown) {
    game_.controls = {game_analog("x", ControlRole::GunX, 0, ControlLow::Left),
                      game_analog("y", ControlRole::GunY, 1, ControlLow::Up),
                      game_switch("trigger", ControlRole::Button1, fire_switch)};
    play();
    // The picture is 640 wide and starts 180 from the left edge of the window, so window positions
    // must be shifted and scaled before they mean anything to the game.
    controls_->set_picture({.window_width = 1000, .window_height = 480, .picture = {180, 0, 640, 480}});
    // The first position lies left of the picture. The second is 160 of 640 into it, a quarter,
    // hence 0x4000; 360 of 480 down is three quarters, hence 0xc000.
    for (const float x : {0.0F, 180.0F + 160.0F}) {
        SDL_Event event{};
        event.type = SDL_EVENT_MOUSE_MOTION;
        event.motion.x = x;
        event.motion.y = 360;
        controls_->handle_event(event);
    }
    SDL_Event click{};
    // SDL_Event is a union whose members begin with the type, so setting it through `button` sets
    // the type of the event.
    click.button.type = SDL_EVENT_MOUSE_BUTTON_DOWN;
    click.button.button = SDL_BUTTON_LEFT;
    click.button.down = true;
    controls_->handle_event(click);
    const CabinetInputs inputs = frame();
    EXPECT_NEAR(inputs.analog[0], 0x4000, 100);
    EXPECT_NEAR(inputs.analog[1], 0xc000, 100);
    EXPECT_EQ(inputs.switches[0], fire_switch);
}

TEST_F(ControlsTest, DevicesAreListedAndGivenToPlayers) {
    const SDL_JoystickID pad = plug(usual_pad).id();
    const SDL_JoystickID touch_pad = plug({.name = "Touch", .vendor = 0x28de, .product = 0x1102}).id();
    plug(wheel(0x046d, 0xc24f));
    play();
    const auto owners = [&] {
        std::vector<std::pair<SDL_JoystickID, std::optional<size_t>>> list;
        for (const ListedDevice& listed : listed_pads(controls_->devices()))
            list.emplace_back(listed.device.id, listed.player);
        return list;
    };
    EXPECT_THAT(owners(), ElementsAre(std::pair(pad, 0), std::pair(touch_pad, 1)));
    EXPECT_EQ(listed_pads(controls_->devices())[1].kind, touch_pad_kind);
    EXPECT_EQ(listed_joysticks(controls_->devices())[0].kind, SDL_JOYSTICK_TYPE_WHEEL);

    // Chooses a pad for a player while the game runs.
    const auto choose = [this](const char* player, std::optional<std::string> name) {
        // An empty name takes the choice back, as the calls below rely on.
        settings_.change(std::array{SettingChange{"players." + game_.name, player, std::move(name)}});
        controls_->reload();
    };
    const std::string touch_name = listed_pads(controls_->devices())[1].device.guid + " Touch";
    choose("p1", touch_name);
    // The chosen pad changes hands and the other player gets the one that was left over, so nobody
    // ends up without a pad.
    EXPECT_THAT(owners(), ElementsAre(std::pair(pad, 1), std::pair(touch_pad, 0)));
    choose("p1", {});
    choose("p2", touch_name);
    EXPECT_THAT(owners(), ElementsAre(std::pair(pad, 0), std::pair(touch_pad, 1)));
}

TEST_F(ControlsTest, PlayersPlayWithWhatTheyChoseOrWhatSuitsTheGame) {
    const Game driving = driving_game();
    Game fighting = driving;
    // Without a steering control, a joystick no longer suits the game better than a pad, which the
    // second case checks.
    std::erase_if(fighting.controls, [](const auto& control) { return control.role == ControlRole::Steer; });
    plug(usual_pad);
    plug(flight_stick);
    // `game` refers to the two local games above. A chosen device wins over what suits the game,
    // and a chosen gun leaves the player with the keyboard instead of the stick or pad.
    const struct {
        SettingPairs chosen;
        const Game& game;
        DeviceKind device;
        bool cursor_hidden;
    } cases[] = {
        {{}, driving, DeviceKind::Joystick, false},
        {{}, fighting, DeviceKind::Pad, false},
        {{{"device1", "pad"}, {"light_gun_mode", "on"}}, driving, DeviceKind::Pad, true},
        {{{"device1", "joystick"}, {"hide_cursor", "on"}}, fighting, DeviceKind::Joystick, true},
        {{{"device1", "keyboard"}}, driving, DeviceKind::Keyboard, false},
        {{{"gun1", "vidpid:0b9a:016a"}}, driving, DeviceKind::Keyboard, false},
    };
    for (const auto& [chosen, game, device, cursor_hidden] : cases) {
        settings_.sections["players.drive"] = chosen;
        game_ = game;
        play();
        EXPECT_EQ(controls_->device_of(0), device);
        EXPECT_EQ(controls_->is_cursor_hidden(), cursor_hidden);
    }
    // Replaces all sections, so no earlier choice remains, and steering with the mouse alone must
    // hide the cursor.
    settings_.sections = {{"controls.drive", {{"steer", "mouse:x"}}}};
    play();
    EXPECT_TRUE(controls_->is_cursor_hidden());
}

// Separate pedals look like a joystick, and would turn the car of a player who steers with a pad. But some
// wheels have no buttons either, so only the position in which the axis rests tells them apart.
TEST_F(ControlsTest, PedalsDoNotTurnTheCarOfAPlayerWithAPad) {
    const auto kind = [](SDL_JoystickType type, uint16_t buttons) {
        return VirtualDevice::Kind{.name = "Axes", .type = type, .axes = 3, .buttons = buttons};
    };
    const VirtualDevice::Kind pedals = kind(SDL_JOYSTICK_TYPE_WHEEL, 0);
    const VirtualDevice::Kind handbrake = kind(SDL_JOYSTICK_TYPE_UNKNOWN, 1);
    const VirtualDevice::Kind bare_wheel = kind(SDL_JOYSTICK_TYPE_WHEEL, 1);
    const VirtualDevice::Kind usual_wheel = kind(SDL_JOYSTICK_TYPE_WHEEL, 2);
    constexpr int low = -32768, high = 32767;
    constexpr DeviceKind keyboard = DeviceKind::Keyboard, pad = DeviceKind::Pad,
                         joystick = DeviceKind::Joystick;
    // Two buttons are enough to make a wheel, wherever its axis stands. With fewer, an axis that
    // rests at an end means pedals, unless it is chosen or there is no pad to play with.
    const struct {
        const char* what;
        const VirtualDevice::Kind& kind;
        int found;  // where the first axis stands when Ivra starts; 0 if SDL does not know it yet
        std::vector<int> first_moves;
        DeviceKind plays_with;
        const char* chosen = "";
        bool has_pad = true;
    } cases[] = {
        {"pedals", pedals, low, {-30000}, pad},
        {"pedals that rest at the high end", pedals, high, {30000}, pad},
        {"pedals that report nothing until they are pressed", pedals, 0, {low, -30000}, pad},
        {"a handbrake", handbrake, 0, {high, 30000}, pad},
        {"pedals, but the keyboard is chosen", pedals, low, {-30000}, keyboard, "keyboard"},
        {"pedals that are chosen", pedals, low, {-30000}, joystick, "joystick"},
        {"pedals without a pad", pedals, low, {-30000}, joystick, "", false},
        {"a wheel without buttons", bare_wheel, 0, {500}, joystick},
        {"a wheel without buttons that is found turned", bare_wheel, 20000, {21000}, joystick},
        {"a wheel without buttons that reports later that it is turned", bare_wheel, low, {20000}, joystick},
        {"a wheel that is found turned to its end", usual_wheel, low, {-30000}, joystick},
    };
    for (const auto& test : cases) {
        SCOPED_TRACE(test.what);
        settings_.sections["players.drive"] = {{"device1", test.chosen}};
        std::optional<VirtualDevice> other;
        if (test.has_pad) other.emplace(usual_pad);
        VirtualDevice device(test.kind);
        const auto steer = [&](int place) {
            device.axis(0, place);
            return frame().analog[0];
        };
        // At 0 the axis is left untouched, so that SDL has no position to report until the first
        // move.
        if (test.found != 0) device.axis(0, test.found);
        play();
        for (const int place : test.first_moves) steer(place);
        for (const char* game : {"first", "next"}) {
            EXPECT_EQ(controls_->device_of(0), test.plays_with) << game;
            const bool steers = test.plays_with == joystick;
            // A steering wheel gives its place plus 0x8000, so 10000 becomes 42768. For the other
            // devices the car must keep going straight at each place.
            for (const int place : {10000, high, 0, low})
                EXPECT_EQ(steer(place), steers ? rest + place : rest) << game << ' ' << place;
            // The next game must come to the same judgement, although the axis now starts from
            // where the last game left it, at the low end.
            play();
            steer(-30000);
        }
        controls_.reset();
    }
}

TEST_F(ControlsTest, WheelIsPushedUntilItIsLetGo) {
    DrivingBoard board;
    VirtualDevice& first = plug(wheel(0x046d, 0xc24f));
    settings_.sections["players.drive"] = {{"wheel_force", "50"}};
    play();
    const auto push = [&](int force) {
        // Handles waiting events first, so that a wheel just plugged in or pulled out is known
        // before the force is sent.
        frame();
        board.commanded = force;
        controls_->feed_back(board, {});
    };
    push(63);
    push(63);
    push(-63);
    // At half force, 63 becomes 16384. The repeated 63 is not sent again, since the motor already
    // has that level.
    EXPECT_THAT(motor_.levels, ElementsAre(16384, -16384));

    motor_.works = false;
    // The motor refuses this level, so it must not be remembered as sent; otherwise the next
    // push(0) would be skipped and the wheel would keep pulling.
    push(0);
    motor_.works = true;
    push(0);
    push(0);
    EXPECT_THAT(motor_.levels, ElementsAre(16384, -16384, 0)) << "what failed is sent again, once";

    push(63);
    controls_->rest();
    EXPECT_EQ(motor_.levels.back(), 0);
    first.unplug();
    handle_events();
    EXPECT_EQ(motor_.open, 0);
    EXPECT_TRUE(motor_.let_go_in_time);
    plug(wheel(0x046d, 0xc24f));
    push(63);
    EXPECT_EQ(motor_.levels.back(), 16384) << "one that is plugged in later is pushed too";

    settings_.sections["players.drive"] = {{"invert", "steer"}};
    play();
    push(63);
    // Inverted steering must invert the force as well, or the wheel would pull the wrong way.
    // Without a chosen force, 63 gives the whole range.
    EXPECT_EQ(motor_.levels.back(), -32767);
}

TEST_F(ControlsTest, PadsShakeAsTheirPlayersSeats) {
    DrivingBoard board;
    VirtualDevice& first = plug(usual_pad);
    VirtualDevice& second = plug(usual_pad);
    settings_.sections["players.drive"] = {{"vibration_force", "200"}, {"device2", "keyboard"}};
    play();
    const auto shake = [&](uint8_t outputs) {
        frame();
        board.bits[0] = outputs;
        controls_->feed_back(board, {});
    };
    // The first attempt fails, so the same outputs must be sent again; the third call has nothing
    // new to send.
    first.can_shake = false;
    shake(0x50);  // both seats
    first.can_shake = true;
    shake(0x50);
    shake(0x50);
    // A force of 200 must stop at the upper limit of 16 bits instead of wrapping round.
    EXPECT_EQ(first.shaking.low, 0xffff);
    EXPECT_EQ(first.shaking.times, 2) << "what failed is sent again, once";
    EXPECT_EQ(second.shaking.times, 0) << "its player plays with the keyboard";
    controls_->rest();
    EXPECT_EQ(first.shaking.low, 0);

    shake(0x50);
    EXPECT_EQ(first.shaking.low, 0xffff);
    settings_.sections["players.drive"] = {{"vibration", "off"}};
    controls_->reload();
    // The game still asks for shaking here, so the pad stops because of the setting and not
    // because of the outputs.
    shake(0x50);
    EXPECT_EQ(first.shaking.low, 0) << "vibration was switched off";
}

}  // namespace
}  // namespace ivra
