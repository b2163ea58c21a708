// A page of the settings window. Each has a file of its own, with a function that makes it, and is named in
// pages/pages.h and pages/pages.cpp:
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
// A page shows what the settings and the running game hold now, and keeps no copy of it. It is made when it
// is first opened and lives as long as the menu.
#pragma once

#include <SDL3/SDL_events.h>

#include <memory>
#include <string>

#include "host/menu_kit/widgets.h"
#include "host/ui/menu_world.h"

namespace ivra {

// What keys and pads ask of a page besides moving about and pressing.
struct PageSteps {
    bool clear = false;     // what has the focus
    bool standard = false;  // the same back to its default
    int32_t game = 0;       // the games before and after, where the page is about one
};

std::string why_no_settings_file();  // where there is none, and changes last until the program ends

// For a page's hint: what is said, and whether Ivra keeps it. "These settings apply to every game" ends with
// a full stop or with the reason why they are not saved.
std::string ended_hint(std::string text, const Choices& choices);
// A sentence of its own, after the help of a row; empty where all is saved.
std::string not_saved_note(const Choices& choices);

class MenuPage {
public:
    virtual ~MenuPage() = default;

    // Into the scrolling part of the window.
    virtual void draw(WidgetContext& widgets, const PageSteps& steps) = 0;
    // In the footer, while no row tells its own help.
    virtual std::string hint() const = 0;
    // A footer of the page's own instead, the last thing that is drawn. False: it has none.
    virtual bool draw_footer(WidgetContext&, const Box&) { return false; }
    virtual float footer_height(const WidgetContext&) const { return 0; }  // at least
    // What it says there stands alone, without a row's help and the keys that lead out.
    virtual bool fills_footer() const { return false; }

    // Looked at every 16 ms: something moves or is another than it was drawn.
    virtual bool needs_frame() { return false; }

    // A page that waits for a key or a button sees every event first. True: it was meant for the page.
    virtual bool take_event(const SDL_Event&) { return false; }
    // While the page shows what keys and pads play, they do nothing else, but that the menu's hotkey ends it.
    virtual bool keeps_still() const { return false; }
    // It shows what pads do, so no button of theirs turns pages or games.
    virtual bool watches_pads() const { return false; }
    // "Back": ends a test or closes what the page has opened over itself. False: there is nothing, so the
    // menu closes.
    virtual bool step_back() { return false; }
    // What that does, for the footer: "stop the test". Empty: nothing.
    virtual std::string back_does() const { return {}; }

    // Another page comes, or the menu closes. A field that is being typed in ends.
    virtual void leave() {}
};

}  // namespace ivra
