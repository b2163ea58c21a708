// Turns keys and pad buttons into steps in the menu, according to the player's bindings. While a pad's hotkey
// button is held, its other buttons are hotkeys instead.
#pragma once

#include <SDL3/SDL_events.h>

#include <array>
#include <set>
#include <vector>

#include "host/menu_kit/focus.h"
#include "options/hotkeys.h"
#include "options/known_settings.h"

namespace ivra {

// Adds `step` to `steps` if it moves the focus or presses an item. The menu kit carries out `steps` in its
// next frame. Returns false for other steps, such as MenuStep::Back, which the caller must handle.
bool add_step(MenuSteps& steps, MenuStep step);

class Navigation {
public:
    Navigation(const MenuSettings& settings, const Hotkeys& hotkeys) { set_bindings(settings, hotkeys); }
    void set_bindings(const MenuSettings& settings, const Hotkeys& hotkeys);  // held buttons stay held

    // The menu steps that the event triggers, without duplicates. Call this for every event, so that
    // Navigation knows what is held.
    std::vector<MenuStep> steps_of(const SDL_Event& event);

private:
    bool belongs_to_hotkeys(const SDL_Event& event);

    std::array<BindingList, MenuSettings::steps> steps_;
    std::set<Binding> held_;
    uint8_t hotkey_button_ = Hotkeys::guide_button;     // the player's choice
    std::set<uint8_t> hotkey_pad_buttons_;              // buttons that hotkeys use
    std::set<SDL_JoystickID> pads_with_hotkey_button_;  // pads whose hotkey button is held
};

}  // namespace ivra
