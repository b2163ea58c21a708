// Saves a program's compiled shaders in a file, so that they need not be compiled at the next start. The file
// is used only if the compiler and the shaders' texts have not changed. It contains:
//
//     "ivra program 1\n"
//     five little-endian 32-bit numbers: the binary's format, then the lengths of the four parts below
//     the compiler's name and version
//     the texts of the vertex and geometry shaders
//     the fragment shader's text
//     the binary
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace ivra {

struct ProgramBinary {
    uint32_t format = 0;
    std::vector<uint8_t> bytes;
};

// A saved program can only be used if these texts are still the same:
//  1. the compiler's name and version
//  2. the texts of the vertex and geometry shaders
//  3. the fragment shader's text
using ProgramTexts = std::array<std::string_view, 3>;

std::optional<ProgramBinary> read_program_file(const std::string& path, const ProgramTexts& texts);
void write_program_file(const std::string& path, const ProgramTexts& texts, uint32_t format,
                        std::span<const uint8_t> binary);

}  // namespace ivra
