// Instructions that move data between registers, memory and the stack. Some move whole blocks.
#pragma once

#include <concepts>
#include <cstdint>
#include <utility>

#include "machine/chips/tlcs90/arithmetic.h"

namespace ivra::tlcs90 {

template <std::unsigned_integral T>
void ld(Tlcs90Core& core, const Tlcs90Decoded& in) {
    core.store(in.first, core.load<T>(in.second));
}
inline void load_address(Tlcs90Core& core, const Tlcs90Decoded& in) {
    core.store(in.first, core.address_of(in.second));
}

// Writes the first operand before the second. In EX (HL),HL, for example, the address would be lost if HL
// changed first.
inline void ex(Tlcs90Core& core, const Tlcs90Decoded& in) {
    const auto first = core.load<uint16_t>(in.first);
    core.store(in.first, core.load<uint16_t>(in.second));
    core.store(in.second, first);
}
inline void ex_af(Tlcs90Core& core, const Tlcs90Decoded&) {
    std::swap(core.regs.af, core.regs.other_af);
}
inline void exx(Tlcs90Core& core, const Tlcs90Decoded&) {
    std::swap(core.regs.bc, core.regs.other_bc);
    std::swap(core.regs.de, core.regs.other_de);
    std::swap(core.regs.hl, core.regs.other_hl);
}

inline void push(Tlcs90Core& core, const Tlcs90Decoded& in) {
    core.push(core.load<uint16_t>(in.first));
}
inline void pop(Tlcs90Core& core, const Tlcs90Decoded& in) {
    core.store(in.first, core.pop());
}

// --- Block instructions handle one byte at a time. LDIR, LDDR, CPIR and CPDR run again for the next byte.

inline void repeat_if(Tlcs90Core& core, const Tlcs90Decoded& in, bool more) {
    if (more)
        core.regs.pc -= in.length;
    else
        core.states = in.states_when_not;
}

template <int step, bool repeats>
void block_load(Tlcs90Core& core, const Tlcs90Decoded& in) {
    Tlcs90Registers& regs = core.regs;
    core.write(regs.de, core.read<uint8_t>(regs.hl));
    regs.hl += step;
    regs.de += step;
    --regs.bc;
    core.set_flags(kept(core, flag_s | flag_z | flags_cx) | (regs.bc != 0 ? flag_v : 0));
    if (repeats) repeat_if(core, in, regs.bc != 0);
}

template <int step, bool repeats>
void block_compare(Tlcs90Core& core, const Tlcs90Decoded& in) {
    Tlcs90Registers& regs = core.regs;
    const unsigned carry = kept(core, flag_c);
    const uint8_t found = difference(core, regs.a(), core.read<uint8_t>(regs.hl));
    regs.hl += step;
    --regs.bc;
    core.set_flags(kept(core, flag_s | flag_z | flag_h | flag_n) | carry | (regs.bc != 0 ? flag_v : 0));
    if (repeats) repeat_if(core, in, found != 0 && regs.bc != 0);
}

}  // namespace ivra::tlcs90
