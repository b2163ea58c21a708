// A strip of games at the top of menu pages. The game that the menu is editing is in the middle, between its
// neighbours. All other games are dots.
#pragma once

#include "host/menu_kit/widgets.h"
#include "host/ui/menu_page.h"
#include "host/ui/menu_world.h"

namespace ivra {

enum class StripGames : uint8_t { All, Linking };  // Linking: only games that can link cabinets

class GameStrip {
public:
    explicit GameStrip(StripGames games, bool takes_focus = false)
        : shows_linking_(games == StripGames::Linking), takes_focus_(takes_focus) {}

    // Draws the strip at ImGui's cursor, over the whole width. If the player picks another game, the menu
    // switches to that game's settings.
    void draw(WidgetContext& widgets, MenuWorld& world, const PageSteps& steps);
    bool is_moving() const { return is_moving_; }  // true if the strip needs another frame

private:
    const bool shows_linking_, takes_focus_;
    std::optional<size_t> shown_, shown_before_;  // indexes in the list of all games
    uint64_t changed_ = 0;                        // the time when the game in the middle changed, in ns
    bool is_moving_ = false;
};

}  // namespace ivra
