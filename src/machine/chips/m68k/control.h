// Exception vectors, conditions and writes to the status register, for both the 68000 and the 68020.
#pragma once

#include <array>
#include <cstdint>

#include "machine/chips/m68k/arithmetic.h"

namespace ivra::m68k {

// --- Exception vectors

inline constexpr unsigned vector_address_error = 3, vector_illegal = 4, vector_zero_divide = 5;
inline constexpr unsigned vector_bounds = 6, vector_trapv = 7, vector_privilege = 8, vector_trace = 9;
inline constexpr unsigned vector_line_a = 10, vector_line_f = 11, vector_autovector = 24, vector_trap = 32;

// --- Conditions of Bcc, DBcc, Scc: T, F, HI, LS, CC, CS, NE, EQ, VC, VS, PL, MI, GE, LT, GT, LE

constexpr bool compute_condition(unsigned number, unsigned ccr) {
    const bool c = ccr & flag_c, v = ccr & flag_v, z = ccr & flag_z, n = ccr & flag_n;
    const bool holds[8] = {true, !c && !z, !c, !z, !v, !n, n == v, n == v && !z};
    return holds[number >> 1] != (number & 1);
}
// For each condition, a word with one bit for each of the 16 combinations of N, Z, V and C, the low four bits
// of CCR. The bit is 1 if the condition holds.
inline constexpr std::array<uint16_t, 16> condition_table = [] {
    std::array<uint16_t, 16> table{};
    for (unsigned number = 0; number < 16; ++number) {
        for (unsigned flags = 0; flags < 16; ++flags)
            table[number] |= compute_condition(number, flags) << flags;
    }
    return table;
}();
constexpr bool condition_holds(uint16_t opcode, uint8_t ccr) {
    return condition_table[opcode >> 8 & 15] >> (ccr & 0x0F) & 1;
}

// --- The status register

void write_ccr(auto& cpu, uint16_t value) {
    cpu.set_ccr(value & 0x1F);
}
void write_sr(auto& cpu, uint16_t value) {
    cpu.set_sr(value);
}

}  // namespace ivra::m68k
