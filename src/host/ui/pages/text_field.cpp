/*
 * Draws a one-line ImGui input inside a settings row and reports a new text once, when typing is
 * over. ImGui edits `text_` directly. `is_active_` and `is_edited_` carry the state of typing from
 * frame to frame: they keep the buffer from being overwritten and decide when draw() or leave()
 * returns true. The caller must take text() at that point, since the next draw() copies `shown`
 * into the buffer again.
 */
#include "host/ui/pages/text_field.h"

#include <imgui_internal.h>  // ClearActiveID

#include <algorithm>
#include <utility>

namespace ivra {

bool TextField::draw(WidgetContext& widgets, const RowText& row, std::string_view shown,
                     const char* example) {
    const float size = ImGui::GetFontSize();
    const float width = std::min(ImGui::GetContentRegionAvail().x / 2, widgets.scaled(230));
    const WidgetContext::Row place = widgets.begin_row(row, {width, size + widgets.scaled(6)});
    // Copies at most 63 bytes, which leaves room for the final zero. After typing ends,
    // `is_edited_` still blocks the copy until the new text has been reported.
    if (!is_active_ && !is_edited_)
        *std::ranges::copy(shown.substr(0, text_.size() - 1), text_.begin()).out = '\0';

    const ThemeColours& colours = widgets.colours;
    const std::pair<ImGuiCol, Colour> looks[] = {
        {ImGuiCol_FrameBg, 0},
        {ImGuiCol_NavCursor, 0},
        {ImGuiCol_Text, place.enabled ? colours.text : colours.dim_text},
        {ImGuiCol_TextDisabled, colours.dim_text},
        {ImGuiCol_TextSelectedBg, faded(colours.control, 0.3f)}};
    for (const auto& [which, colour] : looks) ImGui::PushStyleColor(which, colour);
    ImGui::PushStyleVar(ImGuiStyleVar_FramePadding, {widgets.scaled(7), widgets.scaled(3)});
    ImGui::SetCursorScreenPos(place.control);
    ImGui::SetNextItemWidth(width);
    if (place.focused && place.enabled && widgets.focus->press) ImGui::SetKeyboardFocusHere();
    ImGui::InputTextWithHint("##text", example, text_.data(), text_.size(),
                             place.enabled
                                 ? ImGuiInputTextFlags_CharsNoBlank | ImGuiInputTextFlags_AutoSelectAll
                                 : ImGuiInputTextFlags_ReadOnly);
    // ImGui answers these questions about the last item, so they must come right after the input.
    is_active_ = place.enabled && ImGui::IsItemActive();
    is_edited_ |= ImGui::IsItemEdited();
    const bool is_lit = is_active_ || (place.enabled && ImGui::IsItemHovered());
    ImGui::PopStyleVar();
    ImGui::PopStyleColor(std::size(looks));

    outline_box(
        window_list(), {place.control, {place.control.x + width, place.control.y + size + widgets.scaled(6)}},
        widgets.scaled(3), is_lit ? faded(colours.control, 0.6f) : colours.outline, widgets.hairline());
    widgets.end_row(place);
    // Waits until the mouse button is released. Otherwise, the new text could add a line to the page and move
    // the item that the player is clicking.
    return !is_active_ && !ImGui::IsMouseDown(ImGuiMouseButton_Left) && std::exchange(is_edited_, false);
}

bool TextField::step_back() {
    if (!is_active_) return false;
    // The events only enter ImGui's queue. The field handles them in a later frame and stays
    // active until then.
    for (const bool down : {true, false}) ImGui::GetIO().AddKeyEvent(ImGuiKey_Escape, down);
    return true;
}

bool TextField::leave() {
    // The field must not still be active when the page is opened again.
    if (std::exchange(is_active_, false)) ImGui::ClearActiveID();
    // Clearing the flag also lets the next draw() fill the field from `shown` again.
    return std::exchange(is_edited_, false);
}

}  // namespace ivra
