#include "host/run/shown_picture.h"

#include <SDL3/SDL_video.h>

#include "platform/window_manager.h"

namespace ivra {

namespace {

// After full screen, SDL_GetWindowPosition() returns the display's corner until the window is moved. So this
// asks the X server, if there is one.
SDL_Point position_of(SDL_Window* window) {
    const SDL_PropertiesID properties = SDL_GetWindowProperties(window);
    const auto position = window_position(
        SDL_GetPointerProperty(properties, SDL_PROP_WINDOW_X11_DISPLAY_POINTER, nullptr),
        static_cast<unsigned long>(SDL_GetNumberProperty(properties, SDL_PROP_WINDOW_X11_WINDOW_NUMBER, 0)));
    if (position) return {position->x, position->y};
    SDL_Point corner{};
    SDL_GetWindowPosition(window, &corner.x, &corner.y);
    return corner;
}

PictureGeometry::Area display_around(const Display& display) {
    SDL_Window* const window = display.sdl_window();
    SDL_Rect bounds{};
    SDL_GetDisplayBounds(SDL_GetDisplayForWindow(window), &bounds);
    // Without a window manager, SDL may miss that a window has moved to fill the display.
    const SDL_Point corner = display.is_full_screen() ? SDL_Point{bounds.x, bounds.y} : position_of(window);
    return {static_cast<double>(bounds.x - corner.x), static_cast<double>(bounds.y - corner.y),
            static_cast<double>(bounds.w), static_cast<double>(bounds.h)};
}

}  // namespace

PictureGeometry shown_picture(const Display& display) {
    const WindowSize pixels = display.window_pixels();
    const Area picture = display.picture_place();
    return {.window_width = static_cast<double>(pixels.width),
            .window_height = static_cast<double>(pixels.height),
            .picture = {static_cast<double>(picture.x), static_cast<double>(picture.y),
                        static_cast<double>(picture.width), static_cast<double>(picture.height)},
            .widen = display.picture_inputs().widen,
            .is_active = (SDL_GetWindowFlags(display.sdl_window()) & SDL_WINDOW_INPUT_FOCUS) != 0,
            .find_display = [&display] { return display_around(display); }};
}

}  // namespace ivra
