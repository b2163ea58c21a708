// What keys and pads ask of the menu, by the player's bindings. A pad on which the hotkey button is held
// means hotkeys, not the menu.
#pragma once

#include <SDL3/SDL_events.h>

#include <array>
#include <set>
#include <vector>

#include "host/menu_kit/focus.h"
#include "options/hotkeys.h"
#include "options/known_settings.h"

namespace ivra {

// Adds one to what the kit does in the next frame. False: it is the page's, or the menu's own.
bool add_step(MenuSteps& steps, MenuStep step);

class Navigation {
public:
    // Both are the player's present ones.
    Navigation(const MenuSettings& settings, const Hotkeys& hotkeys) { set_bindings(settings, hotkeys); }
    void set_bindings(const MenuSettings& settings, const Hotkeys& hotkeys);  // what is held stays so

    // What the event begins, each step once. It wants to see every event, so that it knows what is held.
    std::vector<MenuStep> steps_of(const SDL_Event& event);

private:
    bool belongs_to_hotkeys(const SDL_Event& event);

    std::array<BindingList, MenuSettings::steps> steps_;
    std::set<Binding> held_;
    uint8_t hotkey_button_ = Hotkeys::guide_button;     // as the player chose it
    std::set<uint8_t> hotkey_pad_buttons_;              // that hotkeys are pressed with
    std::set<SDL_JoystickID> pads_with_hotkey_button_;  // held
};

}  // namespace ivra
