// A page that explains: a framed picture at the left, and the rows at the right. Each scrolls by itself.
//
//     const PageColumns columns(widgets);
//     columns.draw_picture(height, [&](const ImVec2& place) { ... });  // as high as it was told
//     columns.begin_rows();
//     widgets.begin_panel("LINK");
//     ...
//     columns.end_rows();
#pragma once

#include <functional>

#include "host/menu_kit/widgets.h"

namespace ivra {

class PageColumns {
public:
    // Takes all the room that the page has left.
    explicit PageColumns(WidgetContext& widgets);

    float picture_width() const { return frame_.size().x - 2 * margin_; }
    // In the middle of the frame, or from its top where there is not enough room.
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

}  // namespace ivra
