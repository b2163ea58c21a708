#include "host/input/devices/gamepad_system.h"

#include <SDL3/SDL_error.h>
#include <SDL3/SDL_hints.h>
#include <SDL3/SDL_init.h>

#include <cstdio>

#include "base/environment.h"

namespace ivra {

bool controllers_are_wanted() {
    return env_text("IVRA_CONTROLLERS") != "none";
}

GamepadSystem::GamepadSystem() {
    if (!controllers_are_wanted()) return;
    // With SDL's own driver, Logitech wheels have no force feedback.
    SDL_SetHint("SDL_JOYSTICK_HIDAPI_LG4FF", "0");
    // The player may release a pedal while another window is active. Without this hint, Ivra would not
    // notice, and the pedal would stay pressed.
    SDL_SetHint(SDL_HINT_JOYSTICK_ALLOW_BACKGROUND_EVENTS, "1");
    runs_ = SDL_InitSubSystem(SDL_INIT_GAMEPAD);
    if (!runs_) std::fprintf(stderr, "ERROR: no gamepads: %s\n", SDL_GetError());
}

GamepadSystem::~GamepadSystem() {
    if (runs_) SDL_QuitSubSystem(SDL_INIT_GAMEPAD);
}

}  // namespace ivra
