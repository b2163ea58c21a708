// The window itself: its size, its place on the desktop and what display it lies on.
#pragma once

#include <SDL3/SDL_video.h>

#include <cstdint>
#include <memory>
#include <optional>
#include <string>

#include "host/render/host_graphics.h"
#include "host/render/placement.h"
#include "machine/frame_inputs.h"

namespace ivra {

// The wanted size, or one of the same shape that the free area of the display has room for.
WindowSize fitted_size(WindowSize wanted, const WindowSize& free_area);

class Window {
public:
    // Of 640 by 480, in the middle of the display. None, after one error line, when there can be no window.
    static std::unique_ptr<Window> open(const GraphicsInterface& graphics);
    ~Window();
    Window(const Window&) = delete;
    Window& operator=(const Window&) = delete;

    SDL_Window* sdl() const { return window_; }
    WindowSize pixels() const;
    void set_title(const std::string& title) { SDL_SetWindowTitle(window_, title.c_str()); }

    void resize(const WindowSize& wanted, bool full_screen);
    bool is_full_screen() const;
    bool is_maximised() const;
    void toggle_full_screen();
    WindowSize windowed_size();  // as it is, or was before the window filled the screen
    // At once, or when it no longer fills the screen.
    void set_windowed_size(const WindowSize& wanted);
    // What was asked for last, also where the display had no room for it, until somebody drags the window.
    WindowSize wanted_size();

    // --- Its display. Nothing when the system does not tell.
    std::optional<WindowSize> display_size() const;
    SDL_DisplayID display() const;  // that it is on
    std::optional<float> refresh_rate() const;

private:
    explicit Window(SDL_Window* window) : window_(window) {}
    bool covers_display() const;
    void set_full_screen(bool full_screen);
    void set_size(const WindowSize& size);
    void restore();  // from being maximised

    SDL_Window* const window_;
    WindowSize windowed_{screen_width, screen_height};
    WindowSize wanted_ = windowed_, given_ = windowed_;  // given: what the display made of it
    bool made_full_screen_ = false;
    std::optional<SDL_Point> place_before_;  // that, where no window manager fills the screen
};

}  // namespace ivra
