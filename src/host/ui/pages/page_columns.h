// A page with a framed picture on the left, which explains the settings on the right. Each side scrolls on
// its own.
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
    // Draws the empty frame for the picture. The two columns use all the space that is left on the page.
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

// Arranges boxes of equal size in lines, inside the framed picture.
class PictureTiles {
public:
    static size_t most_per_line(const WidgetContext& widgets, float width);  // at least 1

    PictureTiles(const WidgetContext& widgets, float width, size_t per_line);
    float width() const { return width_; }  // the width of one tile
    Box tile(size_t number, const ImVec2& place, float height) const;
    // The height of all lines, with a gap below each line.
    float height(size_t count, float tile_height) const;

private:
    const float gap_;
    const size_t per_line_;
    const float width_;
};

}  // namespace ivra
