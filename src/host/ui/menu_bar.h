// The menu bar at the top of the window, and the messages at the bottom. During a game, the bar appears when
// the mouse moves, unless the mouse controls the game.
#pragma once

#include <SDL3/SDL_events.h>

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <utility>

#include "host/menu_kit/menu_pointer.h"
#include "host/ui/bar_menus.h"
#include "host/ui/menu.h"

namespace ivra {

class MenuBar {
public:
    MenuBar(MenuWorld& world, Menu& menu) : world_(world), menu_(menu) {}

    // True if the event was only for the bar.
    bool handle_event(const SDL_Event& event);

    // Shows a message for four seconds.
    void say(std::string message);

    // --- In the library, where the bar is always visible. The caller begins and ends the frame.
    void draw_in(WidgetContext& widgets, const BarStatus& status);
    bool take_step(MenuStep step);  // navigates in the bar's open menu with a pad; false if no menu is open
    MenuSteps take_steps() { return std::exchange(steps_, {}); }  // to be passed to the menu kit

    // --- Over a game
    // Null if neither the bar nor a message is visible. In full screen, the message "Paused" stays while the
    // game is paused, because there is no window title to say so.
    std::shared_ptr<const MenuPicture> draw(const BarStatus& status);
    bool is_in_use() const { return pointer_ && (is_open_ || is_over_ || pressed_buttons_ != 0); }
    // True while the bar or a message is visible.
    bool shows() const { return is_visible() || !message_.empty(); }
    bool is_visible() const { return pointer_.has_value(); }  // not counting messages

    void show(std::optional<int32_t> open_menu = {});  // visible for a moment, as if the mouse had moved
    void hide();

private:
    bool hears_keys() const;
    void show_or_hide();
    void draw_bar(WidgetContext& widgets, const BarStatus& status);
    void draw_message(const WidgetContext& widgets, const std::string& message, float opacity);
    float message_opacity() const;  // below 1 while the message fades out

    MenuWorld& world_;
    Menu& menu_;
    std::optional<MenuPointer> pointer_;  // exists while the bar is visible
    uint64_t shown_until_ = 0;            // ms
    std::optional<int32_t> open_menu_;    // number of the menu to open in the next frame
    MenuSteps steps_;
    uint32_t pressed_buttons_ = 0;  // mouse buttons pressed on the bar; bit n for button n
    bool hears_key_ = false;        // the bar got the last key press, so it also gets the key's repeats

    // As of the last frame.
    bool is_open_ = false;  // one of the bar's menus is open
    bool is_over_ = false;  // the pointer is over the bar
    float height_ = 0;

    std::string message_;
    uint64_t message_end_ = 0;  // ms
};

}  // namespace ivra
