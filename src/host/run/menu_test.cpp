/*
 * Plays the part of the user by pushing key events into SDL's queue. after_frame() opens the menu
 * at multiples of every_, and in_menu() then presses one key per call.
 */
#include "host/run/menu_test.h"

#include <SDL3/SDL_events.h>
#include <SDL3/SDL_keyboard.h>

#include <string>

#include "base/environment.h"
#include "options/setting_values.h"

namespace ivra {

namespace {

constexpr int32_t most_frames = 1'000'000;

std::optional<int32_t> number(const char* variable, int32_t most) {
    return parse_whole_number(env_text(variable), 0, most);
}

void press(SDL_Keycode key, SDL_WindowID window = 0) {
    for (const bool down : {true, false}) {
        SDL_Event event{};
        event.type = down ? SDL_EVENT_KEY_DOWN : SDL_EVENT_KEY_UP;
        event.key.windowID = window;
        event.key.scancode = SDL_GetScancodeFromKey(key, nullptr);
        event.key.key = key;
        event.key.down = down;
        SDL_PushEvent(&event);
    }
}

}  // namespace

MenuTest::MenuTest() {
    every_ = static_cast<uint32_t>(number("IVRA_MENU_TEST", most_frames).value_or(0));
    // 0 switches the test off. Both other methods check for it, which also prevents a division by
    // zero.
    if (every_ == 0) return;
    if (const auto page = number("IVRA_MENU_PAGE", menu_tabs - 1)) page_ = static_cast<MenuTab>(*page);
    bar_menu_ = number("IVRA_BAR_MENU", most_frames);
    keys_.str(env_text("IVRA_MENU_KEYS"));
}

void MenuTest::after_frame(uint32_t frame, Menus& menus) const {
    if (every_ == 0 || frame % every_ != 0) return;
    if (bar_menu_)
        menus.show_bar(bar_menu_);
    else
        press(SDLK_ESCAPE);
}

void MenuTest::in_menu(Menus& menus) {
    // The next key waits until the menu has settled.
    if (every_ == 0 || !menus.has_settled()) return;
    std::string key = "Escape";
    // If no names are left, the failed read leaves `key` unchanged, so Escape closes the menu.
    keys_ >> key;
    press(SDL_GetKeyFromName(key.c_str()), SDL_GetWindowID(menus.world().display.sdl_window()));
}

}  // namespace ivra
