// Everything that a 68020 remembers between two instructions. A copy is a snapshot, which can be compared or
// assigned back.
#pragma once

#include <array>
#include <cstdint>

namespace ivra {

namespace m68020 {
inline constexpr uint16_t sr_trace = 0xC000, sr_supervisor = 0x2000, sr_master = 0x1000;
inline constexpr uint16_t sr_bits = 0xF71F;  // existing bits: T1, T0, S, M, interrupt mask, X, N, Z, V, C
}  // namespace m68020

struct M68020Registers {
    std::array<uint32_t, 16> r;  // D0 to D7, A0 to A7
    uint32_t usp, isp, msp;      // saved stack pointers; the current stack pointer is in A7
    uint32_t pc;                 // the address of the next word to fetch
    uint32_t vbr, sfc, dfc, cacr, caar;
    uint16_t sr;
    uint8_t level;  // the interrupt level that the board requests
    // Set when `level` rises to 7. The core then accepts an interrupt, even if SR's interrupt mask is 7.
    bool nmi_pending;
    bool stopped;  // waiting for an interrupt after STOP

    uint32_t& d(unsigned number) { return r[number]; }
    uint32_t& a(unsigned number) { return r[8 + number]; }
    uint32_t& sp() { return r[15]; }
    // Between two instructions, this is the address of the next one.
    uint32_t instruction_address() const { return pc; }
    // The current mode's stack pointer is in A7. When the mode changes, A7 is saved in this field.
    uint32_t& saved_sp() {
        if (!(sr & m68020::sr_supervisor)) return usp;
        return sr & m68020::sr_master ? msp : isp;
    }

    template <class Visitor>
    void visit_state(Visitor& v) {  // 112 bytes
        v(r, usp, isp, msp, pc, vbr, sfc, dfc, cacr, caar, sr, level, nmi_pending, stopped);
        v.gap(7);
        sr &= m68020::sr_bits;
        level &= 7;
    }
    bool operator==(const M68020Registers&) const = default;
};

}  // namespace ivra
