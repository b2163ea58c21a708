// Everything that a 68000 remembers between two steps. A copy is a snapshot, which can be compared or
// assigned back.
#pragma once

#include <array>
#include <cstdint>

namespace ivra {

namespace m68000 {
inline constexpr uint16_t sr_trace = 0x8000, sr_supervisor = 0x2000;
inline constexpr uint16_t sr_bits = 0xA71F;  // existing bits: T, S, the interrupt mask, X, N, Z, V, C
}  // namespace m68000

struct M68000Registers {
    std::array<uint32_t, 16> r;  // D0 to D7, A0 to A7
    uint32_t other_sp;           // USP in supervisor mode, SSP in user mode
    uint32_t pc;                 // address of the next fetch, 4 bytes after the opcode in `ir`
    uint16_t sr;
    uint16_t ir, irc;  // the next instruction's opcode and the word after it
    uint8_t level;     // the interrupt level that the board requests
    // Set when `level` rises to 7. The core then accepts an interrupt, even if SR's interrupt mask is 7.
    bool nmi_pending;
    bool stopped;  // waiting for an interrupt after STOP
    bool halted;   // waiting for a reset after a double fault

    uint32_t& d(unsigned number) { return r[number]; }
    uint32_t& a(unsigned number) { return r[8 + number]; }
    uint32_t& sp() { return r[15]; }
    uint32_t instruction_address() const { return pc - 4; }

    template <class Visitor>
    void visit_state(Visitor& v) {  // 84 bytes
        uint32_t instruction = instruction_address();
        v(r, other_sp, instruction, sr, ir, irc, level, nmi_pending, stopped, halted);
        v.gap(2);
        pc = instruction + 4;
        sr &= m68000::sr_bits;
        level &= 7;
    }
    bool operator==(const M68000Registers&) const = default;
};

}  // namespace ivra
