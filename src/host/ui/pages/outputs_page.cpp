/*
 * Draws the menu page for a cabinet's outputs: a tile for each output on the left, lit while the
 * game turns it on, and the related settings on the right. A game with rumble outputs gets either
 * a list that sends them to light guns or a plain view of its motors, depending on whether it has
 * a gun control. The last panel is for programs that receive the outputs. Its client count is kept
 * when drawn, so that needs_frame notices programs that come and go.
 */
#include <algorithm>
#include <cmath>

#include "host/input/devices/settings.h"
#include "host/input/pointing/light_guns.h"
#include "host/ui/pages/game_strip.h"
#include "host/ui/pages/page_columns.h"
#include "host/ui/pages/pages.h"
#include "host/ui/setting_rows.h"
#include "options/setting_values.h"

namespace ivra {

namespace {

Icon icon_of(OutputRole role) {
    switch (role) {
        case OutputRole::Lamp: return Icon::Lamp;
        case OutputRole::Lock:
        case OutputRole::CoinLock: return Icon::Padlock;
        case OutputRole::Rumble: return Icon::Vibration;
        case OutputRole::Mute: return Icon::Muted;
        case OutputRole::Counter: return Icon::Rings;
    }
    // Reached by a role that has no case above, which then looks like a lamp.
    return Icon::Lamp;
}

class OutputsPage : public MenuPage {
public:
    explicit OutputsPage(MenuWorld& world) : world_(world), server_(world.choices, outputs_section()) {}

    void draw(WidgetContext& widgets, const PageSteps& steps) override;
    std::string hint() const override { return not_saved_note(world_.choices); }
    bool needs_frame() override { return strip_.is_moving() || programs() != shown_programs_; }

private:
    // Without a board, or if the edited game is not running, every output counts as off. The tiles
    // are then unlit and the motors stopped.
    bool is_on(const GameOutput& output) const {
        return world_.board && world_.edited.runs() && output_on(world_.board->outputs(), output.number);
    }
    // The world has no output server at times, which counts as no programs.
    size_t programs() const { return world_.outputs ? world_.outputs->clients() : 0; }

    void draw_tiles(WidgetContext& widgets, const PageColumns& columns, const Game& game) const;
    void draw_motors(WidgetContext& widgets, const Game& game) const;
    void draw_light_guns(WidgetContext& widgets, const Game& game);
    void draw_programs(WidgetContext& widgets);

    // Kept by reference, so the world must outlive the page.
    MenuWorld& world_;
    GameStrip strip_{StripGames::All};
    SettingRows server_;
    size_t shown_programs_ = 0;
};

void OutputsPage::draw(WidgetContext& widgets, const PageSteps& steps) {
    strip_.draw(widgets, world_, steps);
    const Game& game = world_.edited.game();
    const PageColumns columns(widgets);
    draw_tiles(widgets, columns, game);
    columns.begin_rows();
    // A game without rumble outputs gets neither panel, as both would be empty.
    if (std::ranges::count(game.outputs, OutputRole::Rumble, &GameOutput::role) != 0) {
        if (has_control(game, ControlRole::GunX))
            draw_light_guns(widgets, game);
        else
            draw_motors(widgets, game);
    }
    draw_programs(widgets);
    columns.end_rows();
}

// --- What the game turns on

void OutputsPage::draw_tiles(WidgetContext& widgets, const PageColumns& columns, const Game& game) const {
    const ThemeColours& colours = widgets.colours;
    const float gap = widgets.scaled(8), icon = widgets.scaled(26), width = columns.picture_width();
    const std::string_view legend = "The cabinet's outputs, lit when the game turns them on.";
    const PictureTiles tiles(widgets, width, PictureTiles::most_per_line(widgets, width));
    const float text_width = tiles.width() - 2 * gap;
    // The tallest name sets the height for all tiles, so that they stay equal when a long name
    // wraps. A game without outputs leaves 0 here and a grid of height 0, and only the legend is
    // drawn.
    float text_height = 0;
    for (const GameOutput& output : game.outputs)
        text_height = std::max(text_height, wrapped_height(output.name, text_width));
    // The sum follows the drawing below: a gap, the icon, a small space, the name and another gap.
    // A change to one needs the same change to the other.
    const float tile_height = icon + 2 * gap + widgets.scaled(4) + text_height;
    const float grid = tiles.height(game.outputs.size(), tile_height);

    columns.draw_picture(grid + wrapped_height(legend, width), [&](const ImVec2& place) {
        ImDrawList& list = window_list();
        for (size_t i = 0; i < game.outputs.size(); ++i) {
            const GameOutput& output = game.outputs[i];
            const bool is_lit = is_on(output);
            const Box tile = tiles.tile(i, place, tile_height);
            const ImVec2 corner = tile.min;
            if (is_lit) fill_box(list, tile, widgets.scaled(5), colours.hover);
            outline_box(list, tile, widgets.scaled(5), is_lit ? colours.accent : colours.divider,
                        widgets.hairline());
            draw_icon(list, icon_of(output.role),
                      {std::round(corner.x + (tiles.width() - icon) / 2), corner.y + gap}, icon,
                      is_lit ? colours.accent : colours.strong_outline);
            draw_centred_text(list, {corner.x + gap, corner.y + gap + icon + widgets.scaled(4)},
                              is_lit ? colours.accent : colours.soft_text, output.name, text_width);
            // The tile is only drawn and is no item of ImGui, so the mouse is compared with its
            // box. The window must be hovered too, or the tooltip would show through a popup that
            // covers the tile.
            if (output.role == OutputRole::CoinLock && ImGui::IsWindowHovered() &&
                ImGui::IsMouseHoveringRect(tile.min, tile.max))
                widgets.tooltip("Lit: coins go in. Off: coins are refused.");
        }
        draw_centred_text(list, {place.x, place.y + grid}, colours.dim_text, legend, width);
    });
}

// --- Motors

void OutputsPage::draw_motors(WidgetContext& widgets, const Game& game) const {
    widgets.begin_panel("MOTORS");
    for (const GameOutput& output : game.outputs) {
        if (output.role != OutputRole::Rumble) continue;
        widgets.row_value({.label = output.name,
                           .help = "A motor of the cabinet, as the game drives it. The controller shakes as "
                                   "hard as it runs (page Input, Vibration), and Send outputs passes it on "
                                   "to other programs."},
                          is_on(output) ? "running" : "stopped");
    }
    widgets.end_panel();
}

void OutputsPage::draw_light_guns(WidgetContext& widgets, const Game& game) {
    const std::vector<ListedGun> guns =
        DeviceSettings(world_.choices.settings(), game.name).guns(world_.controls.pointers().devices());
    // items and routes run in parallel: the index of a label is the index of the value to save.
    // With two players, the values are none, gun1, gun1 recoil, gun2 and gun2 recoil, so index 3
    // is the motor of the second player's gun.
    std::vector<ListItem> items = {{.label = "Nothing"}};
    std::vector<std::string> routes = {"none"};
    for (size_t player = 0; player < (has_second_player(game) ? 2 : 1); ++player) {
        const auto gun = std::ranges::find(guns, player, &ListedGun::player);
        const bool has_gun = gun != guns.end();
        // has_gun comes first, because gun must not be dereferenced at the end of the list. A
        // player without a gun, or with one that takes no commands, still gets both entries, but
        // disabled and with the reason as detail.
        const bool obeys = has_gun && xgunner_number(gun->device.model_name(), gun->device.display_name);
        const std::string detail = !has_gun ? "no light gun chosen (Input page)"
                                   : obeys  ? gun->label
                                            : gun->label + ": no vibration or recoil control";
        const std::string number = std::to_string(player + 1);
        for (const char* part : {"motor", "recoil"}) {
            items.push_back(
                {.label = "Light gun of P" + number + " · " + part, .detail = detail, .disabled = !obeys});
            // The motor is the plain value and only the recoil has a suffix. The string_view makes
            // this a comparison of text, not of pointers.
            routes.push_back("gun" + number + (part == std::string_view("recoil") ? " recoil" : ""));
        }
    }

    // These settings belong to the game, with one entry for each rumble output under its id.
    SettingRows section(world_.choices, game_outputs_section(game));
    widgets.begin_panel("LIGHT GUNS");
    for (const GameOutput& output : game.outputs) {
        if (output.role != OutputRole::Rumble) continue;
        const auto now = std::ranges::find(routes, section.value(output.id));
        // A saved value that matches no route, such as one for gun2 in a game for one player,
        // gives -1 instead of an index past the end.
        auto chosen = now == routes.end() ? -1 : static_cast<int32_t>(now - routes.begin());
        if (widgets.row_list({.label = output.name,
                              .help = "Which light gun gets the game's vibration, as on the cabinet: its "
                                      "motor or its recoil. Needs a gun that accepts commands, such as an "
                                      "XGunner. Controller vibration is set on the Input page."},
                             items, chosen))
            section.put(output.id, routes[static_cast<size_t>(chosen)]);
    }
    widgets.end_panel();
}

// --- Other programs

void OutputsPage::draw_programs(WidgetContext& widgets) {
    // Kept so that the number shown and the one that needs_frame compares are the same.
    shown_programs_ = programs();
    widgets.begin_panel("OUTPUT PROGRAMS");
    server_.choice(widgets, "network",
                   {.label = "Send outputs",
                    .help = "Sends the cabinet's outputs to LEDBlinky, MAMEHooker or DOFLinx, as MAME's "
                            "network output does: this computer, port 8000. NASCAR's drive board goes too "
                            "(m3ffb): if BackForceFeeder turns your wheel, set Vibration off in Input."},
                   {"Off", "On"});
    if (world_.choices.outputs().network) {
        // With sending switched on, a running game without an output server means that the port
        // was not available. Without a game, a missing server is normal and the row shows 0.
        const bool is_taken = world_.game && !world_.outputs;
        widgets.row_value(
            {.label = "Connected programs",
             .override_note = is_taken ? "port 8000 is used by another program: nothing is sent" : ""},
            is_taken ? "-" : std::to_string(shown_programs_));
    }
    widgets.end_panel();
}

}  // namespace

std::unique_ptr<MenuPage> make_outputs_page(MenuWorld& world) {
    return std::make_unique<OutputsPage>(world);
}

}  // namespace ivra
