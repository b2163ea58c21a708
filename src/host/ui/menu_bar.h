// The bar over a game's picture, or over the library, and the messages that fade below. The bar belongs to
// the mouse: it shows while the mouse moves, unless that plays the game.
//
//     MenuBar bar(menu);
//     while (...) {
//         if (!bar.take_event(event)) ... the game's ...
//         display.set_overlay(bar.draw(status));  // before each frame
//         carry_out(world.requests);
//     }
#pragma once

#include <SDL3/SDL_events.h>

#include <cstdint>
#include <memory>
#include <optional>
#include <string>

#include "host/menu_kit/menu_pointer.h"
#include "host/ui/bar_menus.h"
#include "host/ui/menu.h"

namespace ivra {

class MenuBar {
public:
    explicit MenuBar(Menu& menu) : menu_(menu), world_(menu.world()) {}

    // True: it was meant for the bar alone.
    bool take_event(const SDL_Event& event);

    // Shows it for four seconds.
    void say(std::string message);

    // In a frame of somebody else's, where the bar always shows. It gets its events through the kit.
    void draw_in(WidgetContext& widgets, const BarStatus& status);
    bool shows_message() const { return !message_.empty(); }

    // None while neither bar nor message shows.
    std::shared_ptr<const MenuPicture> draw(const BarStatus& status);
    bool is_in_use() const { return pointer_ && (is_open_ || is_over_ || pressed_buttons_ != 0); }
    // As long as nothing shows, nothing has to be drawn for the bar's sake.
    bool shows() const { return pointer_.has_value() || !message_.empty(); }

    void show(std::optional<int32_t> open_menu = {});  // as a moved mouse does
    void hide();

private:
    void show_or_hide();
    void draw_bar(WidgetContext& widgets, const BarStatus& status);
    void draw_message(const WidgetContext& widgets);

    Menu& menu_;
    MenuWorld& world_;
    std::optional<MenuPointer> pointer_;  // while the bar shows
    uint64_t shown_until_ = 0;            // ms
    std::optional<int32_t> open_menu_;    // with the next frame
    uint32_t pressed_buttons_ = 0;        // of the mouse, on the bar; bit n for button n

    // Of the last frame.
    bool is_open_ = false;  // one of its menus
    bool is_over_ = false;  // the pointer
    float height_ = 0;

    std::string message_;
    uint64_t message_end_ = 0;  // ms
};

}  // namespace ivra
