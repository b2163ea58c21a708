/*
 * Computes the overlap and the bounding box of two rectangles from their edges.
 */
#include "host/render/areas.h"

#include <algorithm>

namespace ivra {

Area common_area(const Area& a, const Area& b) {
    const int32_t x = std::max(a.x, b.x), y = std::max(a.y, b.y);
    const int32_t right = std::min(a.x + a.width, b.x + b.width);
    const int32_t top = std::min(a.y + a.height, b.y + b.height);
    // Areas at x 0 to 10 and 20 to 30 give 10 - 20, which becomes width 0.
    return {x, y, std::max(right - x, 0), std::max(top - y, 0)};
}

Area area_around(const Area& a, const Area& b) {
    // An empty area's position must not stretch the result.
    if (is_empty(a)) return b;
    if (is_empty(b)) return a;
    const int32_t x = std::min(a.x, b.x), y = std::min(a.y, b.y);
    return {x, y, std::max(a.x + a.width, b.x + b.width) - x, std::max(a.y + a.height, b.y + b.height) - y};
}

}  // namespace ivra
