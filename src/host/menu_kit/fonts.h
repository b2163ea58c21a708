// The menu's own font, which is built into the program, and this computer's fonts for other alphabets.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "platform/system_fonts.h"

namespace ivra {

std::span<const uint8_t> menu_font();

struct FontFile {
    MappedFile file;
    uint32_t number;  // the font's number in the file
};
// The first call searches for the fonts and prints the names of their files.
const std::vector<FontFile>& other_alphabets();

// True if a TrueType or OpenType file has everything needed to draw its letters. False if it is truncated.
bool is_whole_font(std::span<const uint8_t> file, uint32_t number);
// The height of a line, as a multiple of the font size. Call this only if is_whole_font() is true.
float line_height(std::span<const uint8_t> file, uint32_t number);

}  // namespace ivra
