/*
 * Draws the cabinet picture in the menu and reports which cabinet the player picks. The heading
 * and the cabinet buttons come first and move `place` down, which leaves the rest of the room for
 * the panel. The panel's function is looked up by the game's name and runs twice on the same
 * Panel: the first run yields the bounds, from which the service buttons are placed and the scale
 * is fitted, and the second run uses that scale. The choice of a cabinet is only returned, so the
 * caller has to apply it.
 */
#include "host/ui/controls/panels/panel_picture.h"

#include <algorithm>
#include <initializer_list>
#include <vector>

#include "host/ui/controls/panels/panel.h"
#include "host/ui/setting_rows.h"

namespace ivra {

namespace {

struct PanelDrawing {
    // Compared with the whole name, so a variant needs its own entry to get the panel.
    std::vector<std::string_view> games;  // names of games and their variants
    void (*draw)(Panel&);
};

const PanelDrawing* panel_drawing(const Game& game) {
    // Static, because the function returns a pointer into this table.
    static const PanelDrawing drawings[] = {
        {{"lantern"}, draw_boat_panel},
        {{"sgnascar", "sgnascaro"}, draw_sgnascar_panel},
        {{"braveff"}, draw_braveff_panel},
        {{"pharrier"}, draw_pharrier_panel},
        {{"swracer"}, draw_swracer_panel},
        {{"airtrix", "airtrixo"}, draw_airtrix_panel},
        {{"von4"}, draw_von4_panel},
        {{"atvtrack", "atvtracka"}, draw_atvtrack_panel},
        {{"smashdrv", "smashdrvb", "smashdrvs"}, draw_smashdrv_panel},
        {{"gfootbal"}, draw_gfootbal_panel},
        {{"radikalb", "radikalba"}, draw_radikalb_panel},
        {{"footbpow", "footbpow14", "footbpow12", "footbpow11"}, draw_footbpow_panel},
        {{"speedup", "speedup21", "speedup20", "speedup20a", "speedup12", "speedup10"}, draw_speedup_panel},
        {{"surfplnt", "surfplnt40", "surfplnt31", "surfplnt30", "surfplnt20", "surfplnt12", "surfplnt10"},
         draw_surfplnt_panel},
        {{"rollext"}, draw_rollext_panel}};
    for (const PanelDrawing& drawing : drawings)
        if (std::ranges::find(drawing.games, game.name) != drawing.games.end()) return &drawing;
    return nullptr;
}

// Draws a row of buttons for the game's cabinets. Returns the cabinet that the player has just chosen, if
// any. `place` is the upper right corner of the row. This function moves it below the row.
std::optional<std::string> draw_cabinets(WidgetContext& widgets, ImVec2& place, const Game& game,
                                         bool awaits_reset) {
    // The standard cabinet isn't taken from `game.cabinets`, so it goes first, at index 0.
    std::vector<std::string_view> ids = {"standard"}, names = {"Standard"};
    for (const GameCabinet& cabinet : game.cabinets) {
        ids.push_back(cabinet.id);
        names.push_back(cabinet.name);
    }
    const auto count = static_cast<int32_t>(ids.size());
    // If the game's cabinet isn't in the list, find() gives `count`, and the remainder turns that
    // into 0, the standard cabinet.
    const auto chosen = static_cast<int32_t>(std::ranges::find(ids, game.cabinet) - ids.begin()) % count;
    int32_t index = chosen;

    const ImVec2 size = widgets.labels_size(names);
    const ImVec2 corner = {place.x - size.x, place.y};
    if (widgets.focus_item("cabinets", {corner, {corner.x + size.x, corner.y + size.y}}, widgets.scaled(4))) {
        // A step to the side takes precedence over a press, which otherwise moves on through the
        // cabinets.
        const int32_t step = widgets.focus->right != 0 ? widgets.focus->right : widgets.focus->press;
        // Wraps around at both ends. The extra `count` keeps the result from being negative: with
        // 3 cabinets, index 0 and step -1, it is (-1 + 3) % 3 = 2.
        index = ((index + step) % count + count) % count;
    }
    widgets.segmented(corner, names, index);
    place.y += size.y;
    if (awaits_reset) {
        place.y += widgets.scaled(3);
        draw_text(window_list(), {place.x - text_width(reset_to_apply), place.y}, widgets.colours.soft_text,
                  reset_to_apply);
        place.y += ImGui::GetFontSize();
    }
    // Reports only a change, so choosing the current cabinet again returns nothing.
    if (index == chosen) return {};
    return std::string(ids[static_cast<size_t>(index)]);
}

}  // namespace

bool has_panel_picture(const Game& game) {
    return panel_drawing(game) != nullptr;
}

std::optional<std::string> draw_panel_picture(WidgetContext& widgets, const Box& room, const Game& game,
                                              const PanelState& state, const PanelFrame& frame) {
    const float margin = widgets.scaled(8), letters = ImGui::GetFontSize();
    ImVec2 place = {room.max.x - margin - frame.beside_cabinets, room.min.y + widgets.scaled(6)};
    if (frame.is_titled) {
        ImDrawList& list = window_list();
        outline_box(list, room, widgets.scaled(5), widgets.colours.divider, widgets.hairline());
        const TextStyle title = {.spacing = 0.14f * letters};
        const ImVec2 corner = {room.min.x + margin, room.min.y + widgets.scaled(6)};
        const float width = draw_text(list, corner, widgets.colours.title, "THE CABINET", title);
        place.y = corner.y + letters;
        // The game's title takes the corner where the cabinet buttons would be, so it is drawn
        // only if there are none. It is shortened to the width that the heading leaves free.
        if (game.cabinets.empty()) {
            const std::string name = ellipsize_text(game.title, place.x - corner.x - width - margin);
            draw_text(list, {place.x - text_width(name), corner.y}, widgets.colours.soft_text, name);
        }
    }
    std::optional<std::string> chosen;
    if (!game.cabinets.empty()) chosen = draw_cabinets(widgets, place, game, frame.awaits_reset);

    const PanelDrawing* const drawing = panel_drawing(game);
    // A game without a panel can still have cabinets, so the choice must be returned here too.
    if (!drawing) return chosen;
    Panel panel(widgets, game, state);
    drawing->draw(panel);
    const auto [min, max] = panel.bounds();
    // Taken from the bounds before the service buttons are added, and kept for both runs. If the
    // panel spans x 60 to 540 and there are no volume keys, the row starts at 300 - 158 = 142.
    const ImVec2 buttons = {(min.x + max.x) / 2 - panel.service_buttons_middle(), max.y + 40};
    panel.service_buttons(buttons);
    // Must come after the service buttons are drawn once, so that they count towards the size, and
    // before the second run, which draws at the fitted scale.
    panel.fit({{room.min.x + widgets.scaled(4), place.y},
               {room.max.x - widgets.scaled(4), room.max.y - widgets.scaled(6)}},
              6);
    drawing->draw(panel);
    panel.service_buttons(buttons);
    if (frame.takes_clicks) {
        const Box drawn = {panel.on_screen(panel.bounds().min), panel.on_screen(panel.bounds().max)};
        ImGui::SetCursorScreenPos(drawn.min);
        // ImGui doesn't accept an invisible button with a size of zero, hence at least 1 in both
        // directions.
        ImGui::InvisibleButton("panel", {std::max(drawn.size().x, 1.0f), std::max(drawn.size().y, 1.0f)});
    }
    return chosen;
}

}  // namespace ivra
