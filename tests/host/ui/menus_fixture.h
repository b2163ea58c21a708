// The menu in a real window, used as a player does: with keys, pads and the mouse.
#pragma once

#include <SDL3/SDL.h>
#include <imgui.h>

#include <memory>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "host/input/key_event.h"
#include "host/input/virtual_device.h"
#include "host/screen/window_test.h"
#include "host/ui/menus.h"
#include "host/ui/started_ivra.h"

namespace ivra {

class MenusTest : public WindowTest, protected StartedIvra {
protected:
    void start(const std::string& games, const std::string& game = "") {
        choices_.change({{"menu", "animations", "off"}});
        ASSERT_NO_FATAL_FAILURE(StartedIvra::start(games, game));
        display_ = make_display(choices_.run());
        ASSERT_TRUE(display_);
        menus_.emplace(world(*display_));
        settle();
    }

    // Handles all events, and draws until their effects are visible. Adds the requests that Menus::next()
    // returns to `asked_`.
    virtual void settle() {
        do {
            for (Request request; (request = menus_->next()).what != Request::What::Frame;)
                asked_.push_back(request);
            if (!menus_->is_open()) menus_->take_redraw();
            menus_->rest();
        } while (!menus_->has_settled());
    }
    std::vector<Request::What> asked() {
        std::vector<Request::What> asked;
        for (const Request& request : std::exchange(asked_, {})) asked.push_back(request.what);
        return asked;
    }

    // Only queues the key event. The next settle() handles it.
    void push_key(SDL_Keycode key, bool down, SDL_Keymod modifiers = 0) const {
        SDL_Event event = key_event(key, down, modifiers);
        event.key.windowID = window();
        // On a busy computer, a tap may last so long that ImGui would repeat the key.
        if (ImGui::GetCurrentContext()) ImGui::GetIO().KeyRepeatDelay = 1e9f;
        SDL_PushEvent(&event);
    }
    void tap(SDL_Keycode key, SDL_Keymod modifiers = 0) {
        for (const bool down : {true, false}) {
            push_key(key, down, modifiers);
            settle();
        }
    }
    void tap(VirtualDevice& pad, SDL_GamepadButton button) {
        for (const bool down : {true, false}) {
            pad.button(button, down);
            settle();
        }
    }
    // Clicks where the mouse is.
    void click() {
        for (const bool down : {true, false}) {
            SDL_Event event{};
            event.type = down ? SDL_EVENT_MOUSE_BUTTON_DOWN : SDL_EVENT_MOUSE_BUTTON_UP;
            event.button.windowID = window();
            event.button.button = SDL_BUTTON_LEFT;
            event.button.down = down;
            SDL_GetMouseState(&event.button.x, &event.button.y);
            SDL_PushEvent(&event);
            settle();
        }
    }
    void click(float x, float y) {
        SDL_WarpMouseInWindow(display_->sdl_window(), x, y);
        settle();
        click();
    }
    // Sends text without key events, as an input method does.
    void type(const char* text) const {
        SDL_Event event{};
        event.type = SDL_EVENT_TEXT_INPUT;
        event.text.windowID = window();
        event.text.text = text;
        SDL_PushEvent(&event);
    }
    // The position of the item with the focus. The tabs are at position 0. -1 if no item has the focus.
    int focused() {
        const MenuFocus& focus = menus_->menu().focus();
        return focus.is_drawn() ? static_cast<int>(focus.place) : -1;
    }
    SDL_WindowID window() const { return SDL_GetWindowID(display_->sdl_window()); }

    std::unique_ptr<Display> display_;
    std::optional<Menus> menus_;
    Requests asked_;
};

}  // namespace ivra
