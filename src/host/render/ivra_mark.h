// Ivra's logo, a capital I with serifs in a square of 24 by 24 units. The desktop icon, data/ivra.svg, has
// the same shape.
#pragma once

namespace ivra {

// Two corners of the letter at the same height. They are `half_width` to the left and to the right of its
// middle. On each side, straight lines connect the corners from top to bottom.
struct MarkCorner {
    double height, half_width;
};
inline constexpr MarkCorner ivra_mark[] = {{2, 4}, {4.2, 4}, {6.4, 1.7}, {17.6, 1.7}, {19.8, 4}, {22, 4}};

}  // namespace ivra
