// A parallel processor's instructions as text, for traces and tests:
//
//     add d1, d2, 5 || ld.h d3, [a0 + x1]! || st.w x8, [a9] + 4
//     sum4.12.3 d5, d4, ##0xff || if ge
//
// The data unit's operation comes first. Common operations have a name, such as "add". All others are written
// as numbers. For example, "sum4.12.3" means that C82PpWord::operation is 4, sum() is 12 and variant() is 3.
//
// A condition such as "if ge:rt/nz" has three parts:
//
//     ge  the condition itself
//     rt  what depends on the condition: source 1 (s), the result (r) or the transfer (t)
//     nz  the flags of SR that stay unchanged
#pragma once

#include <array>
#include <cstdint>
#include <string>

namespace ivra {

std::string c82_pp_disassemble(uint64_t word);
std::string c82_pp_register_name(uint32_t code);

// --- Also used by the assembler

struct C82PpOperationName {
    const char* name;
    uint8_t operation;
    bool sums;
    uint8_t function;
};
inline constexpr std::array<C82PpOperationName, 7> c82_pp_operation_names{{
    {"add", 7, true, 0x50},
    {"sub", 7, true, 0x05},
    {"and", 7, false, 0xA0},
    {"or", 7, false, 0xFA},
    {"xor", 7, false, 0x5A},
    {"shl", 3, false, 0x0C},  // by 0 to 31 bits
    {"shr", 3, false, 0xC0},  // "shr d1, d2, n" shifts by 32 - n bits
}};

inline constexpr std::array<const char*, 16> c82_pp_conditions{
    "always", "p", "ls", "hi", "lt", "le", "ge", "gt", "c", "nc", "z", "nz", "v", "nv", "n", "nn"};

}  // namespace ivra
