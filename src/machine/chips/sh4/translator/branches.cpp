// The inline forms of branches.
#include "machine/chips/sh4/integer.h"
#include "machine/chips/sh4/translator/code.h"

namespace ivra {

using namespace jit;
using W = Sh4CodeWriter;

namespace {

template <bool t>
void branch_if(W& w, const Sh4Op& op) {
    w.branch_if(t, op, nullptr);
}
template <bool t>
void slotted_branch_if(W& w, const Sh4Op& op) {
    // The delay slot is the operation right after the branch in the run.
    w.branch_if(t, op, &(&op)[1]);
}

void go_on_after_slot(W& w, const Sh4Op& op, uint32_t target) {
    w.write_slot(op, target);
    w.go_on_at(target);
}

// Runs the delay slot, then goes on at the address in EAX.
void go_on_after_slot(W& w, const Sh4Op& op) {
    // A NOP leaves EAX alone, so the address needs no other place. Any other slot may overwrite
    // EAX, so the address waits in jump_target, where a called function can also find it.
    const bool does_nothing = sh4_instructions()[(&op)[1].row].execute == sh4::nop;
    if (does_nothing) return w.go_on_at_eax();
    w.mov(W::jump_target, eax);
    w.write_slot(op, Sh4InstructionCall::computed);
    w.mov(eax, W::jump_target);
    w.go_on_at_eax();
}

void set_return_address(W& w) {
    // Skips the branch and its slot: a call at 0x1000 returns to 0x1004. This must come before the
    // slot is written, because write_slot() moves pc() on.
    w.mov(w.control(&Sh4Registers::pr), w.pc() + 4);
}

void bra(W& w, const Sh4Op& op) {
    go_on_after_slot(w, op, op.imm);
}
void bsr(W& w, const Sh4Op& op) {
    set_return_address(w);
    bra(w, op);
}

void braf(W& w, const Sh4Op& op) {
    w.mov(eax, w.r(op.n));
    // At 0x1000, an Rn of 0x20 leads to 0x1024.
    w.add(eax, w.pc() + 4);
    go_on_after_slot(w, op);
}
void bsrf(W& w, const Sh4Op& op) {
    set_return_address(w);
    braf(w, op);
}

void jsr(W& w, const Sh4Op& op) {
    set_return_address(w);
    // If the run itself loads Rn with a constant, the target is fixed and needs no lookup while
    // the program runs.
    if (const auto target = w.constant_in(op.n)) return go_on_after_slot(w, op, *target);
    w.mov(eax, w.r(op.n));
    go_on_after_slot(w, op);
}
void jmp(W& w, const Sh4Op& op) {
    w.mov(eax, w.r(op.n));
    w.test(al, 1);
    w.call_instruction_if(Cond::NotZero, op);
    go_on_after_slot(w, op);
}

void rts(W& w, const Sh4Op& op) {
    // PR is read before the slot runs, so a slot that changes PR doesn't change where this return
    // goes.
    w.mov(eax, w.control(&Sh4Registers::pr));
    go_on_after_slot(w, op);
}

}  // namespace

std::span<const Sh4InlineForm> sh4_branch_forms() {
    static constexpr Sh4InlineForm forms[] = {
        {sh4::branch_if<false>, branch_if<false>},
        {sh4::branch_if<true>, branch_if<true>},
        {sh4::slotted_branch_if<false>, slotted_branch_if<false>},
        {sh4::slotted_branch_if<true>, slotted_branch_if<true>},
        {sh4::bra, bra},
        {sh4::bsr, bsr},
        {sh4::braf, braf},
        {sh4::bsrf, bsrf},
        {sh4::jmp, jmp},
        {sh4::jsr, jsr},
        {sh4::rts, rts},
    };
    return forms;
}

}  // namespace ivra
