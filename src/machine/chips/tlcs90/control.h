// Instructions that decide what runs next: jumps, calls, interrupts.
#pragma once

#include <concepts>
#include <cstdint>

#include "machine/chips/tlcs90/moves.h"

namespace ivra::tlcs90 {

// --- Jumps

// The conditions by number: never, LT, LE, ULE, OV, MI, Z, C, and then their opposites.
inline bool condition_holds(uint8_t flags, unsigned number) {
    const bool z = flags & flag_z, c = flags & flag_c;
    const bool less = ((flags & flag_s) != 0) != ((flags & flag_v) != 0);
    const bool conditions[] = {false, less, less || z, c || z, (flags & flag_v) != 0, (flags & flag_s) != 0,
                               z,     c};
    return conditions[number & 7] != (number >= 8);
}

// Returns true if the instruction has no condition, or if its condition holds. Otherwise, returns false and
// changes the instruction's duration to `states_when_not`.
inline bool acts(Tlcs90Core& core, const Tlcs90Decoded& in) {
    if (in.first.kind != Tlcs90Operand::Kind::Condition) return true;
    if (condition_holds(core.regs.f(), in.first.value)) return true;
    core.states = in.states_when_not;
    return false;
}

inline void jp(Tlcs90Core& core, const Tlcs90Decoded& in) {
    if (acts(core, in)) core.regs.pc = core.address_of(in.second);
}
inline void call(Tlcs90Core& core, const Tlcs90Decoded& in) {
    if (!acts(core, in)) return;
    const uint16_t target = core.address_of(in.second);
    core.push(core.regs.pc);
    core.regs.pc = target;
}
inline void ret(Tlcs90Core& core, const Tlcs90Decoded& in) {
    if (acts(core, in)) core.regs.pc = core.pop();
}
template <std::unsigned_integral T>
void djnz(Tlcs90Core& core, const Tlcs90Decoded& in) {
    const T count = core.load<T>(in.first) - 1;
    core.store(in.first, count);
    if (count != 0) core.regs.pc = core.address_of(in.second);
}

// --- Interrupts

inline void swi(Tlcs90Core& core, const Tlcs90Decoded&) {
    core.enter_interrupt(0x0010);
}
inline void reti(Tlcs90Core& core, const Tlcs90Decoded&) {
    core.regs.af = core.pop();
    core.regs.pc = core.pop();
}
inline void di(Tlcs90Core& core, const Tlcs90Decoded&) {
    core.regs.f() &= ~flag_i;
    core.regs.ei_pending = false;
}
inline void ei(Tlcs90Core& core, const Tlcs90Decoded&) {
    if (!(core.regs.f() & flag_i)) core.regs.ei_pending = true;
}
inline void halt(Tlcs90Core& core, const Tlcs90Decoded&) {
    core.regs.halted = true;
}
inline void nop(Tlcs90Core&, const Tlcs90Decoded&) {}

}  // namespace ivra::tlcs90
