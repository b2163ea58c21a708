// Helpers for rectangular areas of a picture or the window.
#pragma once

#include "host/render/drawing.h"

namespace ivra {

inline Area whole_area(uint32_t width, uint32_t height) {
    return {0, 0, static_cast<int32_t>(width), static_cast<int32_t>(height)};
}
inline bool is_empty(const Area& area) {
    return area.width <= 0 || area.height <= 0;
}
Area common_area(const Area& a, const Area& b);  // empty if they don't overlap
Area area_around(const Area& a, const Area& b);  // the smallest area that contains both

}  // namespace ivra
