/*
 * Shows the menu page where players bind their devices to a game's controls, test them and set
 * device options. Each draw() first updates the helpers in look(), then builds an InputContext for
 * the frame, reads the control rows, applies the focused player's steps and draws the devices, the
 * controls and the toolbar. The context stays in drawn_ for draw_footer(), which therefore has to
 * run after draw(). The editor changes bindings, while the capture waits for the input that
 * becomes a new one and receives events through take_event() and clicks through draw_footer().
 */
#include <SDL3/SDL_timer.h>

#include <algorithm>
#include <cmath>
#include <utility>

#include "host/ui/game_strip.h"
#include "host/ui/input_parts.h"
#include "host/ui/pages.h"

namespace ivra {

namespace {

class InputPage : public MenuPage {
public:
    // The capture is built from editor_ and players_, so both must stay declared before it.
    explicit InputPage(MenuWorld& world)
        : world_(world),
          editor_(world.edited, world.choices, world.cleared),
          players_(world.edited, world.choices, world.controls, world.keyboard),
          capture_(editor_, players_, world.edited, world.choices, world.controls) {}

    void draw(WidgetContext& widgets, const PageSteps& steps) override;
    std::string hint() const override { return input_hint(footer_); }
    bool draw_footer(WidgetContext& widgets, const Box& footer) override;

    bool needs_frame() override;
    // Events reach the capture only while a binding is asked for.
    bool take_event(const SDL_Event& event) override {
        return capture_.asked() && capture_.take_event(event);
    }
    bool keeps_still() const override { return footer_.is_test; }
    bool step_back() override;
    void leave() override;

private:
    // What stands below the players' devices.
    enum class View : uint8_t { Controls, Options };

    void look();
    void take_rows(InputContext& input);
    void act_on_focused(WidgetContext& widgets, InputContext& input, const PageSteps& steps);
    void draw_body(WidgetContext& widgets, InputContext& input, const Box& area);
    float header_height(const WidgetContext& widgets, const InputContext& input) const;
    void draw_header(WidgetContext& widgets, InputContext& input, const Box& header);
    float toolbar(WidgetContext& widgets, InputContext& input, const ImVec2& place, float width, bool acts);
    // A player who uses a joystick gets the list even if the classic setting is off, so the drawn
    // keyboard appears only for the other kinds of device.
    bool shows_list(const InputContext& input) const {
        return world_.choices.menu().classic || input.plays().plays_with == DeviceKind::Joystick;
    }

    MenuWorld& world_;
    BindingEditor editor_;
    EditedPlayers players_;
    ControlTest test_;
    BindingCapture capture_;
    GameStrip strip_{StripGames::All, true};
    DeviceOptions options_;

    View view_ = View::Controls;
    size_t player_ = 0;
    std::string game_;                     // whose controls the test knows
    std::optional<InputContext> drawn_;    // in the last frame
    std::optional<BindingPlace> focused_;  // in this frame
    InputFooter footer_;
    // What can_undo() said in the last look(). needs_frame() compares it with the present answer.
    bool offered_undo_ = false;
};

// Brings everything that outlives a frame up to date before the frame's InputContext is built from
// it.
void InputPage::look() {
    const uint64_t now = SDL_GetTicksNS();
    const ImVec2 size = ImGui::GetIO().DisplaySize;
    players_.set_window(size.x, size.y);
    players_.look();
    // exchange() returns the earlier name while game_ already holds the new one, so the test
    // starts afresh exactly when the edited game changes.
    if (std::exchange(game_, world_.edited.game().name) != game_) test_ = {};
    // The second player may have been selected in another game. This must happen before player_
    // goes into the InputContext.
    if (!players_.has_two()) player_ = 0;
    capture_.look(now);
    test_.look(editor_.table(), players_);
    offered_undo_ = editor_.can_undo(now);
}

bool InputPage::needs_frame() {
    // Undo depends on the time, so its button may have to appear or vanish without any event. The
    // comparison asks for a frame when that happens.
    return strip_.is_moving() || capture_.asked() || offered_undo_ != editor_.can_undo(SDL_GetTicksNS());
}

// Closes one layer per call, the test before the options, and returns false if neither was open.
bool InputPage::step_back() {
    const bool is_open = footer_.is_test || view_ == View::Options;
    if (footer_.is_test)
        footer_.is_test = false;
    else
        view_ = View::Controls;
    return is_open;
}

// Dropping drawn_ makes draw_footer() do nothing until the page is drawn again.
void InputPage::leave() {
    capture_.stop();
    footer_.is_test = false;
    drawn_.reset();
}

// --- A frame

void InputPage::draw(WidgetContext& widgets, const PageSteps& steps) {
    const ImVec2 corner = ImGui::GetCursorScreenPos(), size = ImGui::GetContentRegionAvail();
    const float gap = widgets.scaled(6), bottom = corner.y + size.y - widgets.scaled(4);
    strip_.draw(widgets, world_, steps);
    // Cleared before the early return below, so that the footer cannot use the last frame's
    // context when the game has no controls.
    drawn_.reset();
    look();
    if (editor_.table().empty()) return;
    // `input` refers to the object inside drawn_, so changes made to it during this frame are also
    // what draw_footer() sees.
    InputContext& input = drawn_.emplace(InputContext{.world = world_,
                                                      .players = players_,
                                                      .capture = capture_,
                                                      .test = test_,
                                                      .table = editor_.table(),
                                                      .now = SDL_GetTicksNS(),
                                                      .player = player_});
    // `top` moves down past each block. The light guns take up space only if the game has a gun.
    float top = draw_player_devices(widgets, input, ImGui::GetCursorScreenPos(), size.x) + gap;
    if (players_.has_role(ControlRole::GunX))
        top = draw_light_guns(widgets, input, {corner.x, top}, size.x) + gap;
    // Read twice on purpose: act_on_focused() needs the rows, and may then change the bindings and
    // the focus that the drawing has to show.
    take_rows(input);
    if (view_ == View::Controls) act_on_focused(widgets, input, steps);
    take_rows(input);

    draw_body(widgets, input, {{corner.x, top}, {corner.x + size.x, bottom}});
    // The context holds a copy of the player's number, so a switch made while drawing must be
    // stored for the next frame.
    player_ = input.player;
    // Claims the whole page as one item, because its parts were placed at positions of their own.
    // The height stays at least 1 in a window that is too low.
    ImGui::SetCursorScreenPos(corner);
    ImGui::Dummy({size.x, std::max(bottom - corner.y, 1.0f)});
}

void InputPage::take_rows(InputContext& input) {
    editor_.table();  // read anew where it was just changed
    // The control that is asked for wins over the focused one. The groups depend on this mark and
    // on the rows, so they come last.
    input.marked = capture_.asked() ? capture_.asked() : focused_;
    input.rows = control_rows(input.table, input.player, input.plays(), test_);
    input.groups = control_groups(input.table, input.rows, test_, input.marked);
}

// Keys and pads reach the controls wherever the page shows them.
void InputPage::act_on_focused(WidgetContext& widgets, InputContext& input, const PageSteps& steps) {
    focused_.reset();
    for (const ControlRow& row : input.rows) {
        // The order matters: an optional control without bindings is skipped before focus_item()
        // is called, so the focus cannot stop on it.
        if ((row.is_optional && row.bindings.empty()) || !widgets.focus_item()) continue;
        focused_ = row.place;
        // At most one action runs for each row. A press comes first, but on a control that cannot
        // be mapped it falls through to the clear and standard steps.
        if (widgets.focus->press && row.is_mappable)
            input.ask_for({row.place});
        else if (steps.clear)
            editor_.clear(row.place, input.plays().kinds());
        else if (steps.standard)
            editor_.set_default(row.place, input.plays().kinds());
    }
}

// --- The frame around the controls

void InputPage::draw_body(WidgetContext& widgets, InputContext& input, const Box& area) {
    outline_box(window_list(), area, widgets.scaled(5), widgets.colours.divider, widgets.hairline());
    // The options view returns early, so a control hovered in an earlier frame must be forgotten
    // here.
    footer_.hovered.reset();
    if (view_ == View::Options) {
        if (!options_.draw(widgets, input, area)) view_ = View::Controls;
        return;
    }
    const float margin = widgets.scaled(10), width = area.size().x - 2 * margin;
    // This first call only measures. The toolbar stands at the bottom and may wrap, so its height
    // must be known before the controls get their room. The call at the end must pass the same
    // width, or the rows would break differently.
    const float rule = area.max.y - toolbar(widgets, input, {}, width, false);
    const float header = header_height(widgets, input);
    const Box room = {{area.min.x + margin, area.min.y + header + widgets.scaled(8)},
                      {area.max.x - margin, rule - widgets.scaled(4)}};
    footer_.shows_keys = !shows_list(input);
    if (shows_list(input))
        footer_.hovered = draw_control_list(widgets, input, room);
    else
        draw_keyboard(widgets, input, room);
    draw_header(widgets, input, {area.min, {area.max.x, area.min.y + header}});
    window_list().AddRectFilled({area.min.x + 1, rule}, {area.max.x - 1, rule + widgets.hairline()},
                                widgets.colours.divider);
    toolbar(widgets, input, {area.min.x + margin, rule}, width, true);
}

// The conditions match what draw_header() can show: the List button, the player buttons, the test
// mark or the joystick names. With none of them, the header has no height and the controls move
// up.
float InputPage::header_height(const WidgetContext& widgets, const InputContext& input) const {
    const bool has_list = input.plays().plays_with != DeviceKind::Joystick;
    const bool is_there =
        has_list || input.players.has_two() || footer_.is_test || !named_joysticks(input.rows).empty();
    return is_there ? widgets.button_size("List", Icon::List).y + widgets.scaled(5) : 0;
}

void InputPage::draw_header(WidgetContext& widgets, InputContext& input, const Box& header) {
    const ThemeColours& colours = widgets.colours;
    const float gap = widgets.scaled(6), top = header.min.y + widgets.scaled(5);
    // Buttons move `left` and `right` towards each other, and the legend gets what remains between
    // them.
    float left = header.min.x + gap, right = header.max.x - gap;
    if (input.players.has_two()) {
        for (size_t player = 0; player < 2; ++player) {
            const std::string label = std::to_string(player + 1) + "P";
            if (widgets.button(label, {left, top}, {.highlighted = input.player == player}))
                input.choose_player(player);
            left += widgets.button_size(label).x + widgets.scaled(4);
        }
    }
    if (input.plays().plays_with != DeviceKind::Joystick) {
        const bool is_list = world_.choices.menu().classic;
        // The button is aligned to the right, so its width is subtracted before it is drawn.
        right -= widgets.button_size("List", Icon::List).x;
        if (widgets.button("List", {right, top}, {.icon = Icon::List, .highlighted = is_list})) {
            const std::optional<std::string> value =
                is_list ? std::nullopt : std::optional<std::string>("on");
            world_.choices.change({{"menu", "classic", value}});
        }
    }
    if (footer_.is_test) {
        const ImVec2 size = widgets.button_size("Test mode");
        fill_box(window_list(), {{left, top}, {left + size.x, top + size.y}}, widgets.scaled(3),
                 colours.accent);
        draw_text(window_list(), {left + widgets.scaled(8), top + widgets.scaled(4)}, colours.on_accent,
                  "Test mode");
        left += size.x + widgets.scaled(8);
    }
    std::string legend;
    const std::vector<std::string> joysticks = named_joysticks(input.rows);
    for (size_t i = 0; i < joysticks.size(); ++i)
        legend += (i == 0 ? "" : "   ") + circled_number(i) + " " +
                  joystick_label(joysticks[i], input.players.joysticks());
    // The buttons can use up the whole width. The limit of 0 then keeps a negative width from
    // reaching ellipsize_text().
    draw_text(window_list(), {left, top + widgets.scaled(4)}, colours.soft_text,
              ellipsize_text(legend, std::max(right - left - widgets.scaled(8), 0.0f)));
}

// Returns its height. It goes on below where it is too narrow.
float InputPage::toolbar(WidgetContext& widgets, InputContext& input, const ImVec2& place, float width,
                         bool acts) {
    // With `acts` false, nothing is drawn and no click counts, but the layout is the same. That
    // lets draw_body() ask for the height first.
    const float gap = widgets.scaled(5);
    ImVec2 cursor = {0, 0};
    float height = 0;
    const auto button = [&](std::string_view label, const ButtonLook& look) {
        const ImVec2 size = widgets.button_size(label, look.icon);
        // At a width of 300, a button of 80 at 250 would end at 330, so it goes to the start of
        // the next row. The test for cursor.x > 0 lets a button wider than the toolbar stay where
        // it is instead of leaving an empty row above it.
        if (cursor.x > 0 && cursor.x + size.x > width) cursor = {0, cursor.y + size.y + gap};
        const ImVec2 corner = {place.x + cursor.x, place.y + gap + cursor.y};
        cursor.x += size.x + widgets.scaled(12);
        // With an unscaled button height of 24, one row gives 0 + 5 + 24 + 6 = 35. The second row
        // starts at 29 and gives 64.
        height = cursor.y + gap + size.y + widgets.scaled(6);
        return acts && widgets.button(label, corner, look);
    };

    // Stopping the capture first keeps an input made during the test from being taken as the
    // binding that was asked for.
    if (button("Test", {.icon = Icon::Pad, .highlighted = footer_.is_test})) {
        capture_.stop();
        footer_.is_test = !footer_.is_test;
    }
    // step_back() ends a test before it closes the options, so a test left on would cost the
    // player an extra step.
    if (button("Options", {.icon = Icon::Gear})) {
        capture_.stop();
        footer_.is_test = false;
        view_ = View::Options;
    }
    if (button("Defaults", {.icon = Icon::Reload})) {
        capture_.stop();
        editor_.set_defaults(input.player);
    }
    // Uses the answer stored by look() instead of asking again, so that measuring and drawing
    // choose the same button even if the time for undo runs out between them.
    if (offered_undo_) {
        if (button("Undo", {.icon = Icon::Undo, .highlighted = true})) editor_.undo();
    } else if (button("Clear all", {.icon = Icon::Close, .kind = ButtonKind::Danger})) {
        capture_.stop();
        editor_.clear_all(input.player, input.now);
    }
    // Left out while all controls are being asked for. It is the last button, so the others keep
    // their places when it is gone.
    if (!capture_.asks_for_all() && button("Map all", {.icon = Icon::StepForward}))
        capture_.ask_for_all(places_to_ask_for(input.rows), input.now);
    return height;
}

// --- The footer

bool InputPage::draw_footer(WidgetContext& widgets, const Box& footer) {
    // There is no context if the page was not drawn or the game has no controls.
    if (!drawn_) return true;
    draw_input_footer(widgets, *drawn_, footer, footer_);

    // A click that hits nothing of the menu is the answer to what is asked for. Only now can that be told.
    constexpr std::pair<ImGuiMouseButton, uint8_t> buttons[] = {{ImGuiMouseButton_Left, SDL_BUTTON_LEFT},
                                                                {ImGuiMouseButton_Middle, SDL_BUTTON_MIDDLE},
                                                                {ImGuiMouseButton_Right, SDL_BUTTON_RIGHT},
                                                                {3, SDL_BUTTON_X1},
                                                                {4, SDL_BUTTON_X2}};
    // The table is needed because the two libraries number the buttons differently: the right
    // button is 1 in ImGui but 3 in SDL.
    for (const auto& [clicked, button] : buttons)
        if (ImGui::IsMouseClicked(clicked) && !widgets.is_mouse_on_item())
            capture_.take_click(button, drawn_->now);
    return true;
}

}  // namespace

std::unique_ptr<MenuPage> make_input_page(MenuWorld& world) {
    return std::make_unique<InputPage>(world);
}

}  // namespace ivra
