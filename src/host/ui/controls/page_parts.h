// The parts of the Input page, each in its own source file. A part draws what InputContext holds for this
// frame. Changes to bindings and settings take effect at once.
#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "host/menu_kit/widgets.h"
#include "host/ui/controls/binding_capture.h"
#include "host/ui/controls/control_rows.h"
#include "host/ui/menu_world.h"
#include "host/ui/setting_rows.h"

namespace ivra {

struct InputContext {
    MenuWorld& world;
    EditedPlayers& players;
    BindingCapture& capture;
    const ControlTest& test;
    const BindingTable& table;

    uint64_t now;   // ns
    size_t player;  // the player whose controls are shown; changed by choose_player()
    ControlRows rows = {};
    std::vector<ControlGroup> groups = {};
    std::optional<BindingPlace> marked = {};  // the control that is waiting for a binding, or has the focus

    const EditedPlayer& plays() const { return players[player]; }
    BindingNaming naming() const {
        return {.pad_kind = plays().pad_kind,
                .pad = plays().pad ? plays().pad->device().id : 0,
                .joysticks = players.joysticks(),
                .numbered = {}};
    }
    void start_capture(const BindingCapture::Places& places) const { capture.start_capture(places, now); }
    void choose_player(size_t chosen) {
        capture.stop();
        player = chosen;
    }
};

// --- The players' devices. Both functions return the y where the next part can start.
float draw_player_devices(WidgetContext& widgets, InputContext& input, const ImVec2& place, float width);
float draw_light_guns(WidgetContext& widgets, InputContext& input, const ImVec2& place, float width);

// --- The player's controls, on a picture or as a list. The player can click a control to bind it.

// Returns the group under the pointer.
std::optional<size_t> draw_control_list(WidgetContext& widgets, const InputContext& input, const Box& area);
void draw_keyboard(WidgetContext& widgets, const InputContext& input, const Box& area);
void draw_device_view(WidgetContext& widgets, const InputContext& input, const Box& area);  // a pad or a gun

// Controls that the picture of a device does not show. The page lists them below the picture.
struct UnseenControls {
    struct Line {
        size_t row;
        std::string text;  // "HORN · Mouse left"
    };
    std::vector<Line> lines;
    std::vector<size_t> unmapped;  // rows without a binding on the device
};
// Returns the height of the list, which is at most half of the area. A longer list scrolls.
float unseen_height(const WidgetContext& widgets, const InputContext& input, const UnseenControls& unseen,
                    const ImVec2& area);
void draw_unseen(WidgetContext& widgets, const InputContext& input, const UnseenControls& unseen,
                 const Box& area);

// --- The page's footer, which asks the player for a binding or shows what a control is bound to
struct InputFooter {
    std::optional<size_t> hovered;  // the group under the pointer
    bool is_test = false;
    std::string_view lights_up = {};  // how to make a control light up; empty if that is not possible now
    std::string_view to_change = {};  // how to change a control, such as "Click a name"
    std::string cancel_button = {};   // the pad button that cancels the capture; empty if no pad is in use
};
std::string input_hint(const InputFooter& footer);
void draw_input_footer(WidgetContext& widgets, const InputContext& input, const Box& area,
                       const InputFooter& footer);

// --- The options of the player's device. While they are open, they hide the controls.
class DeviceOptions {
public:
    // False if the player has closed the options.
    bool draw(WidgetContext& widgets, InputContext& input, const Box& area);

private:
    void draw_force(WidgetContext& widgets, const InputContext& input);
    void draw_rotation(WidgetContext& widgets);
    void draw_inverted(WidgetContext& widgets, const InputContext& input);
    void draw_pointer(WidgetContext& widgets, const InputContext& input);
    void draw_tuning(WidgetContext& widgets, const InputContext& input);
    std::string explanation(const InputContext& input) const;

    std::optional<SettingRows> rows_;    // the game's options
    std::optional<SettingRows> tuning_;  // the pad's options
    std::string rows_of_, tuning_of_;
    std::vector<std::string> game_only_;  // the shown options that apply to this game only
};

}  // namespace ivra
