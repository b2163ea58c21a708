// What areas have in common, and what lies around them.
#pragma once

#include "host/render/drawing.h"

namespace ivra {

inline bool is_empty(const Area& area) {
    return area.width <= 0 || area.height <= 0;
}
Area common_area(const Area& a, const Area& b);  // of no size when there is none
Area area_around(const Area& a, const Area& b);  // both, and what lies between

}  // namespace ivra
