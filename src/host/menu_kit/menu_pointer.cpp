#include "host/menu_kit/menu_pointer.h"

#include <SDL3/SDL.h>

namespace ivra {

static std::optional<std::string> hint(const char* name) {
    const char* const value = SDL_GetHint(name);
    return value ? std::optional<std::string>(value) : std::nullopt;
}

MenuPointer::MenuPointer(SDL_Window* window)
    : window_(window),
      click_through_{SDL_HINT_MOUSE_FOCUS_CLICKTHROUGH, hint(SDL_HINT_MOUSE_FOCUS_CLICKTHROUGH)},
      auto_capture_{SDL_HINT_MOUSE_AUTO_CAPTURE, hint(SDL_HINT_MOUSE_AUTO_CAPTURE)} {
    SDL_SetHint(click_through_.name, "1");  // a click that activates the window also acts on the menu
    SDL_SetHint(auto_capture_.name, "0");   // Dear ImGui captures the mouse itself
}

MenuPointer::~MenuPointer() {
    for (const Hint& hint : {click_through_, auto_capture_})
        hint.before ? SDL_SetHint(hint.name, hint.before->c_str()) : SDL_ResetHint(hint.name);
    SDL_CaptureMouse(false);
    if (SDL_TextInputActive(window_)) SDL_StopTextInput(window_);
    SDL_SetCursor(SDL_GetDefaultCursor());  // the pointer may still have the shape for text fields
}

}  // namespace ivra
