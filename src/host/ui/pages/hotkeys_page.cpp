/*
 * Builds the page on which the player sees and changes hotkeys. Each draw() copies the editor's
 * hotkeys into hotkeys_, and the rows and hints take their keys and buttons from that copy. A
 * hotkey becomes a row of cells, and a click or press on a cell starts a capture in the
 * HotkeyEditor, which gets its events through handle_event(). While it waits, the cell shows a
 * prompt and hint() explains the possible answers. Afterwards hint() reports a key or button that
 * was taken from another hotkey.
 */
#include <algorithm>
#include <array>
#include <cmath>
#include <utility>
#include <vector>

#include "host/input/devices/pad_families.h"
#include "host/ui/controls/keyboard_picture.h"
#include "host/ui/pages/hotkey_editor.h"
#include "host/ui/pages/page_columns.h"
#include "host/ui/pages/pages.h"
#include "host/ui/player_pad.h"

namespace ivra {

namespace {

constexpr std::string_view prompt = "press...";

using Names = std::vector<std::string>;

Names key_names(const HotkeyKey& key) {
    Names names;
    for (const ModifierCap& modifier : modifier_caps)
        if (key.modifiers & modifier.bits) names.emplace_back(modifier.name);
    // Return gets its short sign only beside a modifier; alone it has its usual cap name. `names`
    // holds just the modifiers at this point, so if it is not empty, the key is part of a
    // combination.
    names.push_back(key.key == SDLK_RETURN && !names.empty() ? "⏎" : cap_name(key.key));
    return names;
}

// Shortens "Settings (pauses the game)" to "Settings".
std::string short_label(Hotkey hotkey) {
    const std::string_view label = hotkey_table[static_cast<size_t>(hotkey)].label;
    return std::string(label.substr(0, label.find(" (")));
}

class HotkeysPage : public MenuPage {
public:
    explicit HotkeysPage(MenuWorld& world) : world_(world), editor_(world.choices) {}

    void draw(WidgetContext& widgets, const PageSteps& steps) override;
    std::string hint() const override;
    bool handle_event(const SDL_Event& event) override { return editor_.handle_event(event); }
    bool fills_footer() const override { return editor_.asked().has_value(); }
    // Leaving drops an unfinished capture, so that no later key press is taken for a hotkey, and
    // clears the report of the last move.
    void leave() override { editor_.forget(); }

private:
    // A part of a row: keys or pad buttons that are pressed together.
    struct Cell {
        HotkeyPlace place;
        Names names;
        bool is_asked;
    };

    std::string button_name(uint8_t button) const;
    std::vector<Cell> cells(Hotkey hotkey) const;
    std::string game_key_warning(Hotkey hotkey) const;
    void draw_pad_button(WidgetContext& widgets);
    void draw_hotkey(WidgetContext& widgets, Hotkey hotkey);
    float cell_width(const WidgetContext& widgets, const Cell& cell) const;
    void draw_cell(WidgetContext& widgets, const Cell& cell, const ImVec2& place, float width) const;
    std::string what_is_asked() const;
    std::string other_answers(HotkeyPlace place) const;

    MenuWorld& world_;
    HotkeyEditor editor_;
    Hotkeys hotkeys_;  // the hotkeys that the page shows
};

void HotkeysPage::draw(WidgetContext& widgets, const PageSteps&) {
    // The copy keeps a frame consistent: a click on "Defaults" changes the saved hotkeys during
    // the drawing, and the page shows them in the next frame.
    hotkeys_ = editor_.hotkeys();
    const PageColumns columns(widgets);
    draw_keyboard_picture(widgets, columns, hotkeys_, world_.keyboard,
                          hotkey_button_label(world_, hotkeys_.pad_button));

    columns.begin_rows();
    widgets.begin_panel("GAMEPAD");
    draw_pad_button(widgets);
    widgets.end_panel();
    widgets.begin_panel("KEYS");
    for (size_t i = 0; i < hotkey_count; ++i) draw_hotkey(widgets, static_cast<Hotkey>(i));
    widgets.end_panel();
    ImGui::Dummy({0, widgets.scaled(6)});
    const ImVec2 place = ImGui::GetCursorScreenPos();
    if (widgets.button("Defaults", place, {.icon = Icon::Reload})) editor_.set_defaults();
    ImGui::SetCursorScreenPos(place);
    ImGui::Dummy(widgets.button_size("Defaults", Icon::Reload));
    ImGui::Dummy({0, widgets.scaled(4)});
    columns.end_rows();
}

std::string HotkeysPage::button_name(uint8_t button) const {
    return pad_button_label(player_pad_kind(world_), button);
}

void HotkeysPage::draw_pad_button(WidgetContext& widgets) {
    const auto buttons = Hotkeys::held_buttons;
    std::vector<ListItem> items;
    for (const uint8_t button : buttons) items.push_back({.label = button_name(button)});
    // `items` has the order of `buttons`, so one index fits both. A hotkey button that is not in
    // the list gives the index after the last item.
    auto chosen = static_cast<int32_t>(std::ranges::find(buttons, hotkeys_.pad_button) - buttons.begin());
    if (widgets.row_list({.label = "Hotkey button", .help_line = "held with another: a shortcut"}, items,
                         chosen))
        editor_.set_pad_button(buttons[static_cast<size_t>(chosen)]);
}

// --- A hotkey's row

// The hotkey's keys, then its pad button.
std::vector<HotkeysPage::Cell> HotkeysPage::cells(Hotkey hotkey) const {
    const HotkeySlot& slot = hotkeys_[hotkey];
    const auto is_asked = [&](HotkeyPlace place) {
        return editor_.asked() == HotkeyEditor::Asked{hotkey, place};
    };
    // The result has at least one key cell and ends with exactly one pad cell; draw_hotkey()
    // relies on this for cells.back() and for the column at the right. Empty key slots get no
    // cell, but if both are empty, a "-" stands for the first key, so there is still something to
    // click.
    std::vector<Cell> cells;
    for (const HotkeyPlace place : {HotkeyPlace::FirstKey, HotkeyPlace::SecondKey}) {
        const HotkeyKey& key = slot.keys[static_cast<size_t>(place)];
        if (key.key != 0) cells.push_back({place, key_names(key), is_asked(place)});
    }
    if (cells.empty()) cells.push_back({HotkeyPlace::FirstKey, {"-"}, is_asked(HotkeyPlace::FirstKey)});

    Names pad;
    if (slot.pad) pad.push_back(hotkey_button_label(world_, hotkeys_.pad_button));
    // Guide as the stored button means a press of the hotkey button alone, so no second name
    // follows.
    if (slot.pad && slot.pad != Hotkeys::guide_button) pad.push_back(button_name(*slot.pad));
    cells.push_back({HotkeyPlace::Pad, std::move(pad), is_asked(HotkeyPlace::Pad)});
    return cells;
}

float HotkeysPage::cell_width(const WidgetContext& widgets, const Cell& cell) const {
    const bool is_pad = cell.place == HotkeyPlace::Pad;
    // 14 and 10 are twice the 7 and 5 by which draw_cell() indents the prompt, and have to change
    // with them.
    if (cell.is_asked) return text_width(prompt) + widgets.scaled(is_pad ? 14 : 10);
    if (cell.names.empty()) return text_width("-");
    const float plus = text_width("+") + widgets.scaled(6);
    // Starting one plus below zero leaves two pluses for three names: with names of 20 and a plus
    // of 10, -10 + 3 * 30 = 80. The 6 in `plus` is the 3 on each side of it in draw_cell(), so the
    // cell's box fits what is drawn.
    float width = -plus;
    for (const std::string& name : cell.names)
        width += plus + (is_pad ? widgets.keycap_size(name) : widgets.pill_size(name)).x;
    return width;
}

void HotkeysPage::draw_cell(WidgetContext& widgets, const Cell& cell, const ImVec2& place,
                            float width) const {
    const ThemeColours& colours = widgets.colours;
    const bool is_pad = cell.place == HotkeyPlace::Pad;
    const float height = ImGui::GetFontSize() + widgets.scaled(8), text_y = place.y + widgets.scaled(4);
    if (cell.is_asked) {
        window_list().AddRect(place, {place.x + width, place.y + height}, colours.accent,
                              is_pad ? height / 2 : widgets.scaled(5), ImDrawFlags_None, widgets.hairline());
        draw_text(window_list(), {place.x + widgets.scaled(is_pad ? 7 : 5), text_y}, colours.accent, prompt);
        return;
    }
    if (cell.names.empty()) draw_text(window_list(), {place.x, text_y}, colours.dim_text, "-");
    float x = place.x;
    for (const std::string& name : cell.names) {
        if (x != place.x) {
            x += widgets.scaled(3);
            x += draw_text(window_list(), {x, text_y}, is_pad ? colours.dim_text : colours.text, "+") +
                 widgets.scaled(3);
        }
        if (is_pad)
            widgets.draw_keycap({x, place.y}, name);
        else
            widgets.draw_pill({x, place.y}, name, WidgetContext::Pill::Strong);
        x += (is_pad ? widgets.keycap_size(name) : widgets.pill_size(name)).x;
    }
}

// Returns a warning if the running game uses any of the hotkey's keys. Such a key does not work as a hotkey
// during play.
std::string HotkeysPage::game_key_warning(Hotkey hotkey) const {
    if (is_cabinet_button(hotkey)) return {};
    Names names;
    // Only keys without modifiers are compared, so Ctrl with a game key gives no warning, while
    // the game key by itself does.
    for (const HotkeyKey& key : hotkeys_[hotkey].keys)
        if (key.modifiers == 0 && world_.controls.is_played_with(key.key)) names.push_back(cap_name(key.key));
    if (names.empty()) return {};
    const std::string both = names.size() > 1 ? " and " + names[1] + " play" : " plays";
    return names[0] + both + " this game: no hotkey while you play";
}

void HotkeysPage::draw_hotkey(WidgetContext& widgets, Hotkey hotkey) {
    const std::vector<Cell> cells = this->cells(hotkey);
    // These two buttons set a minimum width for the pad column, so rows with a short pad cell or
    // none at all reserve the same room.
    const Cell usual_pad = {
        HotkeyPlace::Pad, {button_name(Hotkeys::guide_button), button_name(SDL_GAMEPAD_BUTTON_BACK)}, false};
    const float height = ImGui::GetFontSize() + widgets.scaled(8), gap = widgets.scaled(8);
    const float pad_column = std::max(cell_width(widgets, cells.back()), cell_width(widgets, usual_pad));
    // Each key adds a gap after it. Taking one gap off here leaves 14 between the last key and the
    // pad column. With a gap of 8, keys of 50 and 40 and a pad column of 80, the width is 14 - 8 +
    // 80 + 58 + 48 = 192.
    float width = widgets.scaled(14) - gap + pad_column;
    for (const Cell& cell : cells)
        if (cell.place != HotkeyPlace::Pad) width += cell_width(widgets, cell) + gap;

    const char* const label = hotkey_table[static_cast<size_t>(hotkey)].label;
    const std::string warning = game_key_warning(hotkey);
    const WidgetContext::Row row = widgets.begin_row({.label = label, .help_line = warning}, {width, height});
    const auto last = static_cast<int32_t>(cells.size()) - 1;
    // The column is kept in the shared focus, so it can come from a row with more cells. The clamp
    // brings it back to this row's last cell and stops steps at both ends.
    if (row.focused)
        widgets.focus->column = std::clamp(widgets.focus->column + widgets.focus->right, 0, last);

    ImVec2 place = row.control;
    for (int32_t i = 0; i <= last; ++i) {
        const Cell& cell = cells[static_cast<size_t>(i)];
        const float cell_size = cell_width(widgets, cell);
        if (i == last) place.x = row.control.x + width - cell_size;  // pad buttons are at the right end
        const Box box = {place, {place.x + cell_size, place.y + height}};
        ImGui::PushID(i);
        ImGui::SetCursorScreenPos(place);
        const bool clicked = ImGui::InvisibleButton("cell", box.size());
        ImGui::PopID();
        draw_cell(widgets, cell, place, cell_size);
        const bool has_focus = row.focused && widgets.focus->column == i;
        if (has_focus) {
            const Box ring = box.grown(widgets.scaled(3));
            window_list().AddRect(ring.min, ring.max, faded(widgets.colours.accent, 0.6f), widgets.scaled(3),
                                  ImDrawFlags_None, widgets.hairline());
        }
        // The prompt appears in the next frame, as `cells` was built before this. Picking another
        // cell during a capture replaces that capture, since start_capture() forgets the old one.
        if (clicked || (has_focus && widgets.focus->press)) editor_.start_capture({hotkey, cell.place});
        place.x = box.max.x + gap;
    }
    widgets.end_row(row);
}

// --- Changing a hotkey

std::string HotkeysPage::hint() const {
    if (editor_.asked()) return what_is_asked();
    std::string text = "Click a key or a combination to change it.";
    if (const auto& move = editor_.last_move()) {
        const std::string held = hotkey_button_label(world_, hotkeys_.pad_button);
        // A move without a pad button is the move of a key. Guide stands for the hotkey button
        // alone, and any other button is named together with the hotkey button.
        const std::string what = !move->pad ? hotkey_key_text(move->key)
                                 : *move->pad == Hotkeys::guide_button
                                     ? held
                                     : held + " + " + button_name(*move->pad);
        text = what + " moved from " + short_label(move->from) + " to " + short_label(move->to) + ".";
    }
    const std::string note = not_saved_note(world_.choices);
    return note.empty() ? text : text + " " + note;
}

std::string HotkeysPage::what_is_asked() const {
    const auto [hotkey, place] = *editor_.asked();
    const std::string label = hotkey_table[static_cast<size_t>(hotkey)].label;
    if (place == HotkeyPlace::Pad) {
        const std::string held = hotkey_button_label(world_, hotkeys_.pad_button);
        // Has to match give_pad(), which ignores a lone press unless Guide is the hotkey button.
        const bool works_alone = hotkeys_.pad_button == Hotkeys::guide_button;
        return label + ": hold " + held + " and press a button" +
               (works_alone ? ", or tap " + held + " alone. " : ". ") + other_answers(place);
    }
    return label +
           (is_cabinet_button(hotkey) ? ": press the new key, held as the button is (no Ctrl, Alt or Shift). "
                                      : ": press the new key, with Ctrl, Alt or Shift if you like. ") +
           other_answers(place);
}

std::string HotkeysPage::other_answers(HotkeyPlace place) const {
    const std::string clear = step_label(world_, MenuStep::Clear), back = step_label(world_, MenuStep::Back);
    // The pad's wording needs a label for both steps. Otherwise the text names the keyboard's
    // keys, and for a pad capture also the pad's clear button if it has a label.
    if (pad_in_hand(world_) && !clear.empty() && !back.empty())
        return clear + " empties it. " + back + " cancels.";
    if (place == HotkeyPlace::Pad)
        return (clear.empty() ? "" : clear + " or ") + "Delete empties it. Esc cancels.";
    // "A second" is long_press in the editor. It counts only when a key is asked for; in a pad
    // capture Escape cancels as soon as it is pressed.
    return "Delete empties it. Esc cancels, held a second it is the key.";
}

}  // namespace

// The page and its editor keep references to `world` and its choices, so `world` must outlive the
// page.
std::unique_ptr<MenuPage> make_hotkeys_page(MenuWorld& world) {
    return std::make_unique<HotkeysPage>(world);
}

}  // namespace ivra
