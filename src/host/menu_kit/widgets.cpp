/*
 * Draws buttons, key caps, tags, tabs, tooltips and images, and manages the IDs, focus and
 * scrolling that they need. A clickable widget places an invisible ImGui button for the mouse and
 * then paints its look into the window's draw list. For keys and pads, focus_item() appends an
 * entry to `focus->drawn` in drawing order and compares its ID with the focused one. The scrolling
 * functions use positions in that list and the box in `focused_`, so an area's items must be drawn
 * between begin_scrolling() and end_scrolling().
 */
#include "host/menu_kit/widgets.h"

#include <imgui_internal.h>  // HoveredId

#include <algorithm>
#include <cmath>

namespace ivra {

namespace {

// The size of a text with margins. It is at least as wide as it is high.
ImVec2 label_size(std::string_view text, float margins, float least_margins) {
    // The minimum width keeps short labels from becoming narrow. With a font size of 16 and
    // margins of 12 and 8, a letter 8 pixels wide gets 24 x 24 instead of 20 x 24.
    const float height = ImGui::GetFontSize() + least_margins;
    return {std::max(text_width(text) + margins, height), height};
}

// A text that is wider than the box sticks out equally on both sides, because the offset becomes
// negative.
void draw_centred(const Box& box, Colour colour, std::string_view text) {
    const float x = box.min.x + (box.size().x - text_width(text)) / 2;
    draw_text(window_list(), {x, box.min.y + (box.size().y - ImGui::GetFontSize()) / 2}, colour, text);
}

// Moves ImGui's cursor, so a caller that continues a layout must set it again. Callers must ask
// IsItemHovered() before they add another item, since it refers to the last one.
bool area_clicked(const char* id, const Box& box) {
    ImGui::SetCursorScreenPos(box.min);
    // ImGui doesn't accept a button with a size of 0, so each side is at least 1 pixel.
    return ImGui::InvisibleButton(id, {std::max(box.size().x, 1.0f), std::max(box.size().y, 1.0f)});
}

}  // namespace

// --- IDs of items

void WidgetContext::push_id(std::string_view label) {
    // The end is passed explicitly because a string_view need not end with a zero byte.
    ImGui::PushID(label.data(), label.data() + label.size());
    // If several labels are equal, a number makes their IDs unique.
    const ImGuiID id = ImGui::GetID("");
    // Counts equal IDs so far in this frame: the first "Save" in a scope gets 0, the second gets
    // 1. The numbers depend on the drawing order, so inserting an equal label earlier shifts the
    // later ones.
    const auto earlier = static_cast<int>(std::ranges::count(ids_, id));
    ids_.push_back(id);
    ImGui::PushID(earlier);
}

// push_id() pushes the label and a number, so both must be popped.
void WidgetContext::pop_id() {
    ImGui::PopID();
    ImGui::PopID();
}

// --- Focus

bool WidgetContext::focus_item(std::string_view name, std::string_view help) {
    // Without a focus object nothing is registered, and the widget works with the mouse only.
    if (!focus) return false;
    const ImGuiID id = ImGui::GetID(name.data(), name.data() + name.size());
    const size_t place = focus->drawn.size();
    focus->drawn.push_back({id, {}});
    // `start` asks for the focus by position instead of by ID. If it is 2, the third item drawn
    // takes the focus, and the request is then cleared so that it works only once.
    if (focus->start == place) {
        focus->start.reset();
        focus->item = id;
    }
    if (focus->item != id) return false;
    focus->place = place;
    focus->new_help = help;
    row_has_focus_ = true;
    return true;
}

bool WidgetContext::is_mouse_on_item() const {
    return ImGui::GetCurrentContext()->HoveredId != 0;
}

bool WidgetContext::focus_item(std::string_view name, const Box& box, float outset, std::string_view help) {
    if (!focus_item(name, help)) return false;
    // The ring is drawn before the caller paints the item, so the item appears on top of it.
    draw_ring(box.grown(outset));
    // The margin leaves room for the ring when end_scrolling() brings this box into view.
    focused_ = box.grown(scaled(6));
    return true;
}

void WidgetContext::draw_ring(const Box& box) {
    // The ring may reach beyond the window's sides if the item is at the edge.
    ImDrawList& list = window_list();
    const ImVec2 min = list.GetClipRectMin(), max = list.GetClipRectMax();
    // Only the sides are widened. The top and bottom limits stay, so that the ring of a
    // half-scrolled item doesn't cover what is above or below the area.
    list.PushClipRect({std::min(min.x, box.min.x), min.y}, {std::max(max.x, box.max.x), max.y});
    outline_box(list, box, scaled(3), colours.accent, hairline());
    list.PopClipRect();
}

void WidgetContext::begin_scrolling(const char* id, const ImVec2& size) {
    ImGui::BeginChild(id, size);
    // Pushes an entry even without a focus object, because end_scrolling() always removes one. The
    // stack lets areas be nested.
    scrolling_.push_back(focus ? focus->drawn.size() : 0);
}

void WidgetContext::end_scrolling() {
    const size_t first = scrolling_.back(), end = focus ? focus->drawn.size() : first;
    scrolling_.pop_back();
    const float now = ImGui::GetScrollY(), top = ImGui::GetWindowPos().y;
    // An area without items moves three text lines per step: 48 pixels down for a font size of 16
    // and a `down` of 1. A negative `down` scrolls up.
    if (first == end && focus && focus->down) {
        ImGui::SetScrollY(now + 3 * ImGui::GetFontSize() * static_cast<float>(focus->down));
    } else if (first != end && focus->frames_to_scroll && focus->is_drawn() && focus->place >= first) {
        // The item is visible at all scroll positions from `least` to `most`.
        const float least = now + focused_.max.y - top - ImGui::GetWindowHeight();
        // Example: the window's top is 100, its height 300, `now` is 50, and the focused box
        // reaches from 420 to 460. Then `least` is 110 and `most` is 370, so the area scrolls to
        // 110, the shortest move that shows the whole box.
        const float most = now + focused_.min.y - top;
        // The first and last items scroll to the limits of the area, so that titles above and
        // texts below the items can be seen too. `least` and `most` still keep the item itself
        // visible.
        if (focus->place == first)
            ImGui::SetScrollY(std::max(least, 0.0f));
        else if (focus->place == end - 1)
            ImGui::SetScrollY(std::min(most, ImGui::GetScrollMaxY()));
        else if (now > most || now < least)
            ImGui::SetScrollY(now > most ? most : least);
    }
    ImGui::EndChild();
}

// --- Buttons

ImVec2 WidgetContext::button_size(std::string_view label, Icon icon) const {
    // Must match the layout in draw_button(): 8 on each side, and 4 between icon and label. At
    // scale 1 and font size 16, a label of 40 pixels gives a width of 56, or 76 with an icon.
    const float size = ImGui::GetFontSize();
    const float icon_width = icon == Icon::None ? 0 : scaled(4) + size;
    return {text_width(label) + icon_width + scaled(16), size + scaled(8)};
}

bool WidgetContext::button(std::string_view label, const ImVec2& place, const ButtonLook& look) {
    const ImVec2 size = button_size(label, look.icon);
    push_id(look.id.empty() ? label : look.id);
    const bool focused = focus_item("button", {place, {place.x + size.x, place.y + size.y}}, scaled(3));
    // back() is the entry that focus_item() has just added, so nothing else may be registered in
    // between.
    if (focus) focus->drawn.back().button = place.y;
    const bool clicked = draw_button(label, place, look);
    pop_id();
    // A click counts without the focus, but a key press only with it. `focused` also implies that
    // `focus` isn't null.
    return clicked || (focused && focus->press);
}

bool WidgetContext::draw_button(std::string_view label, const ImVec2& place, const ButtonLook& look) {
    const ImVec2 size = button_size(label, look.icon);
    const Box box = {place, {place.x + size.x, place.y + size.y}};
    push_id(label);
    const bool clicked = area_clicked("button", box);
    const bool hovered = ImGui::IsItemHovered();
    pop_id();

    const Colour base = look.kind == ButtonKind::Danger ? colours.warning : colours.control;
    Colour outline = hovered || look.highlighted ? base : faded(base, 0.6f), text = base;
    // A quiet button looks neutral until the mouse is on it, and then takes the control colour.
    if (look.kind == ButtonKind::Quiet && !hovered) {
        outline = colours.strong_outline;
        text = colours.text;
    }
    // A fill of 0 is invisible, so a button that isn't highlighted shows what is behind it.
    draw_box(box, scaled(3), look.highlighted ? faded(colours.control, 0.15f) : 0, outline);
    ImVec2 cursor = {place.x + scaled(8), place.y + scaled(4)};
    if (look.icon != Icon::None) {
        draw_icon(window_list(), look.icon, cursor, ImGui::GetFontSize(), text);
        cursor.x += ImGui::GetFontSize() + scaled(4);
    }
    draw_text(window_list(), cursor, text, label);
    return clicked;
}

// Registers no focus item, so only the mouse can press it.
bool WidgetContext::strip_button(std::string_view id, const ImVec2& place, bool right) {
    const Box box = {place, {place.x + scaled(22), place.y + ImGui::GetFontSize() + scaled(8)}};
    push_id(id);
    const bool clicked = area_clicked("strip", box);
    const bool hovered = ImGui::IsItemHovered();
    pop_id();
    window_list().AddRect(box.min, box.max, hovered ? colours.control : faded(colours.control, 0.6f),
                          box.size().y / 2, ImDrawFlags_None, hairline());
    draw_centred(box, colours.control, right ? "›" : "‹");
    return clicked;
}

// --- Key caps and tags

ImVec2 WidgetContext::keycap_size(std::string_view text) const {
    return label_size(text, scaled(12), scaled(8));
}

void WidgetContext::draw_keycap(const ImVec2& place, std::string_view text) {
    const ImVec2 size = keycap_size(text);
    const Box box = {place, {place.x + size.x, place.y + size.y}};
    window_list().AddRect(box.min, box.max, colours.outline, size.y / 2, ImDrawFlags_None, hairline());
    draw_centred(box, colours.text, text);
}

ImVec2 WidgetContext::pill_size(std::string_view text) const {
    return label_size(text, scaled(8), scaled(8));
}

void WidgetContext::draw_pill(const ImVec2& place, std::string_view text, Pill look) {
    struct Look {
        Colour fill, outline, text;
    };
    // Indexed by Pill, so the entries must stay in the order Dim, Strong, Selected.
    const Look looks[] = {{colours.part, colours.outline, colours.dim_text},
                          {colours.part, colours.strong_outline, colours.text},
                          {colours.accent, colours.accent, colours.on_accent}};
    const auto& [fill, outline, text_colour] = looks[static_cast<size_t>(look)];
    const ImVec2 size = pill_size(text);
    const Box box = {place, {place.x + size.x, place.y + size.y}};
    window_list().AddRectFilled(box.min, box.max, fill, scaled(5));
    window_list().AddRect(box.min, box.max, outline, scaled(5), ImDrawFlags_None, hairline());
    draw_centred(box, text_colour, text);
}

// --- Tabs

bool WidgetContext::tabs(std::span<const Tab> tabs, int32_t& page, bool only_current_label,
                         const Labels& keycaps) {
    const float size = ImGui::GetFontSize(), height = size + scaled(8), gap = scaled(4);
    const auto count = static_cast<int32_t>(tabs.size());
    const std::span<const std::string_view> caps = keycaps;
    const auto has_label = [&](int32_t tab) { return !only_current_label || tab == page; };
    const auto tab_width = [&](int32_t tab) {
        // With a font size of 16 and scale 1, a tab is 32 wide, and a label of 40 pixels makes it
        // 77. The extra 5 separates icon and label.
        return size + scaled(16) + (has_label(tab) ? text_width(tabs[tab].label) + scaled(5) : 0);
    };
    const auto tabs_width = [&] {
        float width = gap * static_cast<float>(std::max(count - 1, 0));
        for (int32_t tab = 0; tab < count; ++tab) width += tab_width(tab);
        return width;
    };
    float caps_width = 0;
    for (const std::string_view cap : caps)
        if (!cap.empty()) caps_width += keycap_size(cap).x + scaled(12);

    const int32_t page_before = page;
    const ImVec2 origin = ImGui::GetCursorScreenPos();
    const float available = ImGui::GetContentRegionAvail().x;
    // Computed anew at each call, because the widths depend on `page` if only the current tab has
    // a label. If the bar is too wide, it starts at the left edge instead of being centred.
    const auto bar = [&] {
        const float width = tabs_width() + caps_width;
        const float x = origin.x + std::max((available - width) / 2, 0.0f);
        return Box{{x, origin.y}, {x + width, origin.y + height}};
    };
    // Wraps around at both ends. With 5 tabs, a step of -1 from page 0 gives (-1 + 5) % 5 = 4;
    // adding `count` is needed because % keeps the negative sign.
    if (focus_item("tabs", bar(), scaled(3)) && focus->right && count > 0)
        page = ((page + focus->right) % count + count) % count;

    const Box place = bar();
    float x = place.min.x;
    const auto draw_cap = [&](std::string_view cap) {
        draw_keycap({x, origin.y}, cap);
        x += keycap_size(cap).x;
    };
    if (!caps.empty() && !caps[0].empty()) {
        draw_cap(caps[0]);
        x += scaled(12);
    }
    // The click is applied after drawing. Changing `page` inside the loop would change the widths
    // of the tabs that follow.
    int32_t clicked = -1;
    for (int32_t tab = 0; tab < count; ++tab) {
        const Box box = {{x, origin.y}, {x + tab_width(tab), origin.y + height}};
        ImGui::PushID(tab);
        if (area_clicked("tab", box)) clicked = tab;
        const bool hovered = ImGui::IsItemHovered();
        ImGui::PopID();
        const Colour colour = tab == page ? colours.control : hovered ? colours.text : colours.soft_text;
        if (tab == page) outline_box(window_list(), box, scaled(3), faded(colours.control, 0.6f), hairline());
        draw_icon(window_list(), tabs[tab].icon, {x + scaled(8), origin.y + scaled(4)}, size, colour);
        if (has_label(tab))
            draw_text(window_list(), {x + scaled(13) + size, origin.y + scaled(4)}, colour, tabs[tab].label);
        x = box.max.x + gap;
    }
    if (caps.size() > 1 && !caps[1].empty()) {
        // The loop has already added a gap after the last tab, so it is replaced by the wider
        // distance that `caps_width` includes.
        x += scaled(12) - gap;
        draw_cap(caps[1]);
    }
    // The click areas have moved the cursor. Going back and reserving the whole line puts the next
    // widget below the tabs.
    ImGui::SetCursorScreenPos(origin);
    ImGui::Dummy({available, height});
    if (clicked >= 0) page = clicked;
    return page != page_before;
}

// --- The rest

void WidgetContext::tooltip(std::string_view text) const {
    ImGui::PushStyleColor(ImGuiCol_PopupBg, colours.background);
    ImGui::PushStyleColor(ImGuiCol_Border, colours.strong_outline);
    ImGui::PushStyleColor(ImGuiCol_Text, colours.text);
    ImGui::PushStyleVar(ImGuiStyleVar_WindowPadding, {std::round(scaled(6)), std::round(scaled(3))});
    ImGui::PushStyleVar(ImGuiStyleVar_WindowBorderSize, hairline());
    ImGui::PushStyleVar(ImGuiStyleVar_WindowRounding, 0);
    if (ImGui::BeginTooltip()) {
        ImGui::PushTextWrapPos(26 * ImGui::GetFontSize());
        ImGui::TextUnformatted(text.data(), text.data() + text.size());
        ImGui::PopTextWrapPos();
        ImGui::EndTooltip();
    }
    // The counts must match the pushes above, and the styles are popped even if the tooltip didn't
    // open.
    ImGui::PopStyleVar(3);
    ImGui::PopStyleColor(3);
}

void WidgetContext::draw_image(const Box& box, const std::shared_ptr<const MenuImage>& image, float opacity) {
    const Colour tint = faded(0xFFFFFFFF, opacity);
    if (!image || image->image.pixels.empty() || !is_visible(tint)) return;
    // Keeps the image alive after the caller releases it. The texture number is the position in
    // `images_` plus 1, so the first image gets 1, and entries must keep their places until the
    // draw list is rendered.
    images_.push_back(image);
    window_list().AddImage(ImTextureRef(images_.size()), box.min, box.max, {0, 0}, {1, 1}, tint);
}

void WidgetContext::draw_box(const Box& box, float cut, Colour fill, Colour outline) {
    // The fill comes first, as it would otherwise cover the inner part of the outline.
    fill_box(window_list(), box, cut, fill);
    outline_box(window_list(), box, cut, outline, hairline());
}

}  // namespace ivra
