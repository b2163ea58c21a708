// The menu over a running game, and over the library.
//
//     Menu menu(world);
//     while (...) {
//         while (SDL_PollEvent(&event)) {
//             if (menu.is_open()) menu.take_event(event);
//             ...
//         }
//         if (menu.is_open()) menu.rest();  // draws what has changed, then waits a moment
//         carry_out(world.requests);
//     }
//
// What only shows, and what changes the settings, needs nobody else. Nothing is made before the menu is first
// opened.
#pragma once

#include <SDL3/SDL_events.h>

#include <array>
#include <cstdint>
#include <memory>
#include <optional>
#include <vector>

#include "host/menu_kit/menu_kit.h"
#include "host/menu_kit/menu_pointer.h"
#include "host/ui/menu_page.h"
#include "host/ui/menu_world.h"
#include "host/ui/navigation.h"
#include "host/ui/settings_window.h"
#include "options/hotkeys.h"

namespace ivra {

class Menu {
public:
    explicit Menu(const MenuWorld& world) : world_(world) {}
    ~Menu();
    Menu(const Menu&) = delete;
    Menu& operator=(const Menu&) = delete;

    // --- The settings window. Without a tab: the one that was open last.
    void open(std::optional<MenuTab> tab = {});
    bool is_open() const { return pointer_.has_value(); }
    void take_event(const SDL_Event& event);
    void rest();
    std::shared_ptr<const MenuPicture> make_picture();  // that rest() shows
    void close();
    const MenuFocus& focus() const { return focus_; }
    bool has_settled() const { return frames_left_ == 0; }  // what the last event changed is seen

    // For whatever else is drawn with it: the bar, messages, the library.
    MenuWorld& world() { return world_; }
    MenuKit& kit();
    const Hotkeys& hotkeys();  // the player's present ones
    std::vector<MenuStep> steps_of(const SDL_Event& event);

private:
    void read_choices();
    bool take_hotkey(Hotkey hotkey);
    void take_step(MenuStep step);
    void go_to(MenuTab tab);
    void go_back();
    MenuPage* page() const { return pages_[static_cast<size_t>(tab_)].get(); }

    MenuWorld world_;
    std::unique_ptr<MenuKit> kit_;
    std::optional<MenuPointer> pointer_;  // while it is open
    std::array<std::unique_ptr<MenuPage>, menu_tabs> pages_;
    MenuTab tab_ = MenuTab::Input;

    // As the player chose them last.
    uint32_t choices_version_ = 0;
    Hotkeys hotkeys_;
    std::optional<Navigation> navigation_;

    // For the next frame.
    MenuFocus focus_;
    MenuSteps steps_;
    PageSteps page_steps_;
    std::optional<Hotkey> clicked_;  // whose name in the footer was
    int32_t frames_left_ = 0;        // until what the last event changed has settled
    uint64_t looked_ = 0;            // ns
};

}  // namespace ivra
