// Ivra's mark: a capital I with serifs, in a square of 24 units. The desktop shows it from data/ivra.svg.
#pragma once

namespace ivra {

// Half of the letter's width at one height. From each corner to the next, the letter's sides are straight.
struct MarkCorner {
    double height, half_width;
};
inline constexpr MarkCorner ivra_mark[] = {{2, 4}, {4.2, 4}, {6.4, 1.7}, {17.6, 1.7}, {19.8, 4}, {22, 4}};

}  // namespace ivra
