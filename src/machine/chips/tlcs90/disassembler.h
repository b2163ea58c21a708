// Turns instructions into text for traces and tests, for example "ld a,5 (ix)". This is the syntax of
// assemblers for this processor.
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <string>

namespace ivra {

struct Tlcs90Text {
    std::string text;
    size_t length;  // in bytes
};

// Bytes beyond the end of `code` count as 0. If the code is invalid, returns its first byte as data, such as
// ".db 0x04".
Tlcs90Text tlcs90_disassemble(std::span<const uint8_t> code, uint16_t address);

}  // namespace ivra
