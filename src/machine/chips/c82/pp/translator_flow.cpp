// Writes the jumps and the loops of a parallel processor's program.
#include <cstddef>

#include "machine/chips/c82/pp/translator_code.h"

namespace ivra {

using namespace jit;
using namespace c82_pp;

namespace {

template <class Test>
bool writes(const C82PpInstruction& i, Test test) {
    bool any = false;
    i.see_results([&](uint8_t place, bool) { any |= test(place); });
    return any;
}

bool is_of_loops(uint8_t place) {
    return place == lctl_code || (place >= lc_code && place < le_code + 4);
}
unsigned loop_of(uint8_t place) {
    return place & 3;
}

// True if the instruction writes a 32-bit constant to a register, as in "set d1, 0x12345678". A jump to a
// constant address also counts, since it writes to pc or IPA.
bool gives_number(const C82PpInstruction& i) {
    return i.parts.has_long_number() && !i.parts.sums && i.parts.operation == 1 &&
           i.parts.function == c82_pp_gives_number;
}

}  // namespace

// True for instructions that write to INTEN, INTFLG or COMM, or that command other processors. Also true for
// an instruction that jumps and writes to IPRS or a loop register at the same time. No known program does
// that.
bool C82PpCodeWriter::is_for_interpreter(const C82PpInstruction& i) {
    return writes(i, [](uint8_t place) { return place >= inten_code && place < lctl_code; }) ||
           (i.moves && !i.moves_part && i.parts.move.to == command_word) ||
           (can_jump(i) && (sets_up_loop(i) || writes(i, [](uint8_t place) { return place == iprs_code; })));
}
bool C82PpCodeWriter::can_jump(const C82PpInstruction& i) {
    return writes(i, is_jump);
}
bool C82PpCodeWriter::sets_up_loop(const C82PpInstruction& i) {
    return writes(i, is_of_loops);
}

// --- Ends of loops

// Writes code for all loops that end here, beginning with the highest loop number. Returns false if a loop
// has no counter. Such a loop never ends, so the program never reaches the following instruction.
bool C82PpCodeWriter::write_loop_ends(const C82PpPlace& here, const C82PpPlace& next, Links& links) {
    if (here.pc & no_loop_ends) return true;
    for (unsigned n = 3; n-- > 0;) {
        if (!here.loops->ends_at(n, here.pc)) continue;
        C82PpPlace start = next;
        start.pc = next.addressing->switched(here.loops->starts[n] | (here.pc & flags_of_pc));
        const uint32_t counter = (here.loops->control(n) & 7) - 1;
        if (counter > 2) {
            go_to(start, links);
            return false;
        }
        const size_t at = counter * 4;
        Label is_done;
        sub(in_registers(offsetof(C82PpRegisters, lc) + at), 1);
        jcc(Cond::Carry, is_done);
        go_to(start, links);
        bind(is_done);
        mov(eax, in_registers(offsetof(C82PpRegisters, lr) + at));
        mov(in_registers(offsetof(C82PpRegisters, lc) + at), eax);
    }
    return true;
}

// --- Instructions that set up loops

// The loop register that an instruction writes. Empty if there are several, or if the write depends on a
// condition.
static std::optional<uint8_t> loop_register(const C82PpInstruction& i) {
    std::optional<uint8_t> place;
    bool is_certain = true;
    i.see_results([&](uint8_t written, bool is_conditional) {
        if (!is_of_loops(written)) return;
        is_certain &= !place && !is_conditional;
        place = written;
    });
    return is_certain ? place : std::nullopt;
}

// Returns the word of an instruction that does the same as `i`, but writes to LR instead of LRS or LRSE.
// Empty if there is no such instruction.
static std::optional<uint64_t> with_counter_alone(const C82PpInstruction& i, uint8_t place) {
    C82PpWord parts = i.parts;
    bool any = false;
    const auto change = [&](uint8_t& code, bool is_written) {
        if (!is_written || code != place) return;
        code = static_cast<uint8_t>(lr_code + loop_of(place));
        any = true;
    };
    for (C82PpWord::Transfer* const t : {&parts.upper, &parts.lower})
        change(t->data, t->is_there() && (t->load || t->sign_or_address));
    change(parts.move.to, i.moves);
    // If the ALU calculates the value, LRSE can't be replaced by LR, because C82PpInstruction::own_input
    // would change.
    if (!any && place < lrs_code && !gives_number(i)) return {};
    change(parts.destination, !parts.is_idle());
    return c82_pp_put_together(parts);
}

std::optional<C82PpLoops> C82PpCodeWriter::write_loop_register(C82PpStop& at) {
    const C82PpPlace& here = at.place;
    const C82PpInstruction& i = *here.executing;
    for (unsigned n = 0; n < 3; ++n)
        if (here.loops->ends_at(n, here.pc)) return {};
    const std::optional<uint8_t> place = loop_register(i);
    if (!place) return {};
    const bool is_counter = *place >= lc_code && *place < lrse_code, is_end = *place >= ls_code;
    const bool decides = *place == lctl_code || (is_end && here.loops->control(loop_of(*place)) != 0);
    if (decides && !gives_number(i)) return {};

    const C82PpLoops loops = loops_after(*place, i.number, at);
    if (is_counter || is_end) {
        write_stages(at, i);
        if (is_end && gives_number(i)) starts_and_ends_[*place - ls_code] = i.number;
        return loops;
    }
    const auto counts = *place != lctl_code ? with_counter_alone(i, *place) : std::nullopt;
    if (counts) {
        write_stages(at, translator_.own(*counts));
        begin_loop(*place, here);
    } else {
        call_cycle(at);
    }
    return loops;
}

// Returns the active loops after `value` was written to a loop register. `value` is only used for LCTL, and
// for LS and LE of an active loop. For all other registers, the caller can pass any value.
C82PpLoops C82PpCodeWriter::loops_after(uint8_t place, uint32_t value, C82PpStop& at) {
    C82PpLoops loops = *at.place.loops;
    const unsigned n = loop_of(place);
    const auto last = [&](uint8_t first, unsigned loop) {
        return rely_on(static_cast<uint8_t>(first + loop), at) & ~7u;
    };
    if (place == lctl_code) {
        loops = {};
        for (unsigned loop = 0; loop < 3; ++loop) {
            const uint32_t control = value & 15u << 4 * loop;
            if ((control & loops_on) == 0) continue;
            loops.lctl |= control;
            loops.starts[loop] = last(ls_code, loop);
            loops.ends[loop] = last(le_code, loop);
        }
    } else if (n == 3 || place < lrse_code) {
        // the register belongs to no loop, or is only a counter
    } else if (place < ls_code) {
        loops.lctl = (loops.lctl & ~(15u << 4 * n)) | (8 | (n + 1)) << 4 * n;
        loops.starts[n] = address_after(at.place.pc);
        loops.ends[n] = place < lrs_code ? loops.starts[n] : last(le_code, n);
    } else if (loops.control(n) != 0) {
        (place < le_code ? loops.starts : loops.ends)[n] = value & ~7u;
    }
    return loops;
}

// Returns the last known value of an LS or LE, so that translated code can use it as a constant. Also writes
// code that compares the register with this value. If they differ, the interpreter runs the cycle.
uint32_t C82PpCodeWriter::rely_on(uint8_t place, C82PpStop& at) {
    const uint32_t value = starts_and_ends_[place - ls_code];
    const size_t row = place < le_code ? offsetof(C82PpRegisters, ls) : offsetof(C82PpRegisters, le);
    cmp(in_registers(row + 4 * loop_of(place)), value);
    jcc(Cond::NotEqual, exit_to(at, C82PpFrame::Steps));
    return value;
}

// An instruction that sets LRS or LRSE sets a loop's counter, and also turns the loop on. This function only
// writes the code that turns the loop on.
void C82PpCodeWriter::begin_loop(uint8_t place, const C82PpPlace& here) {
    const unsigned n = loop_of(place);
    if (n > 2) return;
    mov(in_registers(offsetof(C82PpRegisters, ls) + 4 * n), address_after(here.pc));
    if (place < lrs_code) mov(in_registers(offsetof(C82PpRegisters, le) + 4 * n), address_after(here.pc));
    const Mem<32> lctl = in_registers(offsetof(C82PpRegisters, lctl));
    and_(lctl, ~(15u << 4 * n));
    or_(lctl, (8 | (n + 1)) << 4 * n);
}

// --- Jumps

// Returns false if the block ends with this jump.
bool C82PpCodeWriter::write_jump(C82PpStop& at, const C82PpPlace& next, Links& links) {
    const C82PpPlace& here = at.place;
    const C82PpInstruction& i = *here.executing;
    if (gives_number(i)) {
        write_addresses(*here.addressing);
        Label stays;
        if (i.condition != 0) jcc(!test_condition(i.condition), stays);
        write_known_jump(here, next, links);
        bind(stays);
        return i.condition != 0;
    }
    if (!disturbs_addresses(i, *here.addressing)) {
        SlowCycle& slow = slow_cycles_.emplace_back();
        if (write_jump_value(i, slow.begin)) {
            write_addresses(*here.addressing);
            bind(slow.back);
            slow.stop = &at;
            slow.jumps = true;
            take_target(here);
            jump_to_ecx(here, next);
            return false;
        }
        slow_cycles_.pop_back();
    }
    call_cycle(at);
    Label stays;
    cmp(in_frame(offsetof(C82PpFrame, jumps)), 0);
    jcc(Cond::Equal, stays);
    mov(ecx, in_frame(offsetof(C82PpFrame, target)));
    jump_to_ecx(here, next);
    bind(stays);
    return true;
}

// Writes code that turns the jump's target in ECX into the new value of pc, including its flags. If the jump
// is a call, the code also sets IPRS.
void C82PpCodeWriter::take_target(const C82PpPlace& here) {
    const C82PpInstruction& i = *here.executing;
    if (writes(i, [](uint8_t place) { return place == pc_code; }))
        mov(in_registers(offsetof(C82PpRegisters, iprs)), address_after(here.pc));
    uint32_t kept = flags_of_pc;
    for (unsigned n = 0; n < i.transfer_count; ++n)
        if (is_jump(i.transfers[n].data)) kept &= ~uint32_t{i.transfers[n].flags_of_jump};
    and_(ecx, ~(kept | 4));
    if ((here.pc & kept) != 0) or_(ecx, here.pc & kept);
}

void C82PpCodeWriter::write_known_jump(const C82PpPlace& here, C82PpPlace next, Links& links) {
    const C82PpInstruction& i = *here.executing;
    if (i.destination == pc_code) mov(in_registers(offsetof(C82PpRegisters, iprs)), address_after(here.pc));
    next.pc = next.addressing->switched((i.number & ~7u) | (here.pc & flags_of_pc));
    go_to(next, links);
}

void C82PpCodeWriter::jump_to_ecx(const C82PpPlace& here, const C82PpPlace& next) {
    C82PpJump& jump = translator_.jumps_.emplace_back();
    jump.stop = {next, nullptr, &jump};
    jump.interrupts_enabled = here.pc & interrupts_enabled;
    if (next.addressing->switches_interrupts) {
        and_(ecx, ~interrupts_enabled);
        if (next.addressing->enables_interrupts) or_(ecx, interrupts_enabled);
    }
    mov(rax, &jump);
    jmp(shared_.jump);
}

}  // namespace ivra
