// The settings window, which is shown over a running game or the library. It changes settings itself. For
// everything else, it adds a request to MenuWorld::requests. The class Menus passes on the events, and
// decides when the window is drawn.
#pragma once

#include <SDL3/SDL_events.h>

#include <array>
#include <memory>
#include <optional>
#include <span>

#include "host/menu_kit/menu_kit.h"
#include "host/menu_kit/menu_pointer.h"
#include "host/ui/menu_page.h"
#include "host/ui/menu_world.h"
#include "host/ui/pages/pages.h"
#include "options/hotkeys.h"

namespace ivra {

class Menu {
public:
    explicit Menu(MenuWorld& world) : world_(world) {}
    ~Menu();
    Menu(const Menu&) = delete;
    Menu& operator=(const Menu&) = delete;

    void open(std::optional<MenuTab> tab = {});  // empty: the tab that was open last
    bool is_open() const { return pointer_.has_value(); }
    void close();

    // Call this only while the menu is open. `steps` and `hotkey`: what the event triggers.
    void handle_event(const SDL_Event& event, std::span<const MenuStep> steps, std::optional<Hotkey> hotkey);
    // True if the menu must be drawn again, even without an event.
    bool needs_frame() const { return page_->needs_frame(); }
    void show();
    std::shared_ptr<const MenuPicture> make_picture();  // draws the menu without showing it

    // The player's hotkeys. They always include a key and a pad button that close the menu.
    Hotkeys hotkeys() const;

    const MenuFocus& focus() const { return focus_; }
    MenuKit& kit();  // the kit also draws the bar, messages and the library

private:
    bool take_hotkey(Hotkey hotkey);
    void take_step(MenuStep step);
    void go_to(MenuTab tab);
    void go_back();

    MenuWorld& world_;
    std::unique_ptr<MenuKit> kit_;                            // null until something is drawn with it
    std::optional<MenuPointer> pointer_;                      // exists while the menu is open
    std::array<std::unique_ptr<MenuPage>, menu_tabs> pages_;  // null: page not opened yet
    MenuTab tab_ = MenuTab::Input;
    MenuPage* page_ = nullptr;  // the page of `tab_`; null until the menu is first open

    MenuFocus focus_;
    // What the player has pressed since the last frame.
    MenuSteps steps_;
    PageSteps page_steps_;
    std::optional<Hotkey> clicked_;  // a hotkey whose name in the footer was clicked
};

}  // namespace ivra
