// The one way from what a player does to what happens, in the library and in a running game. It takes all
// events, gives each to whom it is meant for, and tells whoever fills the window what is left for them:
//
//     Menus menus({games, choices, display, ...});
//     while (!end) carry_out(menus.next());
//
// With Request::What::Frame nothing else is left: a game runs its next frame, and who stands still rests.
//
//     if (menus.takes_frame()) ... draws again ...
//     menus.rest();
//
// The settings window and the bar show and change the settings by themselves.
#pragma once

#include <SDL3/SDL_events.h>

#include <cstdint>
#include <memory>
#include <optional>
#include <string>

#include "host/input/earlier_keys.h"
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
    uint32_t returns() const { return returns_; }  // of the player, from another window or a dialog

    // --- While nothing runs: draws an open menu where it has changed, and waits a moment
    void rest();
    // Whether what stands behind is to be drawn now. What an event changes is seen after some frames.
    bool takes_frame();
    void draw_again() { frames_left_ = frames_after_event; }
    bool has_settled() const { return frames_left_ == 0; }

    // --- The settings window
    void open(std::optional<MenuTab> tab = {});  // none: the one that was open last
    bool is_open() const { return menu_.is_open(); }
    Menu& menu() { return menu_; }

    // --- Over a game
    std::shared_ptr<const MenuPicture> draw_bar(const BarStatus& status) { return bar_.draw(status); }
    bool shows_bar() const { return bar_.shows(); }
    void show_bar(std::optional<int32_t> open_menu) { bar_.show(open_menu); }  // as a moved mouse does
    void say(std::string message) { bar_.say(std::move(message)); }

    // --- Without a game. What is drawn between the two fills the window, below the bar.
    WidgetContext begin_picture();
    void end_picture(WidgetContext& widgets);

private:
    // A list opens in the second, and its choice shows in the third.
    static constexpr int32_t frames_after_event = 3;

    bool poll_event(SDL_Event& event);
    void take_event(SDL_Event event);
    void follow_window(const SDL_Event& event);
    void follow_hand(const SDL_Event& event);
    void follow_sound_devices(const SDL_Event& event);
    void set_away(bool away);  // another window is active
    void ask_for(Hotkey hotkey);
    bool carry_out(const Request& request);
    void take_answer(const FileDialog::Answer& answer);
    void take_choices();
    void show_or_hide_cursor() const;

    MenuWorld world_;
    Menu menu_;
    MenuBar bar_;
    Navigation navigation_;
    EarlierKeys earlier_keys_;

    uint32_t choices_taken_;  // their version
    bool was_open_ = false;   // the menu, at the last look
    bool is_away_ = false;
    bool has_pumped_ = false;       // SDL has looked for events since the last frame
    bool is_used_ = false;          // keys or buttons have acted on the menu since then
    bool may_change_rows_ = false;  // true from a press until a setting changes
    uint32_t returns_ = 0;
    int32_t frames_left_ = frames_after_event;
    uint64_t rested_ = 0;  // ns, at the last time
};

}  // namespace ivra
