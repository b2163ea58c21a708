/*
 * Pairs each modifier key with its bit in SDL's modifier state and looks up the bit for a keycode.
 */
#include "host/input/keyboard.h"

#include <SDL3/SDL_keycode.h>

#include <algorithm>

namespace ivra {

// Left and right keys have separate bits, so releasing one does not clear the other.
const std::array<ModifierKey, 8> modifier_keys = {{{SDLK_LCTRL, SDL_KMOD_LCTRL},
                                                   {SDLK_RCTRL, SDL_KMOD_RCTRL},
                                                   {SDLK_LALT, SDL_KMOD_LALT},
                                                   {SDLK_RALT, SDL_KMOD_RALT},
                                                   {SDLK_LSHIFT, SDL_KMOD_LSHIFT},
                                                   {SDLK_RSHIFT, SDL_KMOD_RSHIFT},
                                                   {SDLK_LGUI, SDL_KMOD_LGUI},
                                                   {SDLK_RGUI, SDL_KMOD_RGUI}}};

// SDLK_LSHIFT gives SDL_KMOD_LSHIFT. Lock keys such as Caps Lock are not in the table and give 0.
uint16_t modifier_of(uint32_t key) {
    const auto modifier = std::ranges::find(modifier_keys, key, &ModifierKey::key);
    return modifier == modifier_keys.end() ? 0 : modifier->bit;
}

}  // namespace ivra
