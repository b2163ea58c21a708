// The window itself: its size, its place on the desktop and what display it lies on.
#pragma once

#include <SDL3/SDL_video.h>

#include <cstdint>
#include <memory>
#include <optional>
#include <string>

#include "host/render/placement.h"

namespace ivra {

// As large as the display's free area allows, in the same shape. Both are without the window's borders.
WindowSize fitted_size(const WindowSize& wanted, const std::optional<WindowSize>& free_area);

class Window {
public:
    // Of 640 by 480, in the middle of the display. None, after one error line, when it cannot be made.
    static std::unique_ptr<Window> open(SDL_WindowFlags graphics);
    ~Window();
    Window(const Window&) = delete;
    Window& operator=(const Window&) = delete;

    SDL_Window* sdl() const { return window_; }
    WindowSize pixels() const;
    void set_title(const std::string& title) { SDL_SetWindowTitle(window_, title.c_str()); }

    void resize(const WindowSize& wanted, bool full_screen);
    void toggle_full_screen();
    bool is_full_screen() const;
    // The size that the window has, or had before it filled the screen.
    const WindowSize& windowed_size();
    bool player_resized();  // whether it is the player who gave it

    // --- Its display; nothing when the system does not tell
    std::optional<WindowSize> display_size() const;
    std::optional<float> refresh_rate() const;

private:
    explicit Window(SDL_Window* window) : window_(window) {}
    bool covers_display(const WindowSize& size) const;

    SDL_Window* const window_;
    WindowSize windowed_{640, 480};
    bool player_resized_ = false;
    bool full_screen_ = false;  // made so by toggle_full_screen() or resize()
};

}  // namespace ivra
