/*
 * Draws the strip at the bottom of an area that lists controls as short texts, followed by a title
 * and a framed chip for each unmapped control. Flow wraps these items into lines, unseen_height()
 * turns the number of lines into a capped height, and draw_unseen() lays the lines out inside a
 * child window that scrolls when the cap cuts them off. Clicking an item starts a capture for its
 * control if that control can be mapped. Both functions build a Flow of their own, so they must be
 * given the same width to agree on the lines.
 */
#include <algorithm>
#include <cmath>

#include "host/ui/controls/page_parts.h"

namespace ivra {

namespace {

constexpr std::string_view title = "NOT MAPPED";

// Breaks the texts into lines that fit the width.
class Flow {
public:
    struct Item {
        std::optional<size_t> row;  // empty for the title
        std::string text;
        bool is_chip = false;  // draw the name in a frame, because the control is not mapped
        float width = 0;
    };

    // The row numbers in `unseen` index input.rows without a check, so both must come from the
    // same frame's rows.
    Flow(const WidgetContext& widgets, const InputContext& input, const UnseenControls& unseen, float width)
        : gap_(widgets.scaled(6)), room_(width - widgets.scaled(16)) {
        const float inset = widgets.scaled(9);
        for (const auto& [row, text] : unseen.lines) add({row, text, false, text_width(text) + 2 * inset});
        if (unseen.unmapped.empty()) return;
        // An empty line makes the title start on a line of its own, because add() always accepts
        // an item into an empty last line.
        lines_.emplace_back();
        add({{}, std::string(title), false, text_width(title, title_style())});
        for (const size_t row : unseen.unmapped) {
            const std::string& label = input.rows[row].label;
            add({row, label, true, text_width(label) + 2 * inset});
        }
    }

    // Measuring and drawing the title must use this same spacing. At a font size of 15, it adds
    // 1.8 pixels.
    static TextStyle title_style() { return {.spacing = 0.12f * ImGui::GetFontSize()}; }

    const std::vector<std::vector<Item>>& lines() const { return lines_; }
    float width(const std::vector<Item>& line) const {
        // Starting at minus one gap leaves n - 1 gaps for n items: three items of 50 with a gap of
        // 6 give -6 + 3 * 56 = 162.
        float width = -gap_;
        for (const Item& item : line) width += gap_ + item.width;
        return width;
    }
    float gap() const { return gap_; }

private:
    void add(Item item) {
        // The cap lets an item wider than the strip still fit on a line of its own. draw_item()
        // shortens the text of a control to match.
        item.width = std::min(item.width, room_);
        // With room for 200 and a gap of 6, a line of 150 cannot take an item of 50, because 206 >
        // 200.
        const bool is_full =
            lines_.empty() || (!lines_.back().empty() && width(lines_.back()) + gap_ + item.width > room_);
        if (is_full) lines_.emplace_back();
        lines_.back().push_back(std::move(item));
    }

    const float gap_, room_;
    std::vector<std::vector<Item>> lines_;
};

// Both the height of the strip and the step between lines use this value, so they cannot drift
// apart.
float line_height(const WidgetContext& widgets) {
    return ImGui::GetFontSize() + widgets.scaled(10);
}

void draw_item(const WidgetContext& widgets, const InputContext& input, const Flow::Item& item,
               const ImVec2& place) {
    const ThemeColours& colours = widgets.colours;
    const float top = place.y + widgets.scaled(2);
    if (!item.row) {
        draw_text(window_list(), {place.x, top}, colours.dim_text, item.text, Flow::title_style());
        return;
    }
    const ControlRow& row = input.rows[*item.row];
    const Box box = {place, {place.x + item.width, place.y + ImGui::GetFontSize() + widgets.scaled(4)}};
    ImGui::SetCursorScreenPos(box.min);
    // All items share two button names, so the row number is what gives each button its own ID.
    ImGui::PushID(static_cast<int>(*item.row));
    const bool clicked = ImGui::InvisibleButton(item.is_chip ? "empty" : "elsewhere", box.size());
    const bool hovered = ImGui::IsItemHovered();
    ImGui::PopID();
    if (clicked && row.is_mappable) input.start_capture({row.place});

    const bool is_marked = input.marked == row.place;
    // Scrolling only while frames_to_scroll is not zero leaves the player free to scroll away from
    // the marked item afterwards.
    if (is_marked && widgets.focus && widgets.focus->frames_to_scroll) ImGui::SetScrollHereY();
    if (item.is_chip)
        outline_box(window_list(), box, widgets.scaled(3),
                    is_marked ? colours.accent
                    : hovered ? colours.control
                              : faded(colours.control, 0.6f),
                    widgets.hairline());
    const Colour colour = is_marked || row.is_lit                        ? colours.accent
                          : item.is_chip || (hovered && row.is_mappable) ? colours.control
                                                                         : colours.soft_text;
    const float inset = widgets.scaled(9);
    // The extra pixel keeps rounding from shortening a text whose item was measured to fit it
    // exactly.
    draw_text(window_list(), {place.x + inset, top}, colour,
              ellipsize_text(item.text, item.width - 2 * inset + 1));
}

}  // namespace

float unseen_height(const WidgetContext& widgets, const InputContext& input, const UnseenControls& unseen,
                    const ImVec2& area) {
    const auto lines = static_cast<float>(Flow(widgets, input, unseen, area.x).lines().size());
    // The strip takes at most half of the area: five lines of 28 need 140, but an area 200 high
    // gives them 100. The inner limit of 0 covers an area with a negative height.
    return std::min(lines * line_height(widgets), std::max(std::floor(area.y / 2), 0.0f));
}

void draw_unseen(WidgetContext& widgets, const InputContext& input, const UnseenControls& unseen,
                 const Box& area) {
    const float height = unseen_height(widgets, input, unseen, area.size());
    // ImGui would read a child height of 0 as "use all the remaining space", so an empty strip
    // must return here.
    if (height < 1) return;
    const Flow flow(widgets, input, unseen, area.size().x);
    ImGui::SetCursorScreenPos({area.min.x, area.max.y - height});
    ImGui::BeginChild("unseen", {area.size().x, height});
    // Inside the child, this position already includes the scroll offset, so everything placed
    // from it moves along when the player scrolls.
    const ImVec2 corner = ImGui::GetCursorScreenPos();
    float y = corner.y;
    for (const auto& line : flow.lines()) {
        float x = corner.x + std::round((area.size().x - flow.width(line)) / 2);
        for (const Flow::Item& item : line) {
            draw_item(widgets, input, item, {x, y});
            x += item.width + flow.gap();
        }
        y += line_height(widgets);
    }
    // The items were placed by hand. This one dummy spans all lines and so tells ImGui how far the
    // child can scroll.
    ImGui::SetCursorScreenPos(corner);
    ImGui::Dummy({1, y - corner.y});
    ImGui::EndChild();
}

}  // namespace ivra
