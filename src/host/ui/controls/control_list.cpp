/*
 * Draws the groups of controls in two columns and starts a capture when the player clicks one.
 * `draw_control_list` sets the size of the lines, then builds a short-lived `GroupLine` for each
 * group. The constructor lays out the texts and their box, `act` handles the pointer, and `draw`
 * then paints with the hover state of the same frame. The caller gets the index of the group under
 * the pointer, if there is one.
 */
#include <algorithm>
#include <cmath>
#include <numeric>

#include "host/ui/controls/page_parts.h"

namespace ivra {

namespace {

// A line of the list: a control's name, and a box with the bindings of its parts.
class GroupLine {
public:
    GroupLine(WidgetContext& widgets, const InputContext& input, const ControlGroup& group,
              const BindingNaming& naming, const Box& box)
        : widgets_(widgets), input_(input), group_(group), box_(box), gap_(widgets.scaled(8)) {
        // `texts_[i]` belongs to `group.rows[i]`; `act` and `draw` rely on this order.
        for (const size_t row : group.rows)
            texts_.push_back(bindings_label(input.rows[row], input.capture.asked(), naming));
        // Must come before the box is measured, because the box's width follows from the shortened
        // texts.
        fit_texts();
        const float height = ImGui::GetFontSize() + widgets.scaled(4);
        const float width = std::max(texts_width() + widgets.scaled(16), widgets.scaled(34));
        const float top = box.min.y + std::round((box.size().y - height) / 2);
        bindings_ = {{box.max.x - width, top}, {box.max.x, top + height}};
    }

    // Handles clicks. True while the pointer is on the line.
    bool act() {
        bool hovered = false;
        const auto area = [&](const char* id, const Box& place) {
            ImGui::SetCursorScreenPos(place.min);
            const ImVec2 size = place.size();
            // ImGui doesn't accept an invisible button of size zero. The hover state belongs to
            // the last item, so it is read right after the button.
            const bool clicked = ImGui::InvisibleButton(id, {std::max(size.x, 1.0f), std::max(size.y, 1.0f)});
            hovered |= ImGui::IsItemHovered();
            return clicked;
        };
        const auto& asked = input_.capture.asked();
        if (area("name", {box_.min, {bindings_.min.x, box_.max.y}})) {
            // During a capture, a click on the marked group's name passes the asked place again,
            // which counts as a second call for the same control.
            const bool is_asked = asked && group_.is_marked;
            input_.start_capture(is_asked ? BindingCapture::Places{*asked}
                                          : places_to_ask_for(input_.rows, group_));
        }
        for (size_t i = 0; i < texts_.size(); ++i) {
            // Neighbouring parts meet in the middle of the gap between their texts, and the outer
            // parts reach the box's edges, so no click in the box falls between two parts.
            const float left = i == 0 ? bindings_.min.x : text_left(i) - gap_ / 2;
            const float right =
                i + 1 == texts_.size() ? box_.max.x : text_left(i) + text_width(texts_[i]) + gap_ / 2;
            ImGui::PushID(static_cast<int>(i));
            const bool clicked = area("part", {{left, box_.min.y}, {right, box_.max.y}});
            ImGui::PopID();
            const ControlRow& row = input_.rows[group_.rows[i]];
            // A row that isn't mappable ignores the click but still counts as hovered.
            if (clicked && row.is_mappable) input_.start_capture({row.place});
        }
        return hovered;
    }

    void draw(bool hovered) const {
        const ThemeColours& colours = widgets_.colours;
        ImDrawList& list = window_list();
        if (hovered && is_visible(colours.hover)) list.AddRectFilled(box_.min, box_.max, colours.hover);
        list.AddRectFilled({box_.min.x, box_.max.y}, {box_.max.x, box_.max.y + widgets_.hairline()},
                           colours.divider);
        const bool stands_out = group_.is_lit || group_.is_marked;
        const float text_top = bindings_.min.y + widgets_.scaled(2);
        // The 14 units are the margin of 4 on the left and 10 free units before the box.
        draw_text(list, {box_.min.x + widgets_.scaled(4), text_top},
                  stands_out ? colours.accent : colours.text,
                  ellipsize_text(group_.name, bindings_.min.x - box_.min.x - widgets_.scaled(14)));

        const float round = bindings_.size().y / 2;
        if (group_.level > 0.01f) {
            const float filled = bindings_.min.x + group_.level * bindings_.size().x;
            // The whole rounded shape is drawn but clipped at the level, so the left end stays
            // round. With a box from 100 to 160, a level of 0.5 clips at 130.
            list.PushClipRect(bindings_.min, {filled, bindings_.max.y}, true);
            list.AddRectFilled(bindings_.min, bindings_.max, faded(colours.accent, 0.55f), round);
            list.PopClipRect();
        }
        list.AddRect(bindings_.min, bindings_.max, stands_out ? colours.accent : colours.outline, round,
                     ImDrawFlags_None, widgets_.hairline());
        for (size_t i = 0; i < texts_.size(); ++i) {
            const ControlRow& row = input_.rows[group_.rows[i]];
            const Colour colour = input_.capture.asked() == row.place ? colours.accent
                                  : row.bindings.empty()              ? colours.dim_text
                                                                      : colours.text;
            draw_text(list, {text_left(i), text_top}, colour, texts_[i]);
        }
    }

private:
    float texts_width() const {
        // Starts at minus one gap, because the sum adds a gap for each text. Widths of 20 and 30
        // with a gap of 8 give -8 + 28 + 38 = 58.
        return std::accumulate(texts_.begin(), texts_.end(), -gap_, [&](float width, const auto& text) {
            return width + gap_ + text_width(text);
        });
    }
    // The texts are centred as one block, which shows when the box has its minimum width: in a box
    // of 34, a text of 10 starts 12 from the left.
    float text_left(size_t place) const {
        float left = bindings_.min.x + (bindings_.size().x - texts_width()) / 2;
        for (size_t i = 0; i < place; ++i) left += text_width(texts_[i]) + gap_;
        return left;
    }
    // Shortens the longest texts until all texts fit.
    void fit_texts() {
        const float width = box_.size().x,
                    beside_name = width - text_width(group_.name) - widgets_.scaled(18);
        // The box may use the space beside the name, but at least 60% of the line; `draw` then
        // shortens the name. At scale 1, a line of 300 with a name of 200 leaves 82, so 180
        // counts, and 164 remain for the texts.
        const float room = std::max(beside_name, 0.6f * width) - widgets_.scaled(16);
        // Each pass takes the whole excess from the text that is longest now. The number of passes
        // is limited, so the loop ends even if the texts can't get short enough.
        for (size_t i = 0; i < texts_.size() && texts_width() > room; ++i) {
            const auto longest =
                std::ranges::max_element(texts_, {}, [](const auto& text) { return text_width(text); });
            *longest =
                ellipsize_text(*longest, std::max(text_width(*longest) - (texts_width() - room), 0.0f));
        }
    }

    WidgetContext& widgets_;
    const InputContext& input_;
    const ControlGroup& group_;
    const Box box_;
    const float gap_;
    std::vector<std::string> texts_;
    Box bindings_;
};

}  // namespace

std::optional<size_t> draw_control_list(WidgetContext& widgets, const InputContext& input, const Box& area) {
    const std::vector<std::string> numbered = named_joysticks(input.rows);
    BindingNaming naming = input.naming();
    // This is only a view of `numbered`, which must therefore live until the last line is drawn.
    naming.numbered = numbered;

    const float size = ImGui::GetFontSize(), between = widgets.scaled(28);
    const ImVec2 room = area.size();
    // Rounded up, so the left column gets the odd group: of 7 groups, 0 to 3 are on the left and 4
    // to 6 on the right.
    const size_t lines = (input.groups.size() + 1) / 2;
    const auto rows = static_cast<float>(std::max<size_t>(lines, 1));
    // The lines share the area's height within these limits. With a font size of 16 at scale 1, 4
    // rows in 200 would get 50 each, which is cut to 32. If even the lower limit needs too much
    // room, the list scrolls.
    const float height =
        std::floor(std::clamp(room.y / rows, size + widgets.scaled(8), size + widgets.scaled(16)));
    const float total = height * rows;
    ImGui::SetCursorScreenPos(area.min);
    // ImGui would read a size of 0 as "all remaining space", hence at least 1.
    ImGui::BeginChild("list", {std::max(room.x, 1.0f), std::max(room.y, 1.0f)});
    const ImVec2 corner = ImGui::GetCursorScreenPos();
    const float width = std::floor((ImGui::GetContentRegionAvail().x - between) / 2);
    // Centres a short list vertically; a list that is too tall starts at the top.
    const float top = corner.y + std::floor(std::max(room.y - total, 0.0f) / 2);

    std::optional<size_t> under_pointer;
    for (size_t i = 0; i < input.groups.size(); ++i) {
        const ControlGroup& group = input.groups[i];
        const ImVec2 place = {corner.x + (i < lines ? 0 : width + between),
                              top + static_cast<float>(i % lines) * height};
        GroupLine line(widgets, input, group, naming, {place, {place.x + width, place.y + height}});
        // All lines use the same ids inside, so the index must keep them apart.
        ImGui::PushID(static_cast<int>(i));
        const bool hovered = line.act();
        ImGui::PopID();
        if (hovered) under_pointer = i;
        line.draw(hovered);
        // Scrolls just while frames are left for it, so that the player can scroll freely
        // afterwards. ImGui expects a position relative to the window, here the line's middle.
        if (group.is_marked && widgets.focus && widgets.focus->frames_to_scroll)
            ImGui::SetScrollFromPosY(place.y - ImGui::GetWindowPos().y + height / 2);
    }
    ImGui::SetCursorScreenPos(corner);
    // The lines are placed by hand, so this item tells the child window the list's full height for
    // scrolling.
    ImGui::Dummy({1, total});
    ImGui::EndChild();
    return under_pointer;
}

}  // namespace ivra
