// Instructions as text, for traces and tests: "move.l (8,a0),d1".
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <string>

namespace ivra {

struct M68kText {
    std::string text;
    size_t length;  // in bytes
};

// Bytes beyond the end of `code` count as 0.
M68kText m68000_disassemble(std::span<const uint8_t> code, uint32_t address);

}  // namespace ivra
