#include "host/run/shown_picture.h"

#include <SDL3/SDL_video.h>

namespace ivra {

PictureGeometry shown_picture(const Display& display) {
    SDL_Window* const window = display.sdl_window();
    SDL_Rect bounds{};
    SDL_GetDisplayBounds(SDL_GetDisplayForWindow(window), &bounds);
    SDL_Point corner = {bounds.x, bounds.y};
    // Without a window manager, SDL may miss that a window has moved to fill the display.
    if (!display.is_full_screen()) SDL_GetWindowPosition(window, &corner.x, &corner.y);
    const WindowSize pixels = display.window_pixels();
    const Area picture = display.picture_place();
    return {.window_width = static_cast<double>(pixels.width),
            .window_height = static_cast<double>(pixels.height),
            .picture = {static_cast<double>(picture.x), static_cast<double>(picture.y),
                        static_cast<double>(picture.width), static_cast<double>(picture.height)},
            .widen = display.picture_inputs().widen,
            .display = {static_cast<double>(bounds.x - corner.x), static_cast<double>(bounds.y - corner.y),
                        static_cast<double>(bounds.w), static_cast<double>(bounds.h)},
            .is_active = (SDL_GetWindowFlags(window) & SDL_WINDOW_INPUT_FOCUS) != 0};
}

}  // namespace ivra
