// The menu's letters: its own font, which the build puts into the program, and this computer's for alphabets
// that it lacks.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "platform/system_fonts.h"

namespace ivra {

std::span<const uint8_t> menu_font();

struct FontFile {
    MappedFile file;
    uint32_t number;  // of the font in it
};
// Looked for at the first call, which tells in a line which ones there are.
const std::vector<FontFile>& other_alphabets();

// Whether a TrueType or OpenType file has all that drawing its letters needs. A file that was cut off lacks
// it.
bool is_whole_font(std::span<const uint8_t> file, uint32_t number);
// How high a line of a whole font is, measured in its letters.
float line_height(std::span<const uint8_t> file, uint32_t number);

}  // namespace ivra
