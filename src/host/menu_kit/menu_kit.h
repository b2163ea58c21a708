// Draws the menu with Dear ImGui, in Ivra's font and colours. After begin_frame(), draw with ImGui or with
// the widgets. end_frame() then returns the finished picture.
//
//     MenuKit kit(window);  // when a menu is first needed
//     ...
//     kit.handle_event(event);
//     ...
//     WidgetContext widgets = kit.begin_frame({.theme = &menu_theme(key), .focus = &focus, .steps = steps});
//     ... ImGui::Begin("Ivra"), a page, ImGui::End() ...
//     display.show_menu(kit.end_frame());
//
// Draw the menu three times after each event, because a widget's change only shows in the next frame, and a
// list takes two frames to open. Keep a MenuPointer object while the menu has the mouse. Only create one kit
// at a time, and use it on the main thread. It needs no graphics interface.
#pragma once

#include <SDL3/SDL_events.h>
#include <SDL3/SDL_video.h>

#include <map>
#include <memory>
#include <optional>
#include <span>
#include <utility>
#include <vector>

#include "host/menu_kit/focus.h"
#include "host/menu_kit/fonts.h"
#include "host/menu_kit/theme.h"
#include "host/menu_kit/widgets.h"
#include "host/render/menu_picture.h"

namespace ivra {

// The size of the menu inside the program's window, and the factor for all lengths in the menu.
struct MenuSize {
    float width, height, scale;
};
MenuSize menu_size(float window_width, float window_height);

struct MenuFrame {
    const MenuTheme* theme = &menu_themes().front();
    MenuFocus* focus = nullptr;  // if null, keys and pads only work in lists, menus and dialogs
    MenuSteps steps = {};
    bool ignores_input = false;  // true for a message over the running game, which still gets all input
};

class MenuKit {
public:
    explicit MenuKit(SDL_Window* window);
    ~MenuKit();
    MenuKit(const MenuKit&) = delete;
    MenuKit& operator=(const MenuKit&) = delete;

    // Call this for keyboard, mouse and window events. Pads only reach the menu as MenuSteps.
    void handle_event(const SDL_Event& event);
    // Call this when the player uses keys or a pad. The menu then ignores the pointer until the player uses
    // the mouse again.
    void rest_pointer();

    WidgetContext begin_frame(const MenuFrame& frame);
    std::shared_ptr<const MenuPicture> end_frame();

    // --- The menu's state after the last frame
    // True if a list, a menu or a dialog is open. ImGui then handles the keyboard itself, so don't turn keys
    // into MenuSteps.
    bool has_popup() const;
    bool takes_text() const;   // true while the player types into a text field
    bool wants_mouse() const;  // true if the pointer is over a part of the menu
    void close_popups();       // closes lists and menus, but not dialogs

private:
    void use() const;  // selects this kit's ImGui context
    void add_font(std::span<const uint8_t> file, uint32_t number);
    bool pointer_rests();
    void fit_style(const MenuTheme& theme);
    void steer_popup(const MenuSteps& steps) const;
    void take_letters(const ImDrawData& drawn);

    SDL_Window* const window_;
    ImGuiContext* const context_;
    MenuFocus* focus_ = nullptr;  // the focus of the current frame
    bool close_popups_ = false;
    // Where the mouse rests while the menu ignores it. Empty if the menu uses the mouse.
    std::optional<std::pair<float, float>> rests_at_;
    int32_t frames_of_use_ = 0;  // frames that ImGui may still need for the last click or scroll
    std::vector<std::shared_ptr<const MenuImage>> images_;
    std::map<int, std::shared_ptr<const MenuImage>> letters_;  // images of letters, by ImGui's texture number
};

}  // namespace ivra
