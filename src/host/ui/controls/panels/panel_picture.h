// Draws the panel of a game's cabinet, with the buttons for coins, service and test below. Buttons light up
// when the player presses them, and wheels, sticks and levers move.
//
//     const PanelState state = {.values = values, .coin = ..., .highlight = "gas_pedal"};
//     if (const auto cabinet = draw_panel_picture(widgets, room, game, state))
//         ...  // the player chose that cabinet
#pragma once

#include <cstddef>
#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "host/menu_kit/widgets.h"
#include "library/game.h"

namespace ivra {

// What the player is doing with a control right now.
struct ControlValue {
    bool is_on = false;    // the control is pressed, or not in its rest position
    float axis = 0;        // -1 for left or up, 1 for right or down; 0 to 1 for pedals
    size_t position = 0;   // a lever's position
    bool is_down = false;  // a lever is being pushed down
    bool is_up = false;
};

struct PanelState {
    std::span<const ControlValue> values = {};         // one for each game control; empty if all are at rest
    bool coin = false, service = false, test = false;  // true while the button is pressed
    std::string_view highlight = {};                   // ID of the control to highlight, such as "coin"
};

struct PanelFrame {
    bool is_titled = true;      // draws a frame around the panel, with a heading
    bool awaits_reset = false;  // the running game needs a reset to use the chosen cabinet
    float beside_cabinets = 0;  // free space to the right of the cabinet buttons
    bool takes_clicks = true;   // the panel catches clicks, so that they don't bind a mouse button
};

// Draws the cabinet `game.cabinet`. If the game has no panel, only its title and the choice of cabinets are
// drawn. Returns the ID of another cabinet if the player has just chosen it.
std::optional<std::string> draw_panel_picture(WidgetContext& widgets, const Box& room, const Game& game,
                                              const PanelState& state, const PanelFrame& frame = {});

bool has_panel_picture(const Game& game);

}  // namespace ivra
