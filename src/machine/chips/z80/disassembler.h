// Converts instructions to text such as "ld a,(ix+5)", for traces and tests.
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <string>

namespace ivra {

struct Z80Text {
    std::string text;
    size_t length;  // in bytes
};

// Bytes beyond the end of `code` count as 0.
Z80Text z80_disassemble(std::span<const uint8_t> code, uint16_t address);

}  // namespace ivra
