/*
 * Lays out and draws the title, rows and outline of a panel. A row function works out the size of
 * its control and calls begin_row, which draws the label and returns the control's place, beside
 * the label or below it. The function then draws the control there and calls end_row, which
 * reserves the row's area in ImGui's layout. begin_panel must come before the rows and end_panel
 * after them, because dividers and outline depend on what begin_panel stores.
 */
#include <algorithm>
#include <array>
#include <cmath>

#include "host/menu_kit/widgets.h"

namespace ivra {

namespace {

constexpr float title_spacing = 0.12f;  // space between a title's letters, relative to the font size

}  // namespace

// --- Panels

void WidgetContext::panel_title(std::string_view title) {
    const float size = ImGui::GetFontSize();
    ImGui::Dummy({0, scaled(10)});
    draw_text(window_list(), ImGui::GetCursorScreenPos(), colours.title, title,
              {.spacing = title_spacing * size});
    // Drawing into the draw list doesn't move ImGui's cursor, so this empty item reserves the
    // title's line.
    ImGui::Dummy({0, size + scaled(5)});
}

void WidgetContext::begin_panel(std::string_view title) {
    if (!title.empty()) panel_title(title);
    panel_origin_ = ImGui::GetCursorScreenPos();
    first_row_ = true;
}

// Call this right after the last row. The outline's height comes from the cursor, since wrapped
// texts decide how tall the rows are.
void WidgetContext::end_panel() {
    const ImVec2 end = {panel_origin_.x + ImGui::GetContentRegionAvail().x, ImGui::GetCursorScreenPos().y};
    outline_box(window_list(), {panel_origin_, end}, scaled(5), colours.divider, hairline());
}

void WidgetContext::titled_text(std::string_view title, std::string_view text) {
    panel_title(title);
    const float width = ImGui::GetContentRegionAvail().x;
    draw_wrapped_text(window_list(), ImGui::GetCursorScreenPos(), colours.dim_text, text, width);
    ImGui::Dummy({0, wrapped_height(text, width)});
}

// --- Rows in general

// A row's label, and the lines under it.
class WidgetContext::RowLabel {
public:
    // Measures everything before the label is drawn. `widgets` and `text` are kept as references
    // and must outlive it.
    RowLabel(const WidgetContext& widgets, const RowText& text, float room, float control_width)
        : widgets_(widgets), text_(text), size_(ImGui::GetFontSize()) {
        const ThemeColours& colours = widgets.colours;
        const bool has_warning = !text.override_note.empty();
        lines_ = {{{text.label, text.disabled ? colours.dim_text : colours.text},
                   {has_warning ? text.override_note : text.help_line,
                    has_warning ? colours.warning : colours.dim_text},
                   {text.note, colours.dim_text}}};
        mark_width_ = text.help.empty() ? 0 : text_width(mark) + widgets.scaled(5);
        const float beside = room - widgets.scaled(14) - control_width;
        const float needed = text.help.empty() ? 0 : text_width(text.label) + mark_width_;
        // At scale 1, a room of 400 and a control of 150 leave 236 for the label, so both fit side
        // by side. A control of 280 leaves 106, less than 120, so the label goes above it. A label
        // with help must also fit on one line with its mark.
        is_beside = beside >= std::max(widgets.scaled(120), needed);
        // At least one font size, so that a narrow window can't make the width for wrapping zero
        // or negative.
        width_ = std::max(is_beside ? beside : room, size_);
        for (const Line& line : lines_)
            if (!line.text.empty()) height += wrapped_height(line.text, width_) + widgets.scaled(2);
        // Takes off the gap after the last line. If all texts are empty, one line's height
        // remains.
        height = std::max(height - widgets.scaled(2), size_);
    }

    void draw(ImVec2 place) const {
        const float label_height = std::max(wrapped_height(text_.label, width_), size_);
        if (!text_.help.empty()) {
            const float x = place.x + std::min(width_ - mark_width_, text_width(text_.label));
            draw_text(window_list(), {x + widgets_.scaled(5), place.y}, widgets_.colours.dim_text, mark);
            if (ImGui::IsWindowHovered() &&
                ImGui::IsMouseHoveringRect(place, {place.x + width_, place.y + label_height}))
                widgets_.tooltip(text_.help);
        }
        for (const auto& [text, colour] : lines_) {
            if (text.empty()) continue;
            draw_wrapped_text(window_list(), place, colour, text, width_);
            place.y += wrapped_height(text, width_) + widgets_.scaled(2);
        }
    }

    bool is_beside;  // the label is beside the control, not above it
    float height = 0;

private:
    static constexpr std::string_view mark = "(?)";
    struct Line {
        std::string_view text;
        Colour colour;
    };

    const WidgetContext& widgets_;
    const RowText& text_;
    const float size_;
    std::array<Line, 3> lines_;
    float width_, mark_width_;
};

// Each call needs a matching end_row, which pops the ID pushed here. `control_size` must be final,
// because the row's height depends on it.
WidgetContext::Row WidgetContext::begin_row(const RowText& text, const ImVec2& control_size,
                                            bool takes_focus) {
    push_id(text.label);
    const ImVec2 origin = ImGui::GetCursorScreenPos();
    const float width = ImGui::GetContentRegionAvail().x, margin = scaled(8);
    if (!first_row_)
        window_list().AddLine({origin.x + 1, origin.y}, {origin.x + width - 1, origin.y}, colours.divider,
                              hairline());
    first_row_ = false;
    row_has_focus_ = false;

    const RowLabel label(*this, text, width - 2 * margin, control_size.x);
    // At scale 1, a label of 34 and a control of 24 need 34 side by side, or 34 + 6 + 24 = 64 if
    // stacked.
    const float inside =
        label.is_beside ? std::max(label.height, control_size.y) : label.height + scaled(6) + control_size.y;
    const auto centred = [&](float height) { return origin.y + margin + std::floor((inside - height) / 2); };
    label.draw({origin.x + margin, label.is_beside ? centred(label.height) : origin.y + margin});
    const float control_y =
        label.is_beside ? centred(control_size.y) : origin.y + margin + inside - control_size.y;

    // The box includes the margins. A note switches the control off just as `disabled` does,
    // though the label keeps its normal colour.
    Row row = {.box = {origin, {origin.x + width, origin.y + inside + 2 * margin}},
               .control = {origin.x + width - margin - control_size.x, control_y},
               .enabled = !text.disabled && text.note.empty(),
               .focused = false};
    // A disabled row is still passed to focus_item, so being focused doesn't mean that the row is
    // enabled.
    row.focused = takes_focus && focus_item("row", row.box, -1, text.help);
    return row;
}

void WidgetContext::end_row(const Row& row) {
    // The control may have moved the cursor, so the row's area is reserved from its saved corner.
    ImGui::SetCursorScreenPos(row.box.min);
    ImGui::Dummy(row.box.size());
    row_is_pointed_at_ = ImGui::IsWindowHovered() && ImGui::IsMouseHoveringRect(row.box.min, row.box.max);
    pop_id();
}

// --- Rows with choices

bool WidgetContext::row_choice(const RowText& text, const Labels& labels, int32_t& index) {
    const auto count = static_cast<int32_t>(std::span<const std::string_view>(labels).size());
    const int32_t before = index;
    const Row row = begin_row(text, labels_size(labels));
    if (row.focused && row.enabled && count > 0) {
        // Steps stop at the ends, but a press goes round: with three labels and index 2, a step
        // right stays at 2 and a press gives 0. From index -1, a step right gives 1 and a press
        // gives 0.
        if (focus->right)
            index = std::clamp(std::max(index, 0) + focus->right, 0, count - 1);
        else if (focus->press)
            index = (index + 1) % count;
    }
    segmented(row.control, labels, index, row.enabled);
    end_row(row);
    return index != before;
}

bool WidgetContext::row_choice(const RowText& text, const Labels& labels, bool& second) {
    // False is the first label and true the second, so this needs exactly two labels.
    int32_t index = second;
    const bool changed = row_choice(text, labels, index);
    second = index == 1;
    return changed;
}

bool WidgetContext::row_list(const RowText& text, std::span<const ListItem> items, int32_t& index) {
    const float available = ImGui::GetContentRegionAvail().x;
    const ImVec2 size = {std::min(combo_width(items), available / 2), ImGui::GetFontSize() + scaled(6)};
    const Row row = begin_row(text, size, false);
    const bool changed = combo("box", row.control, size.x, items, index, {.help = text.help}, row.enabled);
    end_row(row);
    return changed;
}

bool WidgetContext::row_slider(const RowText& text, int32_t& value, const Range& range,
                               std::string_view value_text) {
    const Row row = begin_row(text, slider_size(value_text, "-60 dB"));
    const bool changed = track_slider(row.control, value, range, value_text, row.focused, row.enabled);
    end_row(row);
    return changed;
}

// --- Rows with a text

WidgetContext::ValueRow WidgetContext::begin_value_row(const RowText& text, std::string_view value,
                                                       const ImVec2& side, bool takes_focus) {
    const float available = ImGui::GetContentRegionAvail().x;
    const float wanted = std::ceil(text_width(value)) + 1;
    // The 30 below is two margins of 8 plus RowLabel's gap of 14, so when this test moves the
    // label up, RowLabel does too. With 280 available, 60 at the side and 200 wanted, the column
    // starts at 80. That leaves 110 for the label, so the column grows to 200.
    float column = std::min(available / 2 - side.x, wanted);
    // If the label and the value do not fit side by side, the label goes above the value, which then gets the
    // whole width.
    if (available - column - side.x - scaled(30) < scaled(120))
        column = std::min(available - scaled(16) - side.x, wanted);
    column = std::max(column, scaled(20));

    const float text_height = wrapped_height(value, column);
    const ImVec2 size = {column + side.x, std::max(text_height, side.y)};
    const Row row = begin_row(text, size, takes_focus);
    const float middle = row.control.y + size.y / 2;
    draw_wrapped_text(window_list(), {row.control.x, middle - text_height / 2}, colours.soft_text, value,
                      column);
    return {row, middle};
}

void WidgetContext::row_value(const RowText& text, std::string_view value, std::string_view tag) {
    const float size = ImGui::GetFontSize();
    const TextStyle style = {.spacing = title_spacing * size};
    const float tag_width = tag.empty() ? 0 : text_width(tag, style);
    const auto [row, middle] =
        begin_value_row(text, value, {tag.empty() ? 0 : tag_width + scaled(8), size}, false);
    draw_text(window_list(), {row.box.max.x - scaled(8) - tag_width, middle - size / 2}, colours.dim_text,
              tag, style);
    end_row(row);
}

bool WidgetContext::row_button(const RowText& text, std::string_view value, std::string_view button_label) {
    // A row with a note shows its value without a button and doesn't take focus.
    if (!text.note.empty()) {
        row_value(text, value);
        return false;
    }
    const ImVec2 size = button_size(button_label);
    const auto [row, middle] = begin_value_row(text, value, {size.x + scaled(8), size.y}, true);
    const ImVec2 place = {row.box.max.x - scaled(8) - size.x, middle - size.y / 2};
    // row_long_list reads this box after the call, to place its list.
    button_box_ = {place, {place.x + size.x, place.y + size.y}};
    const bool clicked = draw_button(button_label, place);
    end_row(row);
    return clicked || (row.focused && focus->press);
}

bool WidgetContext::row_long_list(const RowText& text, std::string_view now, const Labels& choices,
                                  int32_t& index) {
    const int32_t before = index;
    push_id(text.label);
    // row_button has popped its own ID by now, so OpenPopup and open_list run in the same ID
    // scope. The choice can come many frames after the click, so the result compares `index` and
    // ignores the click.
    if (row_button(text, now, "Change...")) ImGui::OpenPopup("list");
    const Box& button = button_box_;
    open_list({button.min.x, button.max.y + scaled(2)}, button.size().x, button.min.y - scaled(2),
              list_items(choices), index, {});
    pop_id();
    return index != before;
}

}  // namespace ivra
