// The bar over a game's picture, or over the library, and the messages that fade below. The bar belongs to
// the mouse: it shows while the mouse moves, unless that plays the game.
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

    // True: it was meant for the bar alone.
    bool take_event(const SDL_Event& event);

    // Shows it for four seconds.
    void say(std::string message);

    // --- In the library, where the bar always shows, in a frame of somebody else's
    void draw_in(WidgetContext& widgets, const BarStatus& status);
    bool take_step(MenuStep step);  // a pad's; true: it was for the bar's open menu
    MenuSteps take_steps() { return std::exchange(steps_, {}); }  // that the kit is to take there

    // --- Over a game
    // None while neither bar nor message shows. Where no title tells of a pause, a message does that stays.
    std::shared_ptr<const MenuPicture> draw(const BarStatus& status);
    bool is_in_use() const { return pointer_ && (is_open_ || is_over_ || pressed_buttons_ != 0); }
    // As long as none of these shows, nothing changes for the bar's sake.
    bool shows() const { return has_mouse() || !message_.empty(); }
    bool has_mouse() const { return pointer_.has_value(); }  // the bar itself shows

    void show(std::optional<int32_t> open_menu = {});  // as a moved mouse does
    void hide();

private:
    bool hears_keys() const;
    void show_or_hide();
    void draw_bar(WidgetContext& widgets, const BarStatus& status);
    void draw_message(const WidgetContext& widgets, const std::string& message, float opacity);
    float message_opacity() const;  // it fades at its end

    MenuWorld& world_;
    Menu& menu_;
    std::optional<MenuPointer> pointer_;  // while the bar shows
    uint64_t shown_until_ = 0;            // ms
    std::optional<int32_t> open_menu_;    // with the next frame
    MenuSteps steps_;
    uint32_t pressed_buttons_ = 0;  // of the mouse, on the bar; bit n for button n
    bool hears_key_ = false;        // the one that was pressed last, for as long as it repeats

    // Of the last frame.
    bool is_open_ = false;  // one of its menus
    bool is_over_ = false;  // the pointer
    float height_ = 0;

    std::string message_;
    uint64_t message_end_ = 0;  // ms
};

}  // namespace ivra
