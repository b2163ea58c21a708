// A page with a framed picture at the left, which explains the rows at the right. Each side scrolls by
// itself.
//
//     const PageColumns columns(widgets);
//     columns.draw_picture(height, [&](const ImVec2& place) { ... });  // must draw exactly `height`
//     columns.begin_rows();
//     widgets.begin_panel("LINK");
//     ...
//     columns.end_rows();
#pragma once

#include <cstddef>
#include <functional>

#include "host/menu_kit/widgets.h"

namespace ivra {

class PageColumns {
public:
    // Takes up the part of the page that is still free.
    explicit PageColumns(WidgetContext& widgets);

    float picture_width() const { return frame_.size().x - 2 * margin_; }
    // Draws a picture in the middle of the frame. If it is too tall, it begins at the top and scrolls.
    void draw_picture(float height, const std::function<void(const ImVec2& place)>& draw) const;
    Box frame() const { return frame_; }

    void begin_rows() const;
    void end_rows() const;

private:
    WidgetContext& widgets_;
    const Box page_;
    const float margin_;
    Box frame_;
};

// Boxes of equal size in the framed picture, side by side and in as many lines as they need.
class PictureTiles {
public:
    static size_t most_per_line(const WidgetContext& widgets, float width);  // 1 or more

    PictureTiles(const WidgetContext& widgets, float width, size_t per_line);
    float width() const { return width_; }  // of one tile
    Box tile(size_t number, const ImVec2& place, float height) const;
    float height(size_t count, float tile_height) const;  // of all tiles, with a gap below

private:
    const float gap_;
    const size_t per_line_;
    const float width_;
};

}  // namespace ivra
