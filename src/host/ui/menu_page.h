// A page of the settings window. Each page is a class in its own file, together with a function that makes
// the page. MenuTab in pages/pages.h and the table in pages/pages.cpp list all pages. An example:
//
//     class LinkPage : public MenuPage {
//     public:
//         explicit LinkPage(MenuWorld& world) : world_(world) {}
//         void draw(WidgetContext& widgets, const PageSteps&) override {
//             widgets.begin_panel("THIS CABINET");
//             ...
//             if (widgets.row_choice({.label = "Link"}, {"Off", "On"}, is_on))
//                 world_.choices.change({{"network", "board", is_on ? "ring" : "none"}});
//             widgets.end_panel();
//         }
//         std::string hint() const override { return "These settings apply when a game starts."; }
//     ...
//     };
//     std::unique_ptr<MenuPage> make_link_page(MenuWorld& world) {
//         return std::make_unique<LinkPage>(world);
//     }
//
// A page keeps no copies of settings, but reads the current values in every frame. It is made when the player
// first opens it, and lives as long as the menu.
#pragma once

#include <SDL3/SDL_events.h>

#include <memory>
#include <string>

#include "host/menu_kit/widgets.h"
#include "host/ui/menu_world.h"

namespace ivra {

// What keys and pads can do on a page, besides moving the focus and pressing items.
struct PageSteps {
    bool clear = false;     // clears the item with the focus
    bool standard = false;  // resets the item with the focus to its default
    int32_t game = 0;       // how many games to go forward in the list, or back if negative
};

std::string why_no_settings_file();  // why changes are lost when the program ends

// Completes a hint such as "These settings apply to every game". Usually, this only adds a full stop. If the
// settings are not saved, the hint also says so and gives the reason.
std::string ended_hint(std::string text, const Choices& choices);
// Why the settings are not saved, as a sentence to add to a row's help text. Empty if they are saved.
std::string not_saved_note(const Choices& choices);

class MenuPage {
public:
    virtual ~MenuPage() = default;

    // Draws into the scrolling part of the window.
    virtual void draw(WidgetContext& widgets, const PageSteps& steps) = 0;
    // The text in the footer while no row shows its own help.
    virtual std::string hint() const = 0;
    // Draws the page's own footer, after everything else. Returns false if the page has no footer of its own.
    // The window then shows a help text instead.
    virtual bool draw_footer(WidgetContext&, const Box&) { return false; }
    virtual float footer_height(const WidgetContext&) const { return 0; }  // the footer's minimum height
    // True while the page needs the whole footer. The footer then shows neither a row's help text nor the
    // keys that close the menu.
    virtual bool fills_footer() const { return false; }

    // Called every 16 ms. True if something is moving or has changed since the page was drawn.
    virtual bool needs_frame() { return false; }

    // A page that waits for a key or a button sees every event first. True if the event was for the page.
    virtual bool handle_event(const SDL_Event&) { return false; }
    // True while the player is testing controls. Keys and pads don't navigate the menu until a hotkey ends
    // the test.
    virtual bool is_testing() const { return false; }
    // True if the page shows which pad buttons are pressed. Pad buttons then don't switch to another page or
    // game.
    virtual bool watches_pads() const { return false; }
    // Goes back within the page, for example by ending a test. Returns false if the page has nothing to end.
    // The menu then closes.
    virtual bool step_back() { return false; }
    // What step_back() would do, such as "stop the test". The footer shows this text. Empty if step_back()
    // would do nothing.
    virtual std::string back_does() const { return {}; }

    // Called when another page opens or the menu closes. The page then ends everything that the player has
    // begun, such as a test or typing.
    virtual void leave() {}
};

}  // namespace ivra
