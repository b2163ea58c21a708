// The menu in a real window, used as a player does: with keys, pads and the mouse.
#pragma once

#include <SDL3/SDL.h>

#include <memory>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "host/input/key_event.h"
#include "host/input/virtual_device.h"
#include "host/screen/window_test.h"
#include "host/ui/menus.h"
#include "library/game_fixture.h"

namespace ivra {

class MenusTest : public WindowTest {
protected:
    // In the library, or with the running game of this name.
    void start(const std::string& games, const std::string& game = "") {
        ASSERT_TRUE(load_text(games_, list_of(games)));
        game_.is_played = !game.empty();
        if (game_.is_played) game_ = game_description(games_, game).value();
        choices_.change({{"menu", "animations", "off"}});
        display_ = make_display(choices_.run());
        ASSERT_TRUE(display_);
        controls_.emplace(keyboard_, gamepads_, game_, settings_, open_wheel_motor, find_pointers_);
        menus_.emplace(MenuWorld{games_, choices_, *display_, keyboard_, *controls_, dialog_,
                                 game_.is_played ? &game_ : nullptr});
        settle();
    }

    // Takes all events, and draws until what they changed is seen. `asked_`: what was left to others.
    void settle() {
        do {
            for (Request request; (request = menus_->next()).what != Request::What::Frame;)
                asked_.push_back(request);
            if (!menus_->is_open()) menus_->takes_frame();
            menus_->rest();
        } while (!menus_->has_settled());
    }
    std::vector<Request::What> asked() {
        std::vector<Request::What> asked;
        for (const Request& request : std::exchange(asked_, {})) asked.push_back(request.what);
        return asked;
    }

    void press(SDL_Keycode key, bool down, SDL_Keymod modifiers = 0) {
        SDL_Event event = key_event(key, down, modifiers);
        event.key.windowID = window();
        SDL_PushEvent(&event);
        settle();
    }
    void tap(SDL_Keycode key, SDL_Keymod modifiers = 0) {
        for (const bool down : {true, false}) press(key, down, modifiers);
    }
    void tap(VirtualDevice& pad, SDL_GamepadButton button) {
        for (const bool down : {true, false}) {
            pad.button(button, down);
            settle();
        }
    }
    void click(float x, float y) {
        SDL_WarpMouseInWindow(display_->sdl_window(), x, y);
        settle();
        for (const bool down : {true, false}) {
            SDL_Event event{};
            event.type = down ? SDL_EVENT_MOUSE_BUTTON_DOWN : SDL_EVENT_MOUSE_BUTTON_UP;
            event.button.windowID = window();
            event.button.button = SDL_BUTTON_LEFT;
            event.button.down = down;
            event.button.x = x;
            event.button.y = y;
            SDL_PushEvent(&event);
            settle();
        }
    }
    SDL_WindowID window() const { return SDL_GetWindowID(display_->sdl_window()); }

    GameList games_;
    Settings settings_;
    Choices choices_{settings_, "", {}};
    Game game_;
    Keyboard keyboard_;
    GamepadSystem gamepads_;
    Pointers::FindDevices find_pointers_ = system_devices;
    FileDialog dialog_;
    std::unique_ptr<Display> display_;
    std::optional<Controls> controls_;
    std::optional<Menus> menus_;
    Requests asked_;
};

}  // namespace ivra
