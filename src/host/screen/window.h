// The window itself: its size, its place on the desktop, and the display that it is on.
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

// Shrinks a window's size to fit into the display's free area, without changing its shape.
WindowSize fitted_size(WindowSize wanted, const WindowSize& free_area);

class Window {
public:
    // Opens a window of 640 by 480 in the middle of the display. Prints an error line and returns null if
    // that fails.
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
    WindowSize windowed_size();  // the current size, or the last size before full screen
    // Takes effect at once, or when the window leaves full screen.
    void set_windowed_size(const WindowSize& wanted);
    // The size that was last set, even if it did not fit the display. After the player has resized the
    // window, this is the window's current size.
    WindowSize wanted_size();

    // --- The display that the window is on. Size and refresh rate are empty if unknown.
    std::optional<WindowSize> display_size() const;
    SDL_DisplayID display() const;
    std::optional<float> refresh_rate() const;

private:
    explicit Window(SDL_Window* window) : window_(window) {}
    bool covers_display() const;
    void set_full_screen(bool full_screen);
    void set_size(const WindowSize& size);
    void restore();  // ends the maximised state

    SDL_Window* const window_;
    WindowSize windowed_{screen_width, screen_height};
    // `wanted_` is the last size that was asked for. `given_` is the size that the window got, which is
    // smaller if the display has too little room.
    WindowSize wanted_ = windowed_, given_ = windowed_;
    bool made_full_screen_ = false;
    // The window's position before Ivra stretched it over the whole display. Empty if the window is not
    // full-screen, or if the window manager stretched it.
    std::optional<SDL_Point> place_before_;
};

}  // namespace ivra
