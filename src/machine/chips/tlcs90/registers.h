// The registers of a TLCS-90, and everything else that it remembers between steps. A copy of this struct is a
// snapshot that can be compared or restored.
#pragma once

#include <cstdint>

namespace ivra {

struct Tlcs90Registers {
    uint16_t bc, de, hl, af;                          // byte() depends on this order
    uint16_t other_bc, other_de, other_hl, other_af;  // BC' and so on
    uint16_t ix, iy, sp, pc;
    bool halted;
    bool ei_pending;  // EI has run, and the flag I will be set after the next instruction

    uint8_t& a() { return byte(6); }
    uint8_t& f() { return byte(7); }

    // The register with this number in opcodes: B, C, D, E, H, L, A, F.
    uint8_t& byte(unsigned number) { return reinterpret_cast<uint8_t*>(this)[number ^ 1]; }

    // Returns a pair of registers by its number in opcodes: 0 for BC, 1 for DE, 2 for HL, 4 for IX, 5 for IY
    // and 6 for SP. Opcodes don't use 3, which stands for AF here.
    uint16_t& pair(unsigned number) {
        using Regs = Tlcs90Registers;
        constexpr uint16_t Regs::*pairs[] = {&Regs::bc, &Regs::de, &Regs::hl, &Regs::af,
                                             &Regs::ix, &Regs::iy, &Regs::sp};
        return this->*pairs[number];
    }

    template <class Visitor>
    void visit_state(Visitor& v) {
        v(bc, de, hl, af, other_bc, other_de, other_hl, other_af, ix, iy, sp, pc, halted, ei_pending);
    }
    bool operator==(const Tlcs90Registers&) const = default;
};

namespace tlcs90 {
inline constexpr uint8_t flag_s = 0x80, flag_z = 0x40, flag_i = 0x20, flag_h = 0x10;
inline constexpr uint8_t flag_x = 0x08, flag_v = 0x04, flag_n = 0x02, flag_c = 0x01;
// Carry and extended carry. Additions, subtractions and shifts set both flags to the same value.
inline constexpr uint8_t flags_cx = flag_c | flag_x;
}  // namespace tlcs90

}  // namespace ivra
