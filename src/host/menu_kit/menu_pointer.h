// Gives the mouse to the menu while this object exists. After that, the game gets the mouse back.
#pragma once

#include <SDL3/SDL_video.h>

#include <optional>
#include <string>

namespace ivra {

class MenuPointer {
public:
    explicit MenuPointer(SDL_Window* window);
    ~MenuPointer();
    MenuPointer(const MenuPointer&) = delete;
    MenuPointer& operator=(const MenuPointer&) = delete;

private:
    struct Hint {
        const char* name;
        std::optional<std::string> before;
    };

    SDL_Window* const window_;
    Hint click_through_, auto_capture_;
};

}  // namespace ivra
