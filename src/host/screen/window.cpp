/*
 * Opens an SDL window and switches it between windowed and full-screen states, remembering the
 * size to return to. Window managers may apply changes late, so the code syncs with SDL before it
 * relies on a result. windowed_ follows the real size while the window is in its normal state;
 * wanted_ and given_ tell a size that was cut to fit the display from one that the player chose.
 * If a full-screen request has no visible effect and the window manager does not stretch windows
 * itself, the window is stretched by hand, and place_before_ keeps its old position.
 */
#include "host/screen/window.h"

#include <SDL3/SDL.h>

#include <cstdio>

#include "host/input/keys_held_before_focus.h"
#include "host/screen/window_icon.h"
#include "platform/window_manager.h"
#include "platform/x_errors.h"

namespace ivra {

namespace {

constexpr WindowSize smallest = {screen_width, screen_height};

// Rejects zero and negative sides first, because a negative side would become a huge number in the
// unsigned size.
std::optional<WindowSize> size_of(const SDL_Rect& area) {
    if (area.w <= 0 || area.h <= 0) return {};
    return WindowSize{static_cast<uint32_t>(area.w), static_cast<uint32_t>(area.h)};
}

void set_icon(SDL_Window* window) {
    std::vector<uint8_t> pixels = window_icon();
    constexpr int side = window_icon_side;
    // The surface only borrows the pixels, so the vector must live until the surface is destroyed.
    SDL_Surface* const icon =
        SDL_CreateSurfaceFrom(side, side, SDL_PIXELFORMAT_ABGR8888, pixels.data(), 4 * side);
    if (!icon || !SDL_SetWindowIcon(window, icon))
        std::fprintf(stderr, "ERROR: no icon for the window: '%s'\n", SDL_GetError());
    SDL_DestroySurface(icon);
}

// The largest area that the window's contents can cover. Panels and the window's own borders need the rest of
// the display.
std::optional<SDL_Rect> free_area(SDL_Window* window) {
    SDL_Rect free{};
    if (!SDL_GetDisplayUsableBounds(SDL_GetDisplayForWindow(window), &free)) return {};
    int top = 0, left = 0, bottom = 0, right = 0;
    SDL_GetWindowBordersSize(window, &top, &left, &bottom, &right);
    // With a 30-high title bar and no other borders, a usable area of 1920 by 1050 at (0, 0)
    // becomes 1920 by 1020 at (0, 30).
    return SDL_Rect{free.x + left, free.y + top, free.w - left - right, free.h - top - bottom};
}

// Centres the window and its title bar together. SDL would push a tall window's title bar off the top of the
// display.
void centre(SDL_Window* window, const WindowSize& size) {
    const std::optional<SDL_Rect> free = free_area(window);
    if (!free) return;
    SDL_SetWindowPosition(window, free->x + (free->w - static_cast<int>(size.width)) / 2,
                          free->y + (free->h - static_cast<int>(size.height)) / 2);
}

// True if the window manager stretches full-screen windows over the whole display, which can take a moment.
// If false, Ivra must stretch the window.
bool is_filled_by_manager(SDL_Window* window) {
    const SDL_PropertiesID properties = SDL_GetWindowProperties(window);
    return window_manager_fills_displays(
        SDL_GetPointerProperty(properties, SDL_PROP_WINDOW_X11_DISPLAY_POINTER, nullptr));
}

// Multiplies in 64 bits, since the product of two lengths can exceed 32 bits. The division rounds
// down.
uint32_t scaled(uint32_t length, uint32_t by, uint32_t from) {
    return static_cast<uint32_t>(uint64_t{length} * by / from);
}

}  // namespace

// Fits the width first, then the height. 1600 by 1200 in an area of 1280 by 720 first becomes 1280
// by 960, then 960 by 720. The second step only shrinks, so the width still fits.
WindowSize fitted_size(WindowSize wanted, const WindowSize& free_area) {
    if (wanted.width > free_area.width)
        wanted = {free_area.width, scaled(wanted.height, free_area.width, wanted.width)};
    if (wanted.height > free_area.height)
        wanted = {scaled(wanted.width, free_area.height, wanted.height), free_area.height};
    return wanted;
}

std::unique_ptr<Window> Window::open(const GraphicsInterface& graphics) {
    take_x_errors();
    KeysHeldBeforeFocus::watch_windows();
    graphics.set_window_attributes();
    SDL_Window* const window = SDL_CreateWindow("Ivra", smallest.width, smallest.height,
                                                graphics.window_flags | SDL_WINDOW_RESIZABLE);
    if (!window) {
        std::fprintf(stderr, "ERROR: could not create SDL window: '%s'\n", SDL_GetError());
        return nullptr;
    }
    SDL_SetWindowMinimumSize(window, smallest.width, smallest.height);
    set_icon(window);
    centre(window, smallest);
    // The constructor is private, so std::make_unique cannot call it.
    return std::unique_ptr<Window>(new Window(window));
}

// Pointers from sdl() are invalid after this, so whatever uses them must be gone first.
Window::~Window() {
    SDL_DestroyWindow(window_);
}

// Counts real pixels, which can differ from the window units used by the other sizes if the
// desktop is scaled.
WindowSize Window::pixels() const {
    int width = 0, height = 0;
    SDL_GetWindowSizeInPixels(window_, &width, &height);
    return {static_cast<uint32_t>(width), static_cast<uint32_t>(height)};
}

void Window::set_size(const WindowSize& size) {
    SDL_SetWindowSize(window_, static_cast<int>(size.width), static_cast<int>(size.height));
}

void Window::set_full_screen(bool full_screen) {
    SDL_Point place{};
    // Read before the switch, because afterwards the old position can no longer be asked for.
    SDL_GetWindowPosition(window_, &place.x, &place.y);
    SDL_SetWindowFullscreen(window_, full_screen);
    SDL_SyncWindow(window_);
    made_full_screen_ = full_screen;
    if (!full_screen && place_before_) {
        SDL_SetWindowPosition(window_, place_before_->x, place_before_->y);
        place_before_.reset();
    }
    // Stretching by hand is the last resort: it is skipped if the request worked or if the window
    // manager will do it. made_full_screen_ must be set by now, since is_full_screen() reads it.
    if (!full_screen || is_full_screen() || is_filled_by_manager(window_)) return;
    SDL_Rect bounds{};
    if (!SDL_GetDisplayBounds(display(), &bounds)) return;
    place_before_ = place;
    SDL_SetWindowPosition(window_, bounds.x, bounds.y);
    SDL_SetWindowSize(window_, bounds.w, bounds.h);
}

bool Window::is_maximised() const {
    return (SDL_GetWindowFlags(window_) & SDL_WINDOW_MAXIMIZED) != 0;
}

// Waits until the window is no longer maximised. SDL's own wait is too short on a busy desktop.
void Window::restore() {
    constexpr uint64_t patience = 1000;  // ms
    const uint64_t end = SDL_GetTicks() + patience;
    SDL_RestoreWindow(window_);
    // Syncs at least once, then repeats until the state has changed or a second has passed. The
    // window may thus still be maximised on return.
    do {
        SDL_SyncWindow(window_);
    } while (is_maximised() && SDL_GetTicks() < end);
}

// The windowed size comes first, so that it is already stored when full screen starts and can be
// used on leaving it.
void Window::resize(const WindowSize& wanted, bool full_screen) {
    set_windowed_size(wanted);
    if (full_screen) set_full_screen(true);
    SDL_SyncWindow(window_);
}

void Window::set_windowed_size(const WindowSize& wanted) {
    const std::optional<SDL_Rect> free = free_area(window_);
    const std::optional<WindowSize> room = free ? size_of(*free) : std::nullopt;
    wanted_ = wanted;
    // Both are set before the full-screen check, so a size chosen in full screen is kept for
    // toggle_full_screen() to apply later.
    windowed_ = given_ = room ? fitted_size(wanted, *room) : wanted;
    if (is_full_screen()) return;
    if (is_maximised()) restore();  // a maximised window cannot be resized
    set_size(windowed_);
    centre(window_, windowed_);
    SDL_SyncWindow(window_);
    // Takes the size that the window really got. If the window manager adjusted it slightly,
    // wanted_size() must not mistake that for a change by the player.
    given_ = windowed_size();
}

// If 1600 by 1200 was asked for and 960 by 720 was given, this returns 1600 by 1200 until the
// window's size differs from 960 by 720.
WindowSize Window::wanted_size() {
    const WindowSize now = windowed_size();
    return now == given_ ? wanted_ : now;
}

bool Window::covers_display() const {
    const std::optional<WindowSize> display = display_size();
    int width = 0, height = 0;
    if (!display || !SDL_GetWindowSize(window_, &width, &height)) return false;
    return width >= static_cast<int>(display->width) && height >= static_cast<int>(display->height);
}

// Covering the display counts only after set_full_screen(true), so a window that is merely that
// large is not taken for full screen.
bool Window::is_full_screen() const {
    // Some window managers make the window fill the display, but do not report it as full screen.
    return SDL_GetWindowFlags(window_) & SDL_WINDOW_FULLSCREEN || (made_full_screen_ && covers_display());
}

// Updates windowed_ only in the normal state. Otherwise the size of a maximised or stretched
// window would replace the one to return to.
WindowSize Window::windowed_size() {
    constexpr SDL_WindowFlags not_windowed =
        SDL_WINDOW_FULLSCREEN | SDL_WINDOW_MINIMIZED | SDL_WINDOW_MAXIMIZED;
    SDL_Rect now{};
    const bool is_windowed = SDL_GetWindowSize(window_, &now.w, &now.h) && !covers_display() &&
                             !(SDL_GetWindowFlags(window_) & not_windowed);
    if (is_windowed) windowed_ = size_of(now).value_or(windowed_);
    return windowed_;
}

void Window::toggle_full_screen() {
    const bool was_full_screen = is_full_screen();
    // On the way into full screen, this call stores the current size in windowed_. On the way out,
    // it returns the stored one.
    const WindowSize windowed = windowed_size();
    set_full_screen(!was_full_screen);
    if (was_full_screen) set_size(windowed);
    SDL_SyncWindow(window_);
}

std::optional<WindowSize> Window::display_size() const {
    SDL_Rect bounds{};
    if (!SDL_GetDisplayBounds(display(), &bounds)) return {};
    return size_of(bounds);
}

SDL_DisplayID Window::display() const {
    return SDL_GetDisplayForWindow(window_);
}

std::optional<float> Window::refresh_rate() const {
    const SDL_DisplayMode* const mode = SDL_GetCurrentDisplayMode(display());
    // SDL uses a rate of 0 for an unspecified one.
    if (!mode || mode->refresh_rate == 0) return {};
    return mode->refresh_rate;
}

}  // namespace ivra
