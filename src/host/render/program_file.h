// Keeps a program's compiled shaders in a file for the next start.
//
// The file begins with "ivra program 1\n" and five little-endian 32-bit numbers. Four parts follow: (1) the
// compiler's identity, (2) the texts of the vertex and geometry shaders, (3) the fragment shader's text, (4)
// the binary. The first number is the binary's format, the others are the lengths of the parts. The file is
// used only if parts 1 to 3 are still the same.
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

// The compiler's identity, then the shaders' texts.
using ProgramTexts = std::array<std::string_view, 3>;

std::optional<ProgramBinary> read_program_file(const std::string& path, const ProgramTexts& texts);
void write_program_file(const std::string& path, const ProgramTexts& texts, uint32_t format,
                        std::span<const uint8_t> binary);

}  // namespace ivra
