/*
 * Draws the options panel for the current player's device, where the rows show and change stored
 * settings. In each frame draw() clears game_only_, the row functions add the names of options
 * that belong to the game, and explanation() turns these names into the sentence below the rows.
 * So the order of the draw calls is also the order of the names. rows_ is tied to the current game
 * and tuning_ to the current pad, and each is rebuilt when that game or pad changes.
 */
#include <algorithm>

#include "base/text.h"
#include "host/input/devices/pad_families.h"
#include "host/input/devices/settings.h"
#include "host/ui/controls/page_parts.h"
#include "options/setting_table.h"

namespace ivra {

namespace {

std::string device_title(const InputContext& input) {
    const EditedPlayer& player = input.plays();
    if (player.plays_with == DeviceKind::Pad)
        return "Controller · " + std::string(pad_family_name(pad_family(player.pad_kind)));
    if (player.plays_with == DeviceKind::Keyboard) return keyboard_name(player.has_mouse);
    const auto& joysticks = input.players.joysticks();
    // The type comes from the list of joysticks, not from the player. Without an entry for this
    // player, the title is just "Joystick".
    const auto own = std::ranges::find(joysticks, input.player, &ListedDevice::player);
    if (own == joysticks.end()) return "Joystick";
    if (own->kind == SDL_JOYSTICK_TYPE_WHEEL) return "Wheel";
    return own->kind == SDL_JOYSTICK_TYPE_FLIGHT_STICK ? "Flight stick" : "Joystick";
}

bool has_wheel_motor(const Game& game) {
    return game.drive_board_first_output != 0 || game.wheel_motor;
}
bool has_motor_of(const Game& game, std::optional<size_t> player) {
    return std::ranges::any_of(game.outputs, [&](const GameOutput& output) {
        // Without a player, each output is compared with its own player, which is always equal. So
        // a rumble output of any player counts.
        return output.role == OutputRole::Rumble && output.player == player.value_or(output.player);
    });
}

std::string pixels(int32_t number) {
    return std::to_string(number) + " px";
}

std::string with_large_start(std::string text) {
    return upper_ascii(text.substr(0, 1)) + text.substr(1);
}

}  // namespace

// Returns false in the frame in which Close is pressed, and true otherwise. A player who uses a
// pad must have one set, because draw_tuning() reads it without a check.
bool DeviceOptions::draw(WidgetContext& widgets, InputContext& input, const Box& area) {
    const ThemeColours& colours = widgets.colours;
    const Game& game = input.world.edited.game();
    // The rows write to the section of one game, so another game needs new ones. The draw
    // functions below use rows_ without a check, so it must be filled first.
    if (!rows_ || rows_of_ != game.name) rows_.emplace(input.world.choices, game_players_section(game));
    rows_of_ = game.name;

    const Box inner = {{area.min.x + widgets.scaled(14), area.min.y + widgets.scaled(8)},
                       {area.max.x - widgets.scaled(14), area.max.y - widgets.scaled(8)}};
    const ImVec2 close = widgets.button_size("Close", Icon::Close);
    const float line = ImGui::GetFontSize(), rule = inner.min.y + close.y + widgets.scaled(8);
    draw_text(window_list(), {inner.min.x, inner.min.y + (close.y - line) / 2}, colours.text,
              ellipsize_text("Options · " + device_title(input) + " · " + game.title,
                             inner.size().x - close.x - widgets.scaled(12)));
    window_list().AddRectFilled({inner.min.x, rule}, {inner.max.x, rule + widgets.hairline()},
                                colours.divider);

    // The explanation below the rows depends on which rows are drawn. So the space for the rows is computed
    // from the last frame's explanation.
    const auto text_top = [&] { return inner.max.y - wrapped_height(explanation(input), inner.size().x); };
    const float top = rule + widgets.scaled(6);
    ImGui::SetCursorScreenPos({inner.min.x, top});
    // text_top() has to be called before game_only_ is cleared, or it would measure an empty text.
    // The minimum of 1 keeps the height positive when the area is too small.
    widgets.begin_scrolling("options",
                            {inner.size().x, std::max(text_top() - widgets.scaled(6) - top, 1.0f)});
    widgets.begin_panel("");
    game_only_.clear();
    draw_force(widgets, input);
    draw_inverted(widgets, input);
    draw_pointer(widgets, input);
    if (input.plays().plays_with == DeviceKind::Pad) draw_tuning(widgets, input);
    widgets.end_panel();
    widgets.end_scrolling();
    // game_only_ is complete again by now, so the text is placed by its new height. If the names
    // have changed, the space for the rows follows in the next frame.
    draw_wrapped_text(window_list(), {inner.min.x, text_top()}, colours.dim_text, explanation(input),
                      inner.size().x);
    return !widgets.button("Close", {inner.max.x - close.x, inner.min.y}, {.icon = Icon::Close});
}

// Says which options belong to the game: "Vibration and its force apply to this game only."
std::string DeviceOptions::explanation(const InputContext& input) const {
    if (game_only_.empty()) return {};  // before the first frame
    std::string text;
    // The names "vibration", "its force" and "hide cursor" give "Vibration, its force and hide
    // cursor apply to this game only".
    for (size_t i = 0; i < game_only_.size(); ++i)
        text += (i == 0 ? "" : i + 1 == game_only_.size() ? " and " : ", ") + game_only_[i];
    text = with_large_start(text) + (game_only_.size() == 1 ? " applies" : " apply") + " to this game only";
    const bool is_pad = input.plays().plays_with == DeviceKind::Pad;
    return text +
           (is_pad ? "; the dead zone and trigger threshold follow this controller to every game." : ".");
}

void DeviceOptions::draw_force(WidgetContext& widgets, const InputContext& input) {
    const Game& game = input.world.edited.game();
    const DeviceKind kind = input.plays().plays_with;
    const bool is_steered = input.players.has_control(ControlRole::Steer);
    const bool shakes = game.optional_vibration || has_wheel_motor(game) || has_motor_of(game, {});
    if (kind != DeviceKind::Keyboard) {
        // Vibration is marked experimental if player 0 has no rumble output but the game has
        // another source: optional vibration, a wheel motor or another player's rumble output.
        const bool is_made_up = !has_motor_of(game, input.player) && input.player == 0 && shakes;
        const std::string source = sound_source_text(game, static_cast<unsigned>(input.player));
        const RowText text = {.label = is_made_up ? "Vibration (experimental)" : "Vibration",
                              .help_line = source};
        if (shakes)
            rows_->choice(widgets, "vibration", text, {"Off", "On"}, {"off", "on"});
        else
            widgets.row_value({.label = "Vibration", .disabled = true}, "this game has no vibration");
        game_only_.emplace_back("vibration");
    }
    const std::string_view missing = rows_->value("vibration") == "off" ? "needs vibration" : "";
    if (kind == DeviceKind::Pad && shakes) {
        rows_->slider(widgets, "vibration_force", {.label = "Vibration force", .note = missing}, percent);
        // "Its" refers to the vibration entry, so this name must be added directly after that one.
        game_only_.emplace_back("its force");
    }
    // Only pads are excluded, so keyboard players get this row too.
    if (kind != DeviceKind::Pad && has_wheel_motor(game)) {
        rows_->slider(widgets, "wheel_force", {.label = "Wheel force", .note = missing}, percent);
        game_only_.emplace_back("wheel force");
    }
    if (kind == DeviceKind::Joystick && is_steered) {
        draw_rotation(widgets);
        game_only_.emplace_back("wheel rotation");
    }
    // Rows added below this return would be missing for every game that doesn't learn its ranges.
    if (!game.learns_range) return;
    rows_->choice(
        widgets, "keep_calibration",
        {.label = "Keep calibration",
         .help_line = "Experimental. On: the game starts with the wheel and pedal ranges it learned last "
                      "time. The cabinet relearns them at each power-on."},
        {"Off", "On"}, {"off", "on"});
    game_only_.emplace_back("keep calibration");
}

// The choices wrap around at both ends.
void DeviceOptions::draw_rotation(WidgetContext& widgets) {
    constexpr std::string_view key = "wheel_rotation";
    const bool is_changed = rows_->choice(
        widgets, key,
        {.label = "Wheel rotation",
         .help_line = "How far to turn a 900° wheel to steer all the way. Full: as far as it goes."},
        {"Full", "270°", "360°", "540°", "900°", "1080°"});
    // choice() reports the steps inside the list. If the focused row was pushed sideways and
    // nothing changed, the value is at an end: right then goes to the first choice and left to the
    // last. A locked setting isn't touched.
    if (is_changed || !widgets.row_has_focus() || widgets.focus->right == 0 || !rows_->lock(key).empty())
        return;
    const auto& choices = rows_->setting(key).value.choices;
    rows_->put(key, widgets.focus->right > 0 ? choices.front() : choices.back());
}

// Lets the player invert controls.
void DeviceOptions::draw_inverted(WidgetContext& widgets, const InputContext& input) {
    const Game& game = input.world.edited.game();
    // The list covers the whole game, so it can hold controls of the other player. The loop skips
    // those but leaves them in `turned`, and so they are kept when the list is written back.
    std::vector<std::string> turned = read_invert_list(input.world.choices.settings(), game.name);
    for (const GameControl& control : game.controls) {
        if (!control.invertible || control.player != input.player) continue;
        const std::string label = "Invert " + control.name;
        game_only_.push_back("invert " + control.name);
        bool is_turned = std::ranges::count(turned, control.id) != 0;
        if (!widgets.row_choice({.label = label}, {"Off", "On"}, is_turned)) continue;
        // Erasing first prevents a duplicate. If the list is "a, b", turning a off writes "b", and
        // turning it on again writes "b, a".
        std::erase(turned, control.id);
        if (is_turned) turned.push_back(control.id);
        std::string list;
        for (const std::string& id : turned) list += (list.empty() ? "" : ", ") + id;
        rows_->put("invert", list);
    }
}

void DeviceOptions::draw_pointer(WidgetContext& widgets, const InputContext& input) {
    const bool aims = input.players.has_control(ControlRole::GunX, 0);
    if (input.plays().plays_with == DeviceKind::Keyboard || aims) {
        const bool is_usual = is_played_by_mouse(input.table);
        // Without a stored choice, the cursor counts as hidden exactly if the table is played by
        // mouse. The change below passes on this default together with the new value.
        bool is_hidden = input.players.settings().hide_cursor.value_or(is_usual);
        const RowText text = {
            .label = "Hide cursor",
            .help_line = is_usual && !input.players[0].gun
                             ? "On: the mouse controls the game, no cursor, no bar. Off: a normal pointer."
                             : "On: no cursor, no menu bar. Off: a normal pointer, which brings the bar."};
        if (widgets.row_choice(text, {"Off", "On"}, is_hidden))
            input.world.choices.change(
                DeviceSettings(input.world.choices.settings(), input.world.edited.game().name)
                    .hide_cursor(is_hidden, is_usual));
        game_only_.emplace_back("hide cursor");
    }
    if (!aims) return;
    rows_->choice(
        widgets, "sinden_border",
        {.label = "Sinden border", .help_line = "white, for a light gun that finds the screen by it"},
        {"Off", "On"}, {"off", "on"});
    game_only_.emplace_back("Sinden border");
    // Both rows below depend on the border, so they are drawn only while it is on. Their names
    // aren't added to game_only_, because "Sinden border" stands for all three.
    if (rows_->value("sinden_border") != "on") return;
    rows_->choice(widgets, "sinden_border_style", {.label = "Border style"}, {"4:3", "Full"});
    rows_->slider(widgets, "sinden_border_size", {.label = "Border size"}, pixels);
}

void DeviceOptions::draw_tuning(WidgetContext& widgets, const InputContext& input) {
    const std::string& guid = input.plays().pad->device().guid;
    // These settings are stored for the pad's GUID, not for the game. So another pad needs another
    // section, and nothing is added to game_only_ here.
    if (!tuning_ || tuning_of_ != guid)
        tuning_.emplace(input.world.choices, pad_section(input.world.choices, guid));
    tuning_of_ = guid;
    tuning_->slider(widgets, "dead_zone", {.label = "Stick dead zone"}, percent);
    tuning_->slider(widgets, "trigger_threshold", {.label = "Trigger threshold"}, percent);
}

}  // namespace ivra
