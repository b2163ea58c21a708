/*
 * Chooses the text with which the menu names a pad's buttons, sticks and triggers. A pad's kind
 * selects a row of fixed labels, while the labels of the four face buttons come from SDL, because
 * they depend on the position as well as the model. pad_part_label() hands button bindings to
 * pad_button_label() and builds the labels of axes itself. Unknown kinds get a general set of
 * labels, so each lookup has a result.
 */
#include "host/input/devices/pad_families.h"

#include <SDL3/SDL_gamepad.h>

#include <algorithm>
#include <array>
#include <string_view>
#include <vector>

#include "host/input/devices/list.h"

namespace ivra {

namespace {

// The table in family_of() fills these fields by position, so a new field or another order changes
// the meaning of each row. The last two have defaults, which only the pads with two touch pads
// replace. The views point to string literals and stay valid for the whole run.
struct Family {
    std::vector<int> kinds;
    std::string_view back, start, left_stick, right_stick, guide;
    std::string_view left_shoulder, right_shoulder, left_trigger, right_trigger, misc;
    std::string_view pad = "D-pad", second_stick = "R stick";
};

// Returns a reference to a static row, so callers may keep it. A kind that is in no row, including
// 0 for no pad, gets `other`.
const Family& family_of(int kind) {
    using Kinds = std::vector<int>;
    static const std::array<Family, 7> families = {{
        {Kinds{SDL_GAMEPAD_TYPE_XBOX360}, "Back", "Start", "LS", "RS", "Guide", "LB", "RB", "LT", "RT",
         "Misc"},
        {Kinds{SDL_GAMEPAD_TYPE_XBOXONE}, "View", "Menu", "LS", "RS", "Guide", "LB", "RB", "LT", "RT",
         "Share"},
        {Kinds{SDL_GAMEPAD_TYPE_PS3}, "Select", "Start", "L3", "R3", "PS", "L1", "R1", "L2", "R2", "Misc"},
        {Kinds{SDL_GAMEPAD_TYPE_PS4}, "Share", "Options", "L3", "R3", "PS", "L1", "R1", "L2", "R2", "Misc"},
        {Kinds{SDL_GAMEPAD_TYPE_PS5}, "Create", "Options", "L3", "R3", "PS", "L1", "R1", "L2", "R2", "Mic"},
        {Kinds{SDL_GAMEPAD_TYPE_NINTENDO_SWITCH_PRO, SDL_GAMEPAD_TYPE_NINTENDO_SWITCH_JOYCON_LEFT,
               SDL_GAMEPAD_TYPE_NINTENDO_SWITCH_JOYCON_RIGHT, SDL_GAMEPAD_TYPE_NINTENDO_SWITCH_JOYCON_PAIR},
         "−", "+", "LS", "RS", "Home", "L", "R", "ZL", "ZR", "Capture"},
        {Kinds{touch_pad_kind}, "◀", "▶", "LS", "R pad", "Steam", "LB", "RB", "LT", "RT", "Misc", "L pad",
         "R pad"},
    }};
    // Its list of kinds is empty because it is never searched, only used when the search finds
    // nothing.
    static const Family other = {{}, "Select", "Start", "L3", "R3", "Guide", "LB", "RB", "LT", "RT", "Misc"};
    const auto is_it = [&](const Family& family) { return std::ranges::count(family.kinds, kind) != 0; };
    const auto found = std::ranges::find_if(families, is_it);
    return found == families.end() ? other : *found;
}

// The label of one of the four buttons for the right thumb.
std::string_view face_label(int kind, SDL_GamepadButton button) {
    // Neither 0 nor touch_pad_kind tells SDL which labels to use, so both are looked up as a
    // standard pad, whose lower button is "A". For other kinds the same position differs: the
    // lower button is "✕" on a PS4 pad and "B" on a Switch Pro pad.
    const bool is_known = kind != 0 && kind != touch_pad_kind;
    const auto type = is_known ? static_cast<SDL_GamepadType>(kind) : SDL_GAMEPAD_TYPE_STANDARD;
    switch (SDL_GetGamepadButtonLabelForType(type, button)) {
        case SDL_GAMEPAD_BUTTON_LABEL_A: return "A";
        case SDL_GAMEPAD_BUTTON_LABEL_B: return "B";
        case SDL_GAMEPAD_BUTTON_LABEL_X: return "X";
        case SDL_GAMEPAD_BUTTON_LABEL_Y: return "Y";
        case SDL_GAMEPAD_BUTTON_LABEL_CROSS: return "✕";
        case SDL_GAMEPAD_BUTTON_LABEL_CIRCLE: return "○";
        case SDL_GAMEPAD_BUTTON_LABEL_SQUARE: return "□";
        case SDL_GAMEPAD_BUTTON_LABEL_TRIANGLE: return "△";
        default: return "?";
    }
}

}  // namespace

// This grouping is narrower than the one in family_of(): a single left or right Joy-Con is Generic
// here, but still gets the Switch labels for its buttons.
PadFamily pad_family(int kind) {
    switch (kind) {
        case SDL_GAMEPAD_TYPE_XBOX360: return PadFamily::Xbox360;
        case SDL_GAMEPAD_TYPE_XBOXONE: return PadFamily::XboxOne;
        case SDL_GAMEPAD_TYPE_PS3: return PadFamily::PlayStation3;
        case SDL_GAMEPAD_TYPE_PS4: return PadFamily::PlayStation4;
        case SDL_GAMEPAD_TYPE_PS5: return PadFamily::PlayStation5;
        case SDL_GAMEPAD_TYPE_NINTENDO_SWITCH_PRO:
        case SDL_GAMEPAD_TYPE_NINTENDO_SWITCH_JOYCON_PAIR: return PadFamily::SwitchPro;
        case touch_pad_kind: return PadFamily::TouchPads;
        default: return PadFamily::Generic;
    }
}

std::string_view pad_family_name(PadFamily family) {
    // The enum's value is the index, so the names must be in the order of PadFamily, and a new
    // family needs a name at the same place.
    constexpr std::string_view names[] = {"Generic",       "Xbox 360",        "Xbox One / Series",
                                          "PlayStation 3", "PlayStation 4",   "PlayStation 5",
                                          "Switch Pro",    "Steam Controller"};
    return names[static_cast<size_t>(family)];
}

std::string pad_button_label(int kind, uint8_t button) {
    const Family& family = family_of(kind);
    const auto number = static_cast<SDL_GamepadButton>(button);
    // The touch pads' row replaces "D-pad", so the same button reads "D-pad ↑" on most models and
    // "L pad ↑" there.
    const auto on_pad = [&](const char* arrow) { return std::string(family.pad) + " " + arrow; };
    switch (number) {
        // SDL numbers these four by position and not by their print, so the label has to be looked
        // up for the kind.
        case SDL_GAMEPAD_BUTTON_SOUTH:
        case SDL_GAMEPAD_BUTTON_EAST:
        case SDL_GAMEPAD_BUTTON_WEST:
        case SDL_GAMEPAD_BUTTON_NORTH: return std::string(face_label(kind, number));
        case SDL_GAMEPAD_BUTTON_BACK: return std::string(family.back);
        case SDL_GAMEPAD_BUTTON_GUIDE: return std::string(family.guide);
        case SDL_GAMEPAD_BUTTON_START: return std::string(family.start);
        case SDL_GAMEPAD_BUTTON_LEFT_STICK: return std::string(family.left_stick);
        case SDL_GAMEPAD_BUTTON_RIGHT_STICK: return std::string(family.right_stick);
        case SDL_GAMEPAD_BUTTON_LEFT_SHOULDER: return std::string(family.left_shoulder);
        case SDL_GAMEPAD_BUTTON_RIGHT_SHOULDER: return std::string(family.right_shoulder);
        case SDL_GAMEPAD_BUTTON_MISC1: return std::string(family.misc);
        case SDL_GAMEPAD_BUTTON_DPAD_UP: return on_pad("↑");
        case SDL_GAMEPAD_BUTTON_DPAD_DOWN: return on_pad("↓");
        case SDL_GAMEPAD_BUTTON_DPAD_LEFT: return on_pad("←");
        case SDL_GAMEPAD_BUTTON_DPAD_RIGHT: return on_pad("→");
        case SDL_GAMEPAD_BUTTON_TOUCHPAD: return "Touchpad";
        default: break;
    }
    // Only this kind has its first pair of paddles called grips. On other pads, the paddles get
    // their names from pad_button_name() below.
    if (kind == touch_pad_kind && number == SDL_GAMEPAD_BUTTON_RIGHT_PADDLE1) return "R grip";
    if (kind == touch_pad_kind && number == SDL_GAMEPAD_BUTTON_LEFT_PADDLE1) return "L grip";
    const std::string name = pad_button_name(button);
    // A button without a name still needs something visible in the menu.
    return name.empty() ? "?" : name;
}

std::string pad_part_label(int kind, const Binding& binding) {
    // binding.number is a button here, but an axis in all the other parts, so this case must be
    // handled before the number is compared with axes.
    if (binding.part == Binding::Part::Button)
        return pad_button_label(kind, static_cast<uint8_t>(binding.number));
    const Family& family = family_of(kind);
    // The triggers must return before the stick code, which would take them for axes of the right
    // stick. Their label is the same for each part of the axis.
    if (binding.number == SDL_GAMEPAD_AXIS_LEFT_TRIGGER) return std::string(family.left_trigger);
    if (binding.number == SDL_GAMEPAD_AXIS_RIGHT_TRIGGER) return std::string(family.right_trigger);

    // SDL numbers the stick axes 0 to 3 as left x, left y, right x and right y, so the odd ones
    // are upright. Axis 3 with NegativeHalf gives "R stick ↑", because SDL's y axes grow
    // downwards.
    const bool is_left = binding.number <= SDL_GAMEPAD_AXIS_LEFTY, is_upright = binding.number % 2 != 0;
    const std::string stick = is_left ? "L stick " : std::string(family.second_stick) + " ";
    switch (binding.part) {
        case Binding::Part::NegativeHalf: return stick + (is_upright ? "↑" : "←");
        case Binding::Part::PositiveHalf: return stick + (is_upright ? "↓" : "→");
        case Binding::Part::InvertedAxis: return stick + (is_upright ? "↕" : "↔") + " (inverted)";
        // What remains is the whole axis in its normal direction, so the arrow points both ways.
        default: return stick + (is_upright ? "↕" : "↔");
    }
}

}  // namespace ivra
