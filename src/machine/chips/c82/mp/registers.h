// The registers and interrupts of a TMS320C82's master processor.
#pragma once

#include <array>
#include <cstdint>
#include <span>

#include "machine/chips/c82/control_registers.h"

namespace ivra {

struct C82MpRegisters {
    // r0 is always 0. A double is stored in a pair of registers, with its upper half in the odd register.
    std::array<uint32_t, 32> r{};
    std::array<uint64_t, 4> accumulator{};  // each entry holds a double
    uint32_t pc = 0, next_pc = 0;           // addresses of the next instruction and the one after it
    bool user = false;                      // user mode, which can't write the system's control registers

    bool slot_follows = false;   // the next instruction is in a branch's delay slot
    bool fault_pending = false;  // an access was refused; an exception comes next
    uint64_t timer_due = 0;      // when the timer runs out; may be in the past, since INTPEN is updated late

    // --- Control registers
    // After an exception, `eip` is the address of the interrupted instruction, and `epc` is the address of
    // the next instruction.
    uint32_t epc = 0, eip = 0;
    uint32_t intpen = 0, ie = 0;  // pending and enabled interrupts
    uint32_t config = 0, fpst = 0, pktreq = 0;
    uint32_t tscale = 0;                                                 // the timer's period minus one
    uint32_t fltop = 0, fltadr = 0, flttag = 0, fltdtl = 0, fltdth = 0;  // the last refused access
    uint32_t sysstk = 0, systmp = 0, mpc = 0, mip = 0, ecomcntl = 0, anastat = 0, brk1 = 0, brk2 = 0;
    uint32_t in0p = 0, in1p = 0, outp = 0;  // addresses for the loads and stores of vector instructions
    std::array<uint32_t, 16> itag{}, dtag{};
    uint32_t ilru = 0, dlru = 0;

    bool operator==(const C82MpRegisters&) const = default;

    template <class Visitor>
    void visit_state(Visitor& v) {
        v(r, accumulator, pc, next_pc, user, slot_follows, fault_pending, timer_due, epc, eip, intpen, ie,
          config, fpst, pktreq, tscale);
        v(fltop, fltadr, flttag, fltdtl, fltdth, sysstk, systmp, mpc, mip, ecomcntl, anastat, brk1, brk2);
        v(in0p, in1p, outp, itag, dtag, ilru, dlru);
        if (!v.keeps()) return;
        r[0] = 0;
        pc &= ~3u;
        next_pc &= ~3u;
    }
};

using C82MpControl = C82Control<C82MpRegisters, 16>;
extern const std::span<const C82MpControl> c82_mp_controls;

namespace c82_mp {

// Interrupts. For example, interrupt 10 has bit 10 in INTPEN and IE, and raises exception 10.
constexpr unsigned int_invalid = 2, int_zero_divisor = 3, int_overflow = 5, int_underflow = 6,
                   int_inexact = 7;
constexpr unsigned int_timer = 10, int_frame = 11, int_fault = 14, int_integer_overflow = 15;
constexpr unsigned int_pp_command = 16;  // from PP0; PP1's interrupt is 17
constexpr unsigned int_message = 25, int_packet_done = 26, int_packet_twice = 27, int_packet_fault = 28;
constexpr unsigned int_pp_illegal = 31;
// Other exceptions.
constexpr unsigned exception_floats_off = 36, exception_illegal = 38;

constexpr uint32_t interrupts_on = 1;  // the global enable bit in IE

}  // namespace c82_mp

}  // namespace ivra
