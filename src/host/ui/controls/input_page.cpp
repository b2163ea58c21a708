#include <SDL3/SDL_timer.h>

#include <algorithm>
#include <cmath>
#include <utility>

#include "host/ui/controls/page_parts.h"
#include "host/ui/pages/game_strip.h"
#include "host/ui/pages/pages.h"
#include "host/ui/player_pad.h"

namespace ivra {

namespace {

bool is_clicking() {
    return ImGui::IsMouseDown(ImGuiMouseButton_Left) || ImGui::IsMouseReleased(ImGuiMouseButton_Left);
}

class InputPage : public MenuPage {
public:
    explicit InputPage(MenuWorld& world)
        : world_(world),
          editor_(world.edited, world.choices, world.cleared),
          players_(world.edited, world.choices, world.controls, world.keyboard),
          capture_(editor_, players_, world.edited, world.choices, world.controls) {}

    void draw(WidgetContext& widgets, const PageSteps& steps) override;
    std::string hint() const override { return input_hint(footer_); }
    bool draw_footer(WidgetContext& widgets, const Box& footer) override;
    float footer_height(const WidgetContext& widgets) const override {
        const ImVec2 window = ImGui::GetIO().DisplaySize;
        const bool is_same = window.x == footer_window_.x && window.y == footer_window_.y;
        const float lines = window.x < 1.5f * window.y ? 3 : 1;  // the longest question needs this many lines
        return std::max(
            {widgets.button_size("").y, lines * ImGui::GetFontSize(), is_same ? footer_height_ : 0});
    }
    bool fills_footer() const override;

    bool needs_frame() override;
    bool handle_event(const SDL_Event& event) override { return capture_.handle_event(event); }
    bool watches_pads() const override { return true; }
    bool is_testing() const override { return footer_.is_test; }
    bool step_back() override;
    std::string back_does() const override {
        return footer_.is_test ? "stop the test" : view_ == View::Options ? "close the options" : "";
    }
    void leave() override;

private:
    // What the page shows below the players' devices.
    enum class View : uint8_t { Controls, Options, Cabinet };

    void look();
    void take_rows(InputContext& input);
    void act_on_focused(WidgetContext& widgets, InputContext& input, const PageSteps& steps);
    void draw_body(WidgetContext& widgets, InputContext& input, const Box& area);
    void draw_controls(WidgetContext& widgets, InputContext& input, const Box& area);
    void draw_cabinet(WidgetContext& widgets, const InputContext& input, const Box& area, PanelFrame frame);
    float cabinet_button_width(const WidgetContext& widgets) const;
    void draw_cabinet_button(WidgetContext& widgets, const Box& header);
    float header_height(const WidgetContext& widgets, const InputContext& input) const;
    void draw_header(WidgetContext& widgets, InputContext& input, const Box& header);
    float toolbar(WidgetContext& widgets, InputContext& input, const ImVec2& place, float width, bool acts);
    const char* cabinet_button() const { return view_ == View::Cabinet ? "Device" : "Cabinet"; }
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
    std::string game_;                     // the game that `test_` was made for
    std::optional<InputContext> drawn_;    // set by draw(), and also used for the footer
    std::optional<BindingPlace> focused_;  // the binding with the focus in this frame
    InputFooter footer_;
    float footer_height_ = 0;  // shrinks only if the window is resized, so that buttons stay in place
    ImVec2 footer_window_;     // the window's size when footer_height_ was measured
    // Where the player clicked the footer while binding a control, for example on "Skip". Empty again as soon
    // as the mouse moves away.
    std::optional<ImVec2> footer_click_;
    bool offered_undo_ = false;
    bool hides_cabinet_ = false;  // the window is too narrow to show the cabinet next to the controls
    float controls_end_ = 0;      // y of the controls' lower edge, above the buttons and the footer
};

void InputPage::look() {
    const uint64_t now = SDL_GetTicksNS();
    const ImVec2 size = ImGui::GetIO().DisplaySize;
    const ImVec2 mouse = ImGui::GetMousePos();
    if (footer_click_ &&
        std::hypot(mouse.x - footer_click_->x, mouse.y - footer_click_->y) > ImGui::GetFontSize())
        footer_click_.reset();
    players_.set_window(size.x, size.y);
    players_.look();
    if (std::exchange(game_, world_.edited.game().name) != game_)
        test_ = ControlTest(world_.edited.runs() ? world_.controls.levers() : std::vector<Lever>());
    if (!players_.has_two()) world_.edited_player = 0;
    capture_.look(now);
    test_.look(editor_.table(), players_);
    offered_undo_ = editor_.can_undo(now);
}

bool InputPage::needs_frame() {
    return strip_.is_moving() || capture_.asked() || players_.have_changed() ||
           offered_undo_ != editor_.can_undo(SDL_GetTicksNS());
}

bool InputPage::step_back() {
    const bool is_open = footer_.is_test || view_ == View::Options;
    if (footer_.is_test)
        footer_.is_test = false;
    else if (view_ == View::Options)
        view_ = View::Controls;
    return is_open;
}

void InputPage::leave() {
    capture_.stop();
    footer_click_.reset();
    if (view_ == View::Options) view_ = View::Controls;
    players_.leave();
    footer_.is_test = false;
    game_.clear();
    drawn_.reset();
}

// --- A frame

void InputPage::draw(WidgetContext& widgets, const PageSteps& steps) {
    const ImVec2 corner = ImGui::GetCursorScreenPos(), size = ImGui::GetContentRegionAvail();
    const float gap = widgets.scaled(6), bottom = corner.y + size.y - widgets.scaled(4);
    strip_.draw(widgets, world_, steps);
    drawn_.reset();
    look();
    if (widgets.focus && widgets.focus->frames_to_scroll)
        footer_click_.reset();  // the player now uses keys or a pad
    if (editor_.table().empty()) return;
    InputContext& input = drawn_.emplace(InputContext{.world = world_,
                                                      .players = players_,
                                                      .capture = capture_,
                                                      .test = test_,
                                                      .table = editor_.table(),
                                                      .now = SDL_GetTicksNS(),
                                                      .player = world_.edited_player});
    float top = draw_player_devices(widgets, input, ImGui::GetCursorScreenPos(), size.x) + gap;
    if (players_.has_control(ControlRole::GunX))
        top = draw_light_guns(widgets, input, {corner.x, top}, size.x) + gap;
    take_rows(input);
    focused_.reset();
    if (view_ != View::Options) act_on_focused(widgets, input, steps);
    take_rows(input);

    draw_body(widgets, input, {{corner.x, top}, {corner.x + size.x, std::max(bottom, top + 1)}});
    world_.edited_player = input.player;
    ImGui::SetCursorScreenPos(corner);
    ImGui::Dummy({size.x, std::max(bottom - corner.y, 1.0f)});
}

void InputPage::take_rows(InputContext& input) {
    editor_.table();  // reads the table again if it was just changed
    input.marked = capture_.asked() ? capture_.asked() : focused_;
    input.rows = control_rows(input.table, input.player, input.plays(), test_);
    input.groups = control_groups(input.table, input.rows, test_, input.marked);
}

// Lets the player choose a control with keys or a pad, and then bind, clear or reset it. This works whether
// the page shows a list or a picture.
void InputPage::act_on_focused(WidgetContext& widgets, InputContext& input, const PageSteps& steps) {
    for (const ControlRow& row : input.rows) {
        const std::string& control = input.table[row.place.control].control.id;
        const bool can_have_focus = !row.is_optional || !row.bindings.empty();
        if (!can_have_focus || !widgets.focus_item(control + " " + std::to_string(row.place.list))) continue;
        focused_ = row.place;
        if (widgets.focus->press && row.is_mappable)
            input.start_capture({row.place});
        else if (steps.clear)
            editor_.clear(row.place, input.plays().kinds());
        else if (steps.standard)
            editor_.set_default(row.place, input.plays().kinds());
    }
}

// --- Below the devices

void InputPage::draw_body(WidgetContext& widgets, InputContext& input, const Box& area) {
    const Game& game = world_.edited.game();
    const ImVec2 window = ImGui::GetIO().DisplaySize;
    const bool has_cabinet = has_panel_picture(game) || !game.cabinets.empty();
    const bool is_wide = window.x >= 1.5f * window.y;
    hides_cabinet_ = has_cabinet && !is_wide;
    if (view_ == View::Cabinet && !hides_cabinet_) view_ = View::Controls;

    Box left = area;
    if (has_cabinet && is_wide) {
        constexpr float part = 7.0f / 12;
        const float gap = widgets.scaled(6);
        left.max.x = area.min.x + std::round((area.size().x - gap) * part);
        draw_cabinet(widgets, input, {{left.max.x + gap, area.min.y}, area.max}, {});
    }
    outline_box(window_list(), left, widgets.scaled(5), widgets.colours.divider, widgets.hairline());
    footer_.hovered.reset();
    footer_.to_change = {};
    // Tells the player how to light up a control. A pad's buttons do this only during a test, because they
    // otherwise navigate the menu.
    const bool has_pad = input.plays().plays_with == DeviceKind::Pad;
    footer_.lights_up = view_ == View::Options    ? ""
                        : !has_pad                ? "Press or move a control to see it light up."
                        : view_ == View::Controls ? "Test lights up each control."
                                                  : "";
    controls_end_ = left.max.y;
    switch (view_) {
        case View::Controls: draw_controls(widgets, input, left); break;
        case View::Options:
            if (widgets.focus) widgets.focus->cover();
            if (!options_.draw(widgets, input, left)) view_ = View::Controls;
            break;
        case View::Cabinet: {
            const PanelFrame frame = {.is_titled = false, .beside_cabinets = cabinet_button_width(widgets)};
            draw_cabinet_button(widgets, left);
            draw_cabinet(widgets, input, left, frame);
            break;
        }
    }
}

void InputPage::draw_cabinet(WidgetContext& widgets, const InputContext& input, const Box& area,
                             PanelFrame frame) {
    const Game& game = world_.edited.game();
    PanelState state = {.values = std::span(test_.values()).first(game.controls.size())};
    for (size_t i = 0; i < input.table.size(); ++i) {
        const GameControl& control = input.table[i].control;
        const bool is_marked = input.marked && input.marked->control == i;
        const auto look = [&](bool& is_pressed, std::string_view name) {
            is_pressed |= test_.values()[i].is_on;
            if (is_marked) state.highlight = name;
        };
        // The panel shows coin and service buttons only for player 1.
        if (control.role == ControlRole::Coin1)
            look(state.coin, "coin");
        else if (control.role == ControlRole::Service && control.player == 0)
            look(state.service, "service");
        else if (control.role == ControlRole::Test)
            look(state.test, "test");
        else if (is_marked)
            state.highlight = control.id;
    }
    frame.awaits_reset = world_.edited.runs() && world_.game->cabinet != game.cabinet;
    const auto& gun = input.plays().gun;
    // If the player has a light gun, the panel ignores clicks. This allows the player to shoot at the panel
    // to bind the gun's buttons.
    frame.takes_clicks = !gun || !gun->mouse.is_absolute;
    const std::string section = "players." + game.name, usual = game.default_cabinet;
    const auto chosen = draw_panel_picture(widgets, area, game, state, frame);
    if (chosen) world_.choices.change({{section, "cabinet", *chosen == usual ? std::nullopt : chosen}});
}

void InputPage::draw_controls(WidgetContext& widgets, InputContext& input, const Box& area) {
    const float margin = widgets.scaled(10), width = area.size().x - 2 * margin;
    const float rule = area.max.y - toolbar(widgets, input, {}, width, false);
    controls_end_ = rule;
    const float header = header_height(widgets, input);
    const Box room = {{area.min.x + margin, area.min.y + header + widgets.scaled(8)},
                      {area.max.x - margin, rule - widgets.scaled(4)}};
    const bool is_device = input.plays().plays_with != DeviceKind::Keyboard || input.plays().gun;
    footer_.to_change = !shows_list(input) && !is_device ? "Click a bright key"
                        : pad_in_hand(world_)            ? "Choose a name"
                                                         : "Click a name";
    if (shows_list(input))
        footer_.hovered = draw_control_list(widgets, input, room);
    else if (is_device)
        draw_device_view(widgets, input, room);
    else
        draw_keyboard(widgets, input, room);
    draw_header(widgets, input, {area.min, {area.max.x, area.min.y + header}});
    window_list().AddRectFilled({area.min.x + 1, rule}, {area.max.x - 1, rule + widgets.hairline()},
                                widgets.colours.divider);
    toolbar(widgets, input, {area.min.x + margin, rule}, width, true);
}

// The width to reserve for the button that switches between cabinet and controls. This includes a gap on each
// side. If the button is hidden, only one gap is reserved.
float InputPage::cabinet_button_width(const WidgetContext& widgets) const {
    const float gap = widgets.scaled(6);
    return hides_cabinet_ ? gap + widgets.button_size(cabinet_button(), Icon::Swap).x + gap : gap;
}

void InputPage::draw_cabinet_button(WidgetContext& widgets, const Box& header) {
    if (!hides_cabinet_) return;
    const ImVec2 place = {header.max.x - cabinet_button_width(widgets) + widgets.scaled(6),
                          header.min.y + widgets.scaled(5)};
    if (widgets.button(cabinet_button(), place, {.icon = Icon::Swap, .id = "Cabinet"}))
        view_ = view_ == View::Cabinet ? View::Controls : View::Cabinet;
}

float InputPage::header_height(const WidgetContext& widgets, const InputContext& input) const {
    const bool has_list = input.plays().plays_with != DeviceKind::Joystick;
    const bool is_there = hides_cabinet_ || has_list || input.players.has_two() || footer_.is_test ||
                          !named_joysticks(input.rows).empty();
    return is_there ? widgets.button_size("List", Icon::List).y + widgets.scaled(5) : 0;
}

void InputPage::draw_header(WidgetContext& widgets, InputContext& input, const Box& header) {
    const ThemeColours& colours = widgets.colours;
    const float gap = widgets.scaled(6), top = header.min.y + widgets.scaled(5);
    float left = header.min.x + gap, right = header.max.x - cabinet_button_width(widgets);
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
        right -= widgets.button_size("List", Icon::List).x;
        if (widgets.button("List", {right, top}, {.icon = Icon::List, .highlighted = is_list})) {
            const std::optional<std::string> value =
                is_list ? std::nullopt : std::optional<std::string>("on");
            world_.choices.change({{"menu", "classic", value}});
        }
    }
    draw_cabinet_button(widgets, header);
    if (footer_.is_test) {
        const ImVec2 size = widgets.button_size("Test mode");
        fill_box(window_list(), {{left, top}, {left + size.x, top + size.y}}, widgets.scaled(3),
                 colours.accent);
        draw_text(window_list(), {left + widgets.scaled(8), top + widgets.scaled(4)}, colours.on_accent,
                  "Test mode");
        left += size.x + widgets.scaled(8);
    }
    const std::vector<std::string> joysticks = named_joysticks(input.rows);
    for (size_t i = 0; i < joysticks.size(); ++i) {
        // The names that are still to be drawn share the free space equally.
        const float room = (right - left) / static_cast<float>(joysticks.size() - i) - widgets.scaled(12);
        const std::string label =
            circled_number(i) + " " + joystick_label(joysticks[i], input.players.joysticks());
        left += draw_text(window_list(), {left, top + widgets.scaled(4)}, colours.soft_text,
                          ellipsize_text(label, std::max(room, 0.0f))) +
                widgets.scaled(12);
    }
}

// Draws the toolbar if `acts` is true. Returns its height, which grows if the buttons need more than one
// line.
float InputPage::toolbar(WidgetContext& widgets, InputContext& input, const ImVec2& place, float width,
                         bool acts) {
    const float gap = widgets.scaled(5);
    ImVec2 cursor = {0, 0};
    float height = 0;
    const auto button = [&](std::string_view label, const ButtonLook& look) {
        const ImVec2 size = widgets.button_size(label, look.icon);
        if (cursor.x > 0 && cursor.x + size.x > width) cursor = {0, cursor.y + size.y + gap};
        const ImVec2 corner = {place.x + cursor.x, place.y + gap + cursor.y};
        cursor.x += size.x + widgets.scaled(12);
        height = cursor.y + gap + size.y + widgets.scaled(6);
        return acts && widgets.button(label, corner, look);
    };

    if (button("Test", {.icon = Icon::Pad, .highlighted = footer_.is_test})) {
        capture_.stop();
        footer_.is_test = !footer_.is_test;
    }
    if (button("Options", {.icon = Icon::Gear})) {
        capture_.stop();
        footer_.is_test = false;
        view_ = View::Options;
    }
    if (button("Defaults", {.icon = Icon::Reload})) {
        capture_.stop();
        editor_.set_defaults(input.player);
    }
    if (offered_undo_) {
        if (button("Undo", {.icon = Icon::Undo, .kind = ButtonKind::Quiet, .id = "Clear all"}))
            editor_.undo();
    } else if (button("Clear all", {.icon = Icon::Close, .kind = ButtonKind::Danger})) {
        capture_.stop();
        editor_.clear_all(input.player, input.now);
    }
    if (!capture_.asks_for_all() && button("Map all", {.icon = Icon::StepForward}))
        capture_.start_capture_of_all(places_to_ask_for(input.rows), input.now);
    return height;
}

// --- The footer

// True if the footer shows a control. This can be a control that is waiting for a binding, has the focus, has
// been moved or is under the pointer.
bool InputPage::fills_footer() const {
    if (!drawn_) return false;
    // The player may click "Skip" or "Stop" twice by accident. After the first click, keep the exit hints
    // hidden. Otherwise, the second click could close the menu.
    if (capture_.asked() || footer_click_) return true;
    // Don't hide the exit hints during a click, even if the mouse button lights up a control. The player may
    // be clicking a hint.
    if (is_clicking()) return false;
    return footer_.hovered || std::ranges::any_of(drawn_->groups, [](const ControlGroup& group) {
               return group.is_lit || group.is_marked;
           });
}

bool InputPage::draw_footer(WidgetContext& widgets, const Box& footer) {
    footer_height_ = footer.size().y;
    footer_window_ = ImGui::GetIO().DisplaySize;
    if (!drawn_) return true;
    const ImVec2 mouse = ImGui::GetMousePos();
    if (capture_.asked() && mouse.y >= footer.min.y && ImGui::IsMouseClicked(ImGuiMouseButton_Left))
        footer_click_ = mouse;
    // The footer names the pad button that cancels, or Escape if the player last used the keyboard or the
    // mouse. Keep the name during a click, because a new name moves the footer's buttons.
    if (!is_clicking()) footer_.cancel_button = pad_in_hand(world_) ? cancel_hint(world_) : "";
    draw_input_footer(widgets, *drawn_, footer, footer_);

    // Binds the mouse button if the player has clicked on empty space. This is known only after all items are
    // drawn. Clicks below the controls don't count, because the player may have aimed at a button that has
    // just moved.
    const bool is_answer = mouse.y < controls_end_ && !widgets.is_mouse_on_item() &&
                           !ImGui::IsPopupOpen("", ImGuiPopupFlags_AnyPopup);
    constexpr std::pair<ImGuiMouseButton, uint8_t> buttons[] = {{ImGuiMouseButton_Left, SDL_BUTTON_LEFT},
                                                                {ImGuiMouseButton_Middle, SDL_BUTTON_MIDDLE},
                                                                {ImGuiMouseButton_Right, SDL_BUTTON_RIGHT},
                                                                {3, SDL_BUTTON_X1},
                                                                {4, SDL_BUTTON_X2}};
    for (const auto& [clicked, button] : buttons)
        if (ImGui::IsMouseClicked(clicked) && is_answer) capture_.take_click(button, drawn_->now);
    return true;
}

}  // namespace

std::unique_ptr<MenuPage> make_input_page(MenuWorld& world) {
    return std::make_unique<InputPage>(world);
}

}  // namespace ivra
