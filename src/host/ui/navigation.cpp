#include "host/ui/navigation.h"

#include <algorithm>
#include <optional>
#include <utility>

#include "host/input/devices/pad.h"

namespace ivra {

namespace {

constexpr int16_t half_way = 0x3FFF;  // a stick or trigger counts as pressed beyond this

// True if the event presses the binding's key, button or axis. False if the event releases it. Empty for all
// other events.
std::optional<bool> pressed(const Binding& binding, const SDL_Event& event) {
    using Part = Binding::Part;
    switch (event.type) {
        case SDL_EVENT_KEY_DOWN:
        case SDL_EVENT_KEY_UP:
            if (binding.kind != Binding::Kind::Key || binding.number != event.key.key) return {};
            return event.key.down;
        case SDL_EVENT_GAMEPAD_BUTTON_DOWN:
        case SDL_EVENT_GAMEPAD_BUTTON_UP:
            if (binding.kind != Binding::Kind::Pad || binding.part != Part::Button ||
                binding.number != event.gbutton.button)
                return {};
            return event.gbutton.down;
        case SDL_EVENT_GAMEPAD_AXIS_MOTION:
            if (binding.kind != Binding::Kind::Pad || binding.part == Part::Button ||
                binding.number != event.gaxis.axis)
                return {};
            return binding.part == Part::NegativeHalf ? event.gaxis.value < -half_way
                                                      : event.gaxis.value > half_way;
        default: return {};
    }
}

}  // namespace

bool add_step(MenuSteps& steps, MenuStep step) {
    switch (step) {
        case MenuStep::Up: --steps.down; return true;
        case MenuStep::Down: ++steps.down; return true;
        case MenuStep::Left: --steps.right; return true;
        case MenuStep::Right: ++steps.right; return true;
        case MenuStep::Press: steps.press = true; return true;
        default: return false;
    }
}

void Navigation::set_bindings(const MenuSettings& settings, const Hotkeys& hotkeys) {
    steps_ = settings.bindings;
    if (std::exchange(hotkey_button_, hotkeys.pad_button) != hotkeys.pad_button)
        pads_with_hotkey_button_ = {};
    hotkey_pad_buttons_.clear();
    for (const HotkeySlot& slot : hotkeys.slots)
        if (slot.pad && slot.pad != Hotkeys::guide_button) hotkey_pad_buttons_.insert(*slot.pad);
}

std::vector<MenuStep> Navigation::steps_of(const SDL_Event& event) {
    if (belongs_to_hotkeys(event)) return {};
    const bool repeats = event.type == SDL_EVENT_KEY_DOWN && event.key.repeat;
    std::vector<MenuStep> begun;
    std::set<Binding> let_go, now_held;
    for (size_t i = 0; i < steps_.size(); ++i) {
        const auto step = static_cast<MenuStep>(i);
        bool begins = false;
        for (const Binding& binding : steps_[i]) {
            const auto is_pressed = pressed(binding, event);
            if (!is_pressed) continue;
            begins |= *is_pressed && (repeats ? step <= MenuStep::Right : !held_.contains(binding));
            (*is_pressed ? now_held : let_go).insert(binding);
        }
        if (begins) begun.push_back(step);
    }
    for (const Binding& binding : let_go) held_.erase(binding);
    held_.merge(now_held);
    return begun;
}

// While the hotkey button is held, the pad's buttons trigger hotkeys instead of menu steps. If the hotkey
// button is Guide, this applies to the whole pad. Otherwise, it applies only to buttons that have a hotkey.
bool Navigation::belongs_to_hotkeys(const SDL_Event& event) {
    const bool is_axis = event.type == SDL_EVENT_GAMEPAD_AXIS_MOTION;
    if (!is_axis && event.type != SDL_EVENT_GAMEPAD_BUTTON_DOWN && event.type != SDL_EVENT_GAMEPAD_BUTTON_UP)
        return false;
    // In all these events, the pad's ID is at the same offset.
    const uint8_t hotkey_button = held_button(event.gdevice.which, hotkey_button_);
    const bool is_guide = hotkey_button == Hotkeys::guide_button;
    if (is_axis) return is_guide && pads_with_hotkey_button_.contains(event.gaxis.which);
    if (event.gbutton.button == hotkey_button) {
        if (event.gbutton.down)
            pads_with_hotkey_button_.insert(event.gbutton.which);
        else
            pads_with_hotkey_button_.erase(event.gbutton.which);
        return is_guide;
    }
    return pads_with_hotkey_button_.contains(event.gbutton.which) &&
           (is_guide || hotkey_pad_buttons_.contains(event.gbutton.button));
}

}  // namespace ivra
