/*
 * Hides from the emitting code whether a guest register lives in a host register or in memory.
 * Operands are fetched, moved and combined through these helpers, which use eax or xmm0 when both
 * sides are in memory. Host registers are filled from the core's state and written back by a
 * matching pair of methods.
 */
#include "machine/chips/sh4/translator/registers.h"

namespace ivra {

using namespace jit;

// The result may be the guest register itself, so writing to it can change the guest's state.
Gp32 Sh4Emitter::value(unsigned n, Gp32 otherwise) {
    if (!in_host_register(n)) mov(otherwise, r(n));
    return home(n, otherwise);
}

Xmm Sh4Emitter::float_value(unsigned n, Xmm otherwise) {
    if (n < fr_in_host_registers) return host_fr(n);
    movss(otherwise, fr(n));
    return otherwise;
}

Sh4Emitter::GuestAddress Sh4Emitter::at_sum(unsigned n, unsigned m) {
    // The loads use different registers, so their order doesn't matter. The sum wraps: 0xFFFFFFFC
    // + 8 gives 4.
    lea(ecx, Gp64(value(n, ecx)) + Gp64(value(m, eax)));
    return {ecx};
}

void Sh4Emitter::move(GpOrMem<32> to, GpOrMem<32> from) {
    if (!to.in_memory) {
        if (from.in_memory || from.number != to.number) mov(Gp32(to.number), from);
        return;
    }
    if (from.in_memory) mov(eax, from);
    mov(to, from.in_memory ? eax : Gp32(from.number));
}

// The operation is emitted last, so callers can use its flags.
void Sh4Emitter::combine(Alu op, GpOrMem<32> to, GpOrMem<32> from) {
    if (!to.in_memory) return alu(op, Gp32(to.number), from);
    if (from.in_memory) mov(eax, from);
    alu(op, to, from.in_memory ? eax : Gp32(from.number));
}

void Sh4Emitter::move_float(XmmOrMem<32> to, XmmOrMem<32> from) {
    if (!to.in_memory && !from.in_memory) {
        if (to.number != from.number) movaps(Xmm(to.number), Xmm(from.number));
        return;
    }
    const Xmm through = !to.in_memory ? Xmm(to.number) : !from.in_memory ? Xmm(from.number) : xmm0;
    if (from.in_memory) movss(through, from);
    if (to.in_memory) movss(Mem<32>{to.address}, through);
}

// Overwrites rax. `generation` is read when the emitted code runs, so it must stay at its address
// until then.
void Sh4Emitter::pass_door(uint32_t door, const uint64_t& generation, Label& closed) {
    mov(rax, qword[lookups + offsetof(Sh4Lookups, door_generations) + door * sizeof(uint64_t)]);
    cmp(rax, place(generation));
    jcc(Cond::NotEqual, closed);
}

void Sh4Emitter::load_registers() {
    for (unsigned n = 0; n < 16; ++n) {
        if (in_host_register(n)) mov(Gp32(host_registers[n]), place(core_.regs.r[n]));
    }
    for (unsigned n = 0; n < fr_in_host_registers; ++n) movss(host_fr(n), place(core_.regs.fr[n]));
}

// Has to cover the same registers as load_registers(). The others already live in memory.
void Sh4Emitter::store_registers() {
    for (unsigned n = 0; n < 16; ++n) {
        if (in_host_register(n)) mov(place(core_.regs.r[n]), Gp32(host_registers[n]));
    }
    for (unsigned n = 0; n < fr_in_host_registers; ++n) movss(place(core_.regs.fr[n]), host_fr(n));
}

}  // namespace ivra
