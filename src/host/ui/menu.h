// The settings window over a running game, and over the library. It only shows, and changes the settings; all
// else it asks for in the requests of its world. Menus gives it its events and tells when it is to be drawn.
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

    void open(std::optional<MenuTab> tab = {});  // none: the one that was open last
    bool is_open() const { return pointer_.has_value(); }
    void close();

    // While it is open. `steps` and `hotkey`: what the event asks for.
    void take_event(const SDL_Event& event, std::span<const MenuStep> steps, std::optional<Hotkey> hotkey);
    bool needs_frame() const { return page_->needs_frame(); }  // without any event
    void show();
    std::shared_ptr<const MenuPicture> make_picture();  // that show() shows

    // The player's, as they count in the menu.
    Hotkeys hotkeys() const;

    const MenuFocus& focus() const { return focus_; }
    MenuKit& kit();  // also for whatever else is drawn with it: the bar, messages, the library

private:
    bool take_hotkey(Hotkey hotkey);
    void take_step(MenuStep step);
    void go_to(MenuTab tab);
    void go_back();

    MenuWorld& world_;
    std::unique_ptr<MenuKit> kit_;                            // not before something is first drawn with it
    std::optional<MenuPointer> pointer_;                      // while it is open
    std::array<std::unique_ptr<MenuPage>, menu_tabs> pages_;  // those that were opened
    MenuTab tab_ = MenuTab::Input;
    MenuPage* page_ = nullptr;  // of that tab; none before the menu is first open

    // For the next frame.
    MenuFocus focus_;
    MenuSteps steps_;
    PageSteps page_steps_;
    std::optional<Hotkey> clicked_;  // whose name in the footer was
};

}  // namespace ivra
