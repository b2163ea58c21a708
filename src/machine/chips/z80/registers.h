// The registers and the other state of a Z80. A copy of this structure is a snapshot that can be compared or
// assigned back.
#pragma once

#include <cstdint>

#include "base/bytes.h"

namespace ivra {

struct Z80Registers {
    uint16_t af, bc, de, hl;
    uint16_t other_af, other_bc, other_de, other_hl;  // AF' and so on
    uint16_t ix, iy, sp, pc;
    uint16_t wz;  // the internal address latch; BIT n,(HL) copies two of its bits to flags 3 and 5
    uint8_t i, r;
    bool iff1, iff2;
    uint8_t interrupt_mode;
    bool halted;
    bool int_line;
    bool nmi_pending;
    bool after_ei;       // the last instruction was EI, so no interrupt is accepted yet
    bool after_ld_a_ir;  // the last instruction was LD A,I or LD A,R, so an interrupt now clears P/V
    uint8_t q;           // 0x28 if the last instruction computed flags, else 0
    uint8_t previous_q;  // the value of `q` one instruction earlier

    static uint8_t& high(uint16_t& pair) { return reinterpret_cast<uint8_t*>(&pair)[1]; }
    static uint8_t& low(uint16_t& pair) { return reinterpret_cast<uint8_t*>(&pair)[0]; }
    uint8_t& a() { return high(af); }
    uint8_t& f() { return low(af); }
    uint8_t& b() { return high(bc); }
    uint8_t& c() { return low(bc); }

    // The register with this number in opcodes: B, C, D, E, H, L, none, A.
    uint8_t& byte(unsigned number) {
        constexpr uint8_t place[8] = {3, 2, 5, 4, 7, 6, 0, 1};
        return reinterpret_cast<uint8_t*>(this)[place[number]];
    }

    template <class Visitor>
    void visit_state(Visitor& v) {  // a saved state has 38 bytes
        for (uint16_t* pair : {&af, &bc, &de, &hl, &other_af, &other_bc, &other_de, &other_hl, &ix, &iy})
            v(high(*pair), low(*pair));
        v(sp, pc, wz, i, r, iff1, iff2, interrupt_mode);
        interrupt_mode &= 3;
        v(halted, int_line, nmi_pending, after_ei, after_ld_a_ir, q, previous_q);
    }
    bool operator==(const Z80Registers&) const = default;
};

namespace z80 {
inline constexpr uint8_t flag_s = 0x80, flag_z = 0x40, flag_5 = 0x20, flag_h = 0x10;
inline constexpr uint8_t flag_3 = 0x08, flag_pv = 0x04, flag_n = 0x02, flag_c = 0x01;
inline constexpr uint8_t flags_53 = flag_5 | flag_3;
}  // namespace z80

}  // namespace ivra
