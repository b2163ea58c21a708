// Handles all input from the player, in the library and in a running game. Menus passes each event to the
// part that needs it. Some events ask the library or the game to do something. next() returns these requests:
//
//     Menus menus({games, choices, display, ...});
//     while (!end) carry_out(menus.next());
//
// Request::What::Frame means that all input has been handled. A running game then emulates its next frame.
// In the library, or while the game is paused, do this instead:
//
//     if (menus.take_redraw()) ... draws again ...
//     menus.rest();
//
// The settings window and the bar show and change the settings by themselves.
#pragma once

#include <SDL3/SDL_events.h>

#include <cstdint>
#include <memory>
#include <optional>
#include <string>

#include "host/input/keys_held_before_focus.h"
#include "host/ui/menu.h"
#include "host/ui/menu_bar.h"
#include "host/ui/menu_world.h"
#include "host/ui/navigation.h"
#include "host/ui/requests.h"

namespace ivra {

class Menus {
public:
    explicit Menus(const MenuWorld& world);

    Request next();
    MenuWorld& world() { return world_; }
    // How many times the player has come back from another window or a dialog.
    uint32_t returns() const { return returns_; }

    // --- While no game is running, or the game is paused
    // Draws an open menu if it has changed, and waits a moment.
    void rest();
    // True if the window must be redrawn now. This stays true for a few calls after an event, because some
    // effects become visible only in the second or third frame.
    bool take_redraw();
    void draw_again() { frames_left_ = frames_after_event; }
    bool has_settled() const { return frames_left_ == 0; }

    // --- The settings window
    void open(std::optional<MenuTab> tab = {});  // empty: the tab that was open last
    bool is_open() const { return menu_.is_open(); }
    Menu& menu() { return menu_; }

    // --- Over a game
    std::shared_ptr<const MenuPicture> draw_bar(const BarStatus& status) { return bar_.draw(status); }
    bool shows_bar() const { return bar_.shows(); }
    void show_bar(std::optional<int32_t> open_menu) { bar_.show(open_menu); }  // for a few seconds
    void say(std::string message) { bar_.say(std::move(message)); }

    // --- In the library. Draw the library between these two calls. end_picture() adds the menu bar.
    WidgetContext begin_picture();
    void end_picture(WidgetContext& widgets);

private:
    // A list opens in the second frame after an event. A choice from the list is visible in the third.
    static constexpr int32_t frames_after_event = 3;

    bool poll_event(SDL_Event& event);
    void handle_event(SDL_Event event);
    void follow_window(const SDL_Event& event);
    void note_last_device(const SDL_Event& event);
    void follow_sound_devices(const SDL_Event& event);
    void set_away(bool away);  // `away`: another window is active
    void ask_for(Hotkey hotkey);
    bool carry_out(const Request& request);
    void handle_answer(const FileDialog::Answer& answer);
    void take_choices();
    void show_or_hide_cursor() const;

    MenuWorld world_;
    Menu menu_;
    MenuBar bar_;
    Navigation navigation_;
    KeysHeldBeforeFocus keys_held_before_focus_;

    uint32_t choices_taken_;  // Choices::version() when the choices were last applied
    bool was_open_ = false;   // true if the menu was open when next() last checked
    bool is_away_ = false;
    bool has_pumped_ = false;       // SDL has looked for events since the last frame
    bool is_used_ = false;          // a key or button has been used in the menu since the last frame
    bool may_change_rows_ = false;  // a key or button has been used in the menu since the last take_choices()
    uint32_t returns_ = 0;
    int32_t frames_left_ = frames_after_event;
    uint64_t rested_ = 0;  // ns, when rest() was last called
};

}  // namespace ivra
