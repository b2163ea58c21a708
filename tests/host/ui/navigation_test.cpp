/*
 * Feeds hand-made SDL events to Navigation::steps_of() and compares the menu steps that come back,
 * without a window or a real pad. A Navigation remembers what is held on which pad and where a
 * stick was, so the order of calls in a test matters, and some releases are sent only for their
 * effect on later calls.
 */
#include "host/ui/navigation.h"

#include <gmock/gmock.h>

#include "host/input/key_event.h"

namespace ivra {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

constexpr uint8_t a = 0, back = 4, guide = 5, down = 12;  // SDL's numbers of pad buttons
// The left stick's vertical axis, where positive values point down.
constexpr uint8_t left_y = 1;

SDL_Event button(SDL_JoystickID pad, uint8_t number, bool is_down) {
    SDL_Event event{};
    event.type = is_down ? SDL_EVENT_GAMEPAD_BUTTON_DOWN : SDL_EVENT_GAMEPAD_BUTTON_UP;
    event.gbutton.which = pad;
    event.gbutton.button = number;
    event.gbutton.down = is_down;
    return event;
}
SDL_Event stick(SDL_JoystickID pad, int16_t value) {
    SDL_Event event{};
    event.type = SDL_EVENT_GAMEPAD_AXIS_MOTION;
    event.gaxis.which = pad;
    event.gaxis.axis = left_y;
    event.gaxis.value = value;
    return event;
}
SDL_Event repeated(SDL_Keycode key) {
    SDL_Event event = key_event(key, true);
    event.key.repeat = true;
    return event;
}

const MenuSettings usual = menu_settings({});

TEST(Navigation, HeldKeysRepeatOnlyToMoveAbout) {
    Navigation navigation(usual, Hotkeys::defaults(Hotkeys::guide_button));
    EXPECT_THAT(navigation.steps_of(key_event(SDLK_DOWN, true)), ElementsAre(MenuStep::Down));
    // A held Down key goes on moving, but a held Return must not press again and again.
    EXPECT_THAT(navigation.steps_of(repeated(SDLK_DOWN)), ElementsAre(MenuStep::Down));
    EXPECT_THAT(navigation.steps_of(key_event(SDLK_DOWN, false)), IsEmpty());
    EXPECT_THAT(navigation.steps_of(key_event(SDLK_RETURN, true)), ElementsAre(MenuStep::Press));
    EXPECT_THAT(navigation.steps_of(repeated(SDLK_RETURN)), IsEmpty());
    EXPECT_THAT(navigation.steps_of(key_event(SDLK_X, true)), IsEmpty());
}

TEST(Navigation, SticksStepOncePerPush) {
    Navigation navigation(usual, Hotkeys::defaults(Hotkeys::guide_button));
    // 16383 is just too little and 16384 is enough. At 32767 it is still the same push, which ends
    // at 0, so -20000 counts as a new one.
    EXPECT_THAT(navigation.steps_of(stick(1, 16383)), IsEmpty());
    EXPECT_THAT(navigation.steps_of(stick(1, 16384)), ElementsAre(MenuStep::Down));
    EXPECT_THAT(navigation.steps_of(stick(1, 32767)), IsEmpty());
    EXPECT_THAT(navigation.steps_of(stick(1, 0)), IsEmpty());
    EXPECT_THAT(navigation.steps_of(stick(1, -20000)), ElementsAre(MenuStep::Up));
}

TEST(Navigation, PadWithItsHotkeyButtonHeldMeansHotkeys) {
    Navigation navigation(usual, Hotkeys::defaults(Hotkeys::guide_button));
    EXPECT_THAT(navigation.steps_of(button(1, guide, true)), IsEmpty());
    EXPECT_THAT(navigation.steps_of(button(1, a, true)), IsEmpty());
    // With Guide held, the stick is blocked as well, though it is far beyond the 16384 that a step
    // needs.
    EXPECT_THAT(navigation.steps_of(stick(1, 30000)), IsEmpty());
    EXPECT_THAT(navigation.steps_of(button(2, a, true)), ElementsAre(MenuStep::Press));  // another pad
    navigation.steps_of(button(2, a, false));
    navigation.steps_of(button(1, guide, false));
    // The same button on the same pad as before. Only the release of Guide makes it a step.
    EXPECT_THAT(navigation.steps_of(button(1, a, true)), ElementsAre(MenuStep::Press));

    // Here, the hotkey button is Back instead of Guide. While Back is held, only buttons that have a hotkey
    // are blocked in the menu. Button A has a hotkey, but Down has none.
    Hotkeys hotkeys = Hotkeys::defaults(back);
    // Clears the pad button of each hotkey, so that A for Pause is the only one left.
    for (HotkeySlot& slot : hotkeys.slots) slot.pad.reset();
    hotkeys[Hotkey::Pause].pad = a;
    Navigation other(usual, hotkeys);
    other.steps_of(button(1, back, true));
    EXPECT_THAT(other.steps_of(button(1, a, true)), IsEmpty());
    EXPECT_THAT(other.steps_of(button(1, down, true)), ElementsAre(MenuStep::Down));
}

}  // namespace
}  // namespace ivra
