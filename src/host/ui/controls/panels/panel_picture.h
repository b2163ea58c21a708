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

// What the player does with a control at this moment.
struct ControlValue {
    bool is_on = false;    // the control is pressed, or moved away from its rest
    float axis = 0;        // -1 left or up, 1 right or down; pedals have 0 to 1
    size_t position = 0;   // a lever's position
    bool is_down = false;  // a lever is being pushed down
    bool is_up = false;
};

struct PanelState {
    std::span<const ControlValue> values = {};  // in the order of the game's controls; empty: all at rest
    bool coin = false, service = false, test = false;  // these buttons are pressed
    std::string_view highlight = {};                   // the chosen control's id, "coin", "service" or "test"
};

struct PanelFrame {
    bool is_titled = true;      // drawn in a frame, with the game's title or its cabinets above
    bool awaits_reset = false;  // the running game gets the chosen cabinet only after a reset
    float beside_cabinets = 0;  // free space to the right of the cabinet buttons
    bool takes_clicks = true;   // clicks on the panel do not bind a mouse button
};

// `game.cabinet` is the cabinet to draw. If the game has no panel, only its title and the choice of cabinets
// are drawn. Returns the id of another cabinet if the player has just chosen it.
std::optional<std::string> draw_panel_picture(WidgetContext& widgets, const Box& room, const Game& game,
                                              const PanelState& state, const PanelFrame& frame = {});

bool has_panel_picture(const Game& game);

}  // namespace ivra
