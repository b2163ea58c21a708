// The font of the loading picture. Characters are 5 by 7 pixels, and lower-case letters look like capitals.
#pragma once

#include <cstdint>
#include <string_view>

namespace ivra {

inline constexpr uint32_t glyph_columns = 5, glyph_rows = 7;

// Returns a row of a character's pixels, where row 0 is the top. A '#' is a drawn pixel, and a '.' is an
// empty one. Characters that the font lacks are blank.
std::string_view glyph_row(char character, uint32_t row);

}  // namespace ivra
