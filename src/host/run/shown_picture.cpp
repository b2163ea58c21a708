#include "host/run/shown_picture.h"

#include <SDL3/SDL_video.h>

namespace ivra {

PictureGeometry shown_picture(const Display& display) {
    SDL_Window* const window = display.sdl_window();
    SDL_Rect bounds{};
    SDL_GetDisplayBounds(SDL_GetDisplayForWindow(window), &bounds);
    int x = 0, y = 0;
    SDL_GetWindowPosition(window, &x, &y);
    const WindowSize pixels = display.window_pixels();
    const Area picture = display.picture_place();
    return {.window_width = static_cast<double>(pixels.width),
            .window_height = static_cast<double>(pixels.height),
            .picture = {static_cast<double>(picture.x), static_cast<double>(picture.y),
                        static_cast<double>(picture.width), static_cast<double>(picture.height)},
            .widen = display.picture_inputs().widen,
            .display = {static_cast<double>(bounds.x - x), static_cast<double>(bounds.y - y),
                        static_cast<double>(bounds.w), static_cast<double>(bounds.h)},
            .is_active = (SDL_GetWindowFlags(window) & SDL_WINDOW_INPUT_FOCUS) != 0};
}

}  // namespace ivra
