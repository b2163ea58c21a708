// Keeps a program's compiled shaders in a file for the next start.
//
// The file holds "ivra program 1\n", five little-endian numbers of 32 bits (the binary's format, then the
// lengths of the four parts that follow), the compiler's identity, the vertex and geometry shaders' texts,
// the fragment shader's text and the binary. It is used only if the identity and the texts are still the
// same.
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
