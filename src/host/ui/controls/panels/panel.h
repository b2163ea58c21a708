// Draws the panel of a cabinet. Controls are identified by their IDs. They light up and move while the player
// uses them. A control that the game lacks stays at rest.
//
//     panel.set_look_of("gear");  // everything drawn next lights up while this control is used
//     panel.shape(rounded_box({426, 168}, {120, 164}, 14), Panel::Body);
//     panel.label({486, 154}, "SHIFT LEVER");
//     panel.reset_look();
#pragma once

#include <initializer_list>
#include <string>
#include <string_view>

#include "host/menu_kit/canvas.h"
#include "host/ui/controls/panels/panel_picture.h"

namespace ivra {

class Panel : public Canvas {
public:
    Panel(const WidgetContext& widgets, const Game& game, const PanelState& state);

    // --- The state of the controls. "coin", "service" and "test" are the IDs of the cabinet's own buttons.
    // While the panel is being measured, all controls are at rest. Otherwise, the panel's size would change
    // when a control moves.
    const GameControl* control(std::string_view id) const;  // null if the game has no such control
    bool has(std::string_view id) const { return control(id) != nullptr; }
    ControlValue value(std::string_view id) const;
    bool is_pressed(std::string_view id) const { return value(id).is_on; }
    float axis(std::string_view id) const;  // -1 to 1
    bool is_highlighted(std::string_view id) const;
    std::string_view cabinet() const { return game_.cabinet; }

    void set_look_of(std::string_view id) { set_look_of_any({id}); }
    void set_look_of_any(std::initializer_list<std::string_view> ids);
    void reset_look() { set_look({}); }

    // --- Controls that many panels have. Buttons that the game lacks are skipped. After drawing a control,
    // these functions call reset_look().
    enum Side : uint8_t { Above, Below, Beside };
    void round_button(std::string_view id, const ImVec2& middle, float size, std::string_view label,
                      Side side);
    void key_button(std::string_view id, const ImVec2& middle, std::string_view label, Side side);
    void stick(const std::string& prefix, const ImVec2& middle);  // moves in four directions
    void hand_lever(std::string_view id, const ImVec2& start, float length);
    void kick_ball(const std::string& prefix, const ImVec2& middle, float top);
    void service_buttons(const ImVec2& first);
    float service_buttons_middle() const;  // distance from the first service button to the row's middle

    // --- Call set_look_of() with the control's ID first. The drawing then lights up while the player uses
    // this control.
    void pedal(const Box& box, float amount, std::string_view label);      // `amount`: 0 to 1
    void cap(const Path& outline, const ImVec2& middle, bool is_pressed);  // a button's cap
    void ridges(float x, float y, float height, int count, float step);    // a grip's ridges
    // Draws the legend for the marks on a grip: an arc for the trigger, and a dot for the button. `trigger`
    // and `button` are the labels, such as "TRIGGER" and "TURBO".
    void trigger_legend(const ImVec2& middle, std::string_view trigger, std::string_view button);

private:
    const Game& game_;
    const PanelState& state_;
};

// --- The panels
void draw_boat_panel(Panel& panel);
void draw_sgnascar_panel(Panel& panel);
void draw_smashdrv_panel(Panel& panel);
void draw_speedup_panel(Panel& panel);
void draw_atvtrack_panel(Panel& panel);
void draw_radikalb_panel(Panel& panel);
void draw_gfootbal_panel(Panel& panel);
void draw_footbpow_panel(Panel& panel);
void draw_swracer_panel(Panel& panel);
void draw_von4_panel(Panel& panel);
void draw_surfplnt_panel(Panel& panel);
void draw_airtrix_panel(Panel& panel);
void draw_braveff_panel(Panel& panel);
void draw_pharrier_panel(Panel& panel);
void draw_rollext_panel(Panel& panel);

}  // namespace ivra
