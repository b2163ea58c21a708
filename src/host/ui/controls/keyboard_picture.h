// A picture of the keyboard's top row and of all other keys that hotkeys use. Each key lights up while it is
// held.
#pragma once

#include <SDL3/SDL_keycode.h>

#include <string>
#include <string_view>

#include "host/input/keyboard.h"
#include "host/menu_kit/widgets.h"
#include "host/ui/pages/page_columns.h"
#include "options/hotkeys.h"

namespace ivra {

// "Enter", "Esc", "F2".
std::string cap_name(uint32_t key);

struct ModifierCap {
    uint16_t bits;  // the SDL_Keymod bits of the left and the right key
    uint32_t key, right_key;
    std::string_view name;
};
inline constexpr ModifierCap modifier_caps[] = {{SDL_KMOD_CTRL, SDLK_LCTRL, SDLK_RCTRL, "Ctrl"},
                                                {SDL_KMOD_ALT, SDLK_LALT, SDLK_RALT, "Alt"},
                                                {SDL_KMOD_SHIFT, SDLK_LSHIFT, SDLK_RSHIFT, "Shift"},
                                                {SDL_KMOD_GUI, SDLK_LGUI, SDLK_RGUI, "Gui"}};

// `button`: the name of the pad's hotkey button.
void draw_keyboard_picture(WidgetContext& widgets, const PageColumns& columns, const Hotkeys& hotkeys,
                           const Keyboard& keyboard, std::string_view button);

}  // namespace ivra
