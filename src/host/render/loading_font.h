// The letters of the loading picture: 5 by 7 pixels. Small letters look like capitals.
#pragma once

#include <cstdint>
#include <string_view>

namespace ivra {

inline constexpr uint32_t glyph_columns = 5, glyph_rows = 7;

// One row of a character's pixels, with '#' for each drawn pixel. `row` counts from the top. Characters that
// the font lacks are blank.
std::string_view glyph_row(char character, uint32_t row);

}  // namespace ivra
