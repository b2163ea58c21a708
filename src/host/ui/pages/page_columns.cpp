/*
 * Splits the rest of a page into a framed picture and a column of rows, and works out the tiles
 * inside the picture. The constructor fixes both columns from the cursor's position, so it must
 * run after whatever stands above them.
 */
#include "host/ui/pages/page_columns.h"

#include <algorithm>
#include <cmath>

namespace ivra {

namespace {

// At scale 1, a page 440 wide leaves 430 after the gap, and the picture gets 200.
constexpr float picture_part = 20.0f / 43;  // the picture's share of the width

Box room_left() {
    const ImVec2 corner = ImGui::GetCursorScreenPos(), size = ImGui::GetContentRegionAvail();
    return {corner, {corner.x + size.x, corner.y + std::max(size.y, 1.0f)}};
}

}  // namespace

PageColumns::PageColumns(WidgetContext& widgets)
    : widgets_(widgets), page_(room_left()), margin_(widgets.scaled(8)), frame_(page_) {
    frame_.max.x = frame_.min.x + std::round((page_.size().x - widgets.scaled(10)) * picture_part);
    frame_.max.y -= widgets.scaled(4);
    outline_box(window_list(), frame_, widgets.scaled(5), widgets.colours.divider, widgets.hairline());
}

void PageColumns::draw_picture(float height, const std::function<void(const ImVec2& place)>& draw) const {
    const ImVec2 size = frame_.size();
    const float x = frame_.min.x + margin_;
    // A picture that fits is drawn straight into the page, without a scrolling area.
    if (height + 2 * margin_ <= size.y) {
        draw({x, std::round(frame_.min.y + (size.y - height) / 2)});
        return;
    }
    ImGui::SetCursorScreenPos({frame_.min.x + 1, frame_.min.y + 1});
    ImGui::PushStyleVar(ImGuiStyleVar_ScrollbarSize, margin_ - 2);  // the scroll bar lies in the margin
    widgets_.begin_scrolling("picture", {size.x - 2, size.y - 2});
    const ImVec2 top = ImGui::GetCursorScreenPos();
    draw({x, top.y + margin_});
    // Drawing into the window list does not move the cursor, so an empty item of the full height
    // tells ImGui how far to scroll.
    ImGui::SetCursorScreenPos(top);
    ImGui::Dummy({1, height + 2 * margin_});
    widgets_.end_scrolling();
    ImGui::PopStyleVar();
}

// --- Tiles

constexpr float tile_gap = 8, least_tile_width = 110;

size_t PictureTiles::most_per_line(const WidgetContext& widgets, float width) {
    const float gap = widgets.scaled(tile_gap);
    // The last tile needs no gap, so one is added to the width: (500 + 8) / (110 + 8) gives 4
    // tiles.
    return std::max(static_cast<size_t>((width + gap) / (widgets.scaled(least_tile_width) + gap)), size_t{1});
}

PictureTiles::PictureTiles(const WidgetContext& widgets, float width, size_t per_line)
    : gap_(widgets.scaled(tile_gap)),
      per_line_(per_line),
      width_(std::floor((width - static_cast<float>(per_line - 1) * gap_) / static_cast<float>(per_line))) {}

Box PictureTiles::tile(size_t number, const ImVec2& place, float height) const {
    const ImVec2 corner = {place.x + static_cast<float>(number % per_line_) * (width_ + gap_),
                           place.y + static_cast<float>(number / per_line_) * (height + gap_)};
    return {corner, {corner.x + width_, corner.y + height}};
}

float PictureTiles::height(size_t count, float tile_height) const {
    return static_cast<float>((count + per_line_ - 1) / per_line_) * (tile_height + gap_);
}

// --- Rows

void PageColumns::begin_rows() const {
    const float left = frame_.max.x + widgets_.scaled(10);
    ImGui::SetCursorScreenPos({left, page_.min.y});
    widgets_.begin_scrolling("rows", {page_.max.x - left, frame_.size().y});
}

void PageColumns::end_rows() const {
    widgets_.end_scrolling();
    // The empty item makes the page count both columns. ImGui adds its spacing after it, so that
    // is taken off.
    ImGui::SetCursorScreenPos(page_.min);
    ImGui::Dummy({page_.size().x, frame_.size().y - ImGui::GetStyle().ItemSpacing.y});
}

}  // namespace ivra
