/*
 * Draws segmented controls, drop-down lists and sliders by hand, while invisible or unlabelled
 * ImGui items handle the input. The controls change the caller's value in place and return whether
 * it differs from before. combo() draws the closed box and then calls open_list(), which measures
 * and places the popup and has draw_list_item() paint each row. The size methods repeat the gaps
 * that the drawing code uses, so both must be changed together.
 */
#include <algorithm>
#include <cmath>

#include "host/menu_kit/widgets.h"

namespace ivra {

namespace {

constexpr float greyed = 0.4f;
constexpr std::string_view arrow = "▾";

// Framed tags have wider gaps between their letters.
TextStyle tag_style() {
    // Framed tags must be measured and drawn with this same style, or the frame won't fit the
    // letters.
    return {.spacing = 0.12f * ImGui::GetFontSize()};
}

// An index of -1, or one past the end of a list that has become shorter, counts as no choice.
// combo() then shows only the box and its arrow.
bool is_chosen(std::span<const ListItem> items, int32_t index) {
    return index >= 0 && static_cast<size_t>(index) < items.size();
}

// Shortens a long name, but keeps a number from with_number(), as in "Wireless Con... (2)".
std::string fitted_label(std::string_view label, float width) {
    const size_t number = label.rfind(" (");
    // In "Pad (2)", the first character after the bracket that isn't a digit is also the last one,
    // so this is a number. In "Pad (USB)" it is the U, and the label is shortened as a whole.
    const bool has_number =
        number != label.npos && label.find_first_not_of("0123456789", number + 2) == label.size() - 1;
    if (!has_number || text_width(label) <= width) return ellipsize_text(label, width);
    const std::string_view end = label.substr(number);
    return ellipsize_text(label.substr(0, number), width - text_width(end)) + std::string(end);
}

}  // namespace

std::vector<ListItem> list_items(const Labels& labels) {
    std::vector<ListItem> items;
    for (const std::string_view label : std::span<const std::string_view>(labels))
        items.push_back({.label = std::string(label)});
    return items;
}

// --- Choices side by side

ImVec2 WidgetContext::labels_size(const Labels& labels) const {
    // segmented() uses the same 14 and 6 for its segments, so that it fills exactly this size.
    float width = 0;
    for (const std::string_view label : std::span<const std::string_view>(labels))
        width += text_width(label) + scaled(14);
    return {width, ImGui::GetFontSize() + scaled(6)};
}

bool WidgetContext::segmented(const ImVec2& place, const Labels& labels, int32_t& index, bool enabled) {
    const std::span<const std::string_view> texts = labels;
    const auto shown = [&](Colour colour) { return enabled ? colour : faded(colour, greyed); };
    const Colour line = shown(faded(colours.control, 0.6f));
    // This is -1 if there are no labels, and then the loop doesn't run.
    const auto last = static_cast<int32_t>(texts.size()) - 1;
    const int32_t before = index;
    // The box starts with no width. Each round moves its left edge to the previous right edge and
    // then widens it by one label.
    Box box = {place, {place.x, place.y + labels_size(labels).y}};

    ImGui::BeginDisabled(!enabled);
    for (int32_t i = 0; i <= last; ++i) {
        box.min.x = box.max.x;
        box.max.x += text_width(texts[i]) + scaled(14);
        // All buttons are called "segment", so the number is needed to tell them apart.
        ImGui::PushID(i);
        ImGui::SetCursorScreenPos(box.min);
        if (ImGui::InvisibleButton("segment", box.size())) index = i;
        const bool hovered = ImGui::IsItemHovered();
        ImGui::PopID();
        if (i == index)
            fill_segment(window_list(), box, scaled(3), i == 0, i == last, shown(colours.control));
        // The first segment needs no line, because the outline drawn at the end covers its left
        // edge.
        if (i > 0) window_list().AddLine(box.min, {box.min.x, box.max.y}, line, hairline());
        const Colour text = i == index ? colours.on_control : hovered ? colours.text : colours.soft_text;
        draw_text(window_list(), {box.min.x + scaled(7), box.min.y + scaled(3)}, shown(text), texts[i]);
    }
    ImGui::EndDisabled();
    // After the loop, box.max is the corner of the last segment, so this frames all of them.
    outline_box(window_list(), {place, box.max}, scaled(3), line, hairline());
    return index != before;
}

// --- Drop-down lists

float WidgetContext::swatches_width(const ListItem& item) const {
    // Invisible swatches are skipped here and in draw_swatches(), so the text begins right after
    // the last visible one. Three visible swatches take three sides with a gap of 2 each, plus 4
    // before the text.
    const auto count = static_cast<float>(std::ranges::count_if(item.swatches, is_visible));
    return count > 0 ? count * (std::round(0.75f * ImGui::GetFontSize()) + scaled(2)) + scaled(4) : 0;
}

void WidgetContext::draw_swatches(const ImVec2& place, const ListItem& item) {
    const float side = std::round(0.75f * ImGui::GetFontSize());
    // Whole pixels keep the edges sharp. With text of 20 pixels, the side is 15 and the swatch
    // starts 2.5 lower than the text, before rounding.
    Box box = {{std::round(place.x), std::round(place.y + (ImGui::GetFontSize() - side) / 2)}, {}};
    for (const Colour colour : item.swatches) {
        if (!is_visible(colour)) continue;
        box.max = {box.min.x + side, box.min.y + side};
        window_list().AddRectFilled(box.min, box.max, colour);
        window_list().AddRect(box.min, box.max, colours.outline, 0, ImDrawFlags_None, hairline());
        box.min.x = box.max.x + scaled(2);
    }
}

float WidgetContext::combo_width(std::span<const ListItem> items) const {
    float widest = 0;
    for (const ListItem& item : items)
        widest = std::max(widest, text_width(item.label) + swatches_width(item));
    // The 25 covers the gaps in combo(): 8 before the label, 4 before the arrow and 8 after it,
    // with 5 to spare. An icon from ComboLook isn't counted.
    return scaled(25) + widest + text_width(arrow);
}

bool WidgetContext::combo(std::string_view id, const ImVec2& place, float width,
                          std::span<const ListItem> items, int32_t& index, const ComboLook& look,
                          bool enabled) {
    const auto shown = [&](Colour colour) { return enabled ? colour : faded(colour, greyed); };
    const float size = ImGui::GetFontSize();
    const Box box = {place, {place.x + width, place.y + size + scaled(6)}};
    const int32_t before = index;
    // Several combos can share the names "open" and "list" because of this ID. open_list() must
    // also run before pop_id(), or it would look for a different popup than the one opened here.
    push_id(id);
    const bool focused = focus_item("list", box, scaled(3), look.help);
    ImGui::BeginDisabled(!enabled);
    ImGui::SetCursorScreenPos(place);
    // ImGui doesn't accept an invisible button with a width of 0.
    const bool clicked = ImGui::InvisibleButton("open", {std::max(width, 1.0f), box.size().y});
    const bool hovered = ImGui::IsItemHovered();
    ImGui::EndDisabled();
    // A press on the focused control doesn't come from the button, so BeginDisabled() doesn't stop
    // it and `enabled` is checked here. `focus` is only read if the control is focused.
    if (clicked || (focused && focus->press && enabled)) ImGui::OpenPopup("list");

    ImDrawList& list = window_list();
    outline_box(list, box, scaled(5), shown(hovered ? colours.control : faded(colours.control, 0.6f)),
                hairline());
    const float arrow_x = box.max.x - scaled(8) - text_width(arrow);
    if (is_chosen(items, index)) {
        const ListItem& item = items[static_cast<size_t>(index)];
        ImVec2 cursor = {place.x + scaled(8), place.y + scaled(3)};
        if (look.icon != Icon::None) {
            draw_icon(list, look.icon, cursor, size, shown(colours.text));
            cursor.x += size + scaled(6);
        }
        draw_swatches(cursor, item);
        cursor.x += swatches_width(item);
        draw_text(list, cursor, shown(colours.text),
                  fitted_label(item.label, arrow_x - scaled(4) - cursor.x));
    }
    draw_text(list, {arrow_x, place.y + scaled(3)}, shown(colours.soft_text), arrow);
    // The list starts 2 below the box or, if it opens upwards, ends 2 above it. It may change
    // `index` after the label has been drawn, so a new choice appears in the box in the next
    // frame.
    open_list({place.x, box.max.y + scaled(2)}, width, place.y - scaled(2), items, index, look.footnote);
    pop_id();
    return index != before;
}

void WidgetContext::open_list(const ImVec2& place, float min_width, float flip_bottom,
                              std::span<const ListItem> items, int32_t& index, std::string_view footnote) {
    // Nothing needs to be measured while the list is closed.
    if (!ImGui::IsPopupOpen("list")) return;
    const float size = ImGui::GetFontSize(), border = std::round(scaled(4)), gap = scaled(2);
    const ImVec2 display = ImGui::GetIO().DisplaySize;
    const auto tag_width = [&](const ListItem& item) {
        return item.tag_pill ? text_width(item.tag, tag_style()) + scaled(10) : text_width(item.tag);
    };
    // This must match draw_list_item(): 4 above and below the label, and a second line of text
    // after a gap of 2 if there is a detail.
    const auto item_height = [&](const ListItem& item) {
        return size + scaled(8) + (item.detail.empty() ? 0 : size + gap);
    };
    float width = min_width, height = 2 * border;
    for (const ListItem& item : items) {
        const float icon = item.icon == Icon::None ? 0 : size + scaled(6);
        const float tag = item.tag.empty() ? 0 : tag_width(item) + scaled(12);
        const float beside_detail = item.tag_pill ? 0 : tag;  // a framed tag is only beside the label
        // The wider of the two lines counts. With a detail of 100, a label of 90 and 30 for the
        // tag, a plain tag gives max(130, 120) = 130, but a framed one gives max(100, 120) = 120.
        const float text = std::max(text_width(item.detail) + beside_detail, text_width(item.label) + tag);
        width = std::max(width, 2 * (border + scaled(7)) + icon + swatches_width(item) + text);
        height += item_height(item) + gap;
    }
    // Leaves a margin of 8 on both sides of the display. The footnote's height depends on this
    // final width, so it is added afterwards.
    width = std::min(std::ceil(width), display.x - scaled(16));
    if (!footnote.empty()) height += scaled(6) + wrapped_height(footnote, width - 2 * border - scaled(14));

    // The list opens above the control if there is no room below it.
    const float x = std::max(std::min(display.x - scaled(8) - width, place.x), scaled(8));
    // At a scale of 1, a list with a height of 300 that starts at 700 would end at 1000. On a
    // display with a height of 900 that is past 892, so with a flip_bottom of 670 the list starts
    // at 370 instead.
    const bool fits = place.y + height <= display.y - scaled(8);
    const float y = fits ? place.y : std::max(flip_bottom - height, scaled(8));
    ImGui::SetNextWindowPos({x, y});
    // The width is fixed, while the height follows the contents. A list taller than the display
    // allows can be scrolled.
    ImGui::SetNextWindowSizeConstraints({width, 0}, {width, display.y - scaled(16)});

    // The normal header colour is transparent because draw_list_item() marks the current item with
    // an outline. These styles must be set before BeginPopup(), which already uses them for the
    // window.
    const std::pair<ImGuiCol, Colour> list_colours[] = {{ImGuiCol_PopupBg, colours.background},
                                                        {ImGuiCol_Border, colours.strong_outline},
                                                        {ImGuiCol_Header, 0},
                                                        {ImGuiCol_HeaderHovered, colours.hover},
                                                        {ImGuiCol_HeaderActive, colours.hover},
                                                        {ImGuiCol_Text, colours.text},
                                                        {ImGuiCol_NavCursor, colours.accent}};
    for (const auto& [part, colour] : list_colours) ImGui::PushStyleColor(part, colour);
    ImGui::PushStyleVar(ImGuiStyleVar_WindowPadding, {border, border});
    ImGui::PushStyleVar(ImGuiStyleVar_ItemSpacing, {0, gap});
    ImGui::PushStyleVar(ImGuiStyleVar_PopupBorderSize, hairline());
    ImGui::PushStyleVar(ImGuiStyleVar_PopupRounding, 0);
    if (ImGui::BeginPopup("list")) {
        if (ImGui::IsWindowAppearing() && focus && focus->press)
            ImGui::SetNavCursorVisible(true);  // otherwise the next press would not choose an item
        for (size_t i = 0; i < items.size(); ++i) {
            const ListItem& item = items[i];
            const bool is_current = static_cast<int32_t>(i) == index;
            // The labels in one list have to differ, as they tell the items apart.
            push_id(item.label);  // not the index, which may change while the list is open
            // The selectable has no visible text. It only provides the input, the hover colour and
            // the space, and draw_list_item() draws the contents over it.
            if (ImGui::Selectable("##item", is_current,
                                  item.disabled ? ImGuiSelectableFlags_Disabled : ImGuiSelectableFlags_None,
                                  {0, item_height(item)}))
                index = static_cast<int32_t>(i);
            // This happens only when the list appears. If it were repeated, the player couldn't
            // scroll away from the current item.
            if (is_current && ImGui::IsWindowAppearing()) {
                ImGui::SetItemDefaultFocus();
                ImGui::SetScrollHereY();
            }
            pop_id();
            // The rectangle is that of the last ImGui item, so no other item may be added between
            // the selectable and this call.
            draw_list_item({ImGui::GetItemRectMin(), ImGui::GetItemRectMax()}, item, is_current);
        }
        if (!footnote.empty()) {
            const ImVec2 cursor = ImGui::GetCursorScreenPos();
            const float room = ImGui::GetContentRegionAvail().x - scaled(14);
            draw_wrapped_text(window_list(), {cursor.x + scaled(7), cursor.y + scaled(4)}, colours.dim_text,
                              footnote, room);
            // Drawing into the list doesn't move ImGui's cursor. The dummy reserves the space, so
            // that the window is tall enough for the footnote.
            ImGui::Dummy({0, scaled(4) + wrapped_height(footnote, room)});
        }
        ImGui::EndPopup();
    }
    // The styles were set before BeginPopup(), so they are removed even if it returned false. The
    // number must match the calls of PushStyleVar().
    ImGui::PopStyleVar(4);
    ImGui::PopStyleColor(std::size(list_colours));
}

void WidgetContext::draw_list_item(const Box& box, const ListItem& item, bool is_current) {
    ImDrawList& list = window_list();
    const float size = ImGui::GetFontSize(), right = box.max.x - scaled(7);
    const Colour text = item.disabled ? colours.dim_text : colours.text;
    if (is_current) outline_box(list, box, scaled(3), colours.strong_outline, hairline());
    ImVec2 cursor = {box.min.x + scaled(7), box.min.y + scaled(4)};
    if (item.icon != Icon::None) {
        draw_icon(list, item.icon, cursor, size, text);
        cursor.x += size + scaled(6);
    }
    draw_swatches(cursor, item);
    cursor.x += swatches_width(item);

    // The label gets what is left up to the right edge, after the icon, the swatches and the tag.
    float room = right - cursor.x;
    if (!item.tag.empty()) {
        const float width = text_width(item.tag, item.tag_pill ? tag_style() : TextStyle{});
        if (item.tag_pill) {
            const Box frame = {{right - width - scaled(10), cursor.y - scaled(2)},
                               {right, cursor.y + size + scaled(2)}};
            list.AddRect(frame.min, frame.max, colours.outline, frame.size().y / 2, ImDrawFlags_None,
                         hairline());
            draw_text(list, {frame.min.x + scaled(5), cursor.y}, colours.text, item.tag, tag_style());
        } else {
            // A plain tag is centred on the whole item, so it can stand beside both lines. A
            // framed tag stays on the label's line.
            draw_text(list, {right - width, (box.min.y + box.max.y - size) / 2}, colours.dim_text, item.tag);
        }
        // A framed tag takes 5 on each side for its frame and 12 as a gap, which makes 22. A plain
        // tag only needs the gap. open_list() reserves the same amounts.
        room -= width + scaled(item.tag_pill ? 22 : 12);
    }
    draw_text(list, cursor, text, fitted_label(item.label, room));
    // The detail may run below a framed tag up to the right edge, but must end before a plain tag.
    if (!item.detail.empty())
        draw_text(list, {cursor.x, cursor.y + size + scaled(2)},
                  item.disabled ? colours.dim_text : colours.soft_text,
                  ellipsize_text(item.detail, item.tag_pill ? right - cursor.x : room));
}

// --- Sliders

ImVec2 WidgetContext::slider_size(std::string_view value_text, std::string_view widest_text) const {
    // The 72 is the track's 64 plus a gap of 8. With the widest text included, the size doesn't
    // change along with the value.
    return {scaled(72) + std::max(text_width(value_text), text_width(widest_text)), ImGui::GetFontSize()};
}

// Input from the focus, a drag or the wheel is first collected in `wanted`, and the result is
// limited to the range at the end. A drag sets the position outright, while the other two add
// steps.
bool WidgetContext::track_slider(const ImVec2& place, int32_t& value, const Range& range,
                                 std::string_view value_text, bool focused, bool enabled) {
    const auto shown = [&](Colour colour) { return enabled ? colour : faded(colour, greyed); };
    const float size = ImGui::GetFontSize(), length = scaled(64);
    // At least 1, because the drawing below divides by it even if the range has a single value.
    const auto span = static_cast<float>(std::max(range.max - range.min, 1));
    const int32_t before = value;
    int32_t wanted = value;
    // One step is a twentieth of the range, but at least 1: a range from 0 to 100 moves by 5, and
    // one from 0 to 6 by 1.
    if (focused && enabled && focus->right)
        wanted += focus->right * std::max(static_cast<int32_t>(std::lround(span / 20)), 1);

    ImGui::BeginDisabled(!enabled);
    ImGui::SetCursorScreenPos(place);
    ImGui::InvisibleButton("track", {length, size});
    ImGui::SetItemKeyOwner(ImGuiKey_MouseWheelY);  // otherwise the wheel would also scroll the page
    if (ImGui::IsItemActive()) {
        // The track stays active while the mouse button is held, even if the mouse leaves it, so
        // the position must be limited. At 0.3 of a range from 10 to 20, the value becomes 13.
        const float part = std::clamp((ImGui::GetIO().MousePos.x - place.x) / length, 0.0f, 1.0f);
        wanted = range.min + static_cast<int32_t>(std::lround(part * span));
    } else if (const float wheel = ImGui::GetIO().MouseWheel; ImGui::IsItemHovered() && wheel != 0) {
        // Moves by 1 per frame, however far the wheel was turned.
        wanted += wheel > 0 ? 1 : -1;
    }
    ImGui::EndDisabled();
    // Without input, a value outside the range is left as it is. The drawing below uses a limited
    // copy, so the bar never leaves its track.
    if (wanted != before) value = std::clamp(wanted, range.min, range.max);

    ImDrawList& list = window_list();
    const float middle = place.y + size / 2, half = scaled(3);
    const float part = static_cast<float>(std::clamp(value, range.min, range.max) - range.min) / span;
    if (part > 0)
        list.AddRectFilled({place.x, middle - half}, {place.x + part * length, middle + half},
                           shown(colours.control), half);
    list.AddRect({place.x, middle - half}, {place.x + length, middle + half},
                 shown(faded(colours.control, 0.6f)), half, ImDrawFlags_None, hairline());
    draw_text(list, {place.x + length + scaled(8), place.y}, shown(colours.text), value_text);
    return value != before;
}

}  // namespace ivra
