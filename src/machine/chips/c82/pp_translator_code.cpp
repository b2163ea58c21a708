/*
 * Writes x86-64 code that runs a parallel processor's program, block by block. write_block()
 * follows the pipeline cycle by cycle: the code checks that the fetched word is unchanged,
 * executes one instruction, calculates the addresses for the next one, and goes on at a loop's
 * start, a jump's target or the following word. Cycles that can't be written inline call
 * run_cycle() or leave with a reason. The shared pieces for entering, leaving, calling and jumping
 * use the same fixed registers as the blocks. Leaving expects the stop in RAX, which tells where
 * to go on.
 */
#include "machine/chips/c82/pp_translator_code.h"

#include <cstddef>

namespace ivra {

using namespace jit;
using namespace c82_pp;

namespace {

// RBX is the registers, R15 the frame. R12 and R13 are the addresses of the executing instruction's
// transfers.
constexpr Gp64 frame = r15;
constexpr Gp32 cycles_left = ebp, address1 = r12d, address2 = r13d;

constexpr uint32_t most_cycles = 64;  // of a block

Mem<32> in_frame(size_t offset) {
    return dword[frame + static_cast<int64_t>(offset)];
}
Mem<32> in_registers(size_t offset) {
    return dword[rbx + static_cast<int64_t>(offset)];
}
constexpr size_t addresses_at = offsetof(C82PpFrame, addresses);

// Calls `see` with the place of each register that an instruction writes, and whether a condition decides.
template <class See>
void see_written(const C82PpInstruction& i, See see) {
    // Condition 0 always holds, so such an instruction is sure to write.
    const bool may_not = i.condition != 0;
    see(i.destination, may_not && i.needs_condition);
    for (unsigned n = 0; n < i.transfer_count; ++n) {
        const C82PpTransfer& t = i.transfers[n];
        // A transfer that only writes its address to a register counts too. Base registers that a
        // transfer updates aren't reported.
        if (t.does != C82PpTransfer::Does::Store) see(t.data, may_not && t.needs_condition);
    }
    if (i.moves) see(place_to_write(i.parts.move.to), may_not && i.parts.condition_for_transfer);
}
template <class Test>
bool writes(const C82PpInstruction& i, Test test) {
    // Also becomes true for a write that the condition may prevent.
    bool any = false;
    see_written(i, [&](uint8_t place, bool) { any |= test(place); });
    return any;
}

// Interrupts and packets depend on them.
bool is_for_interpreter(const C82PpInstruction& i) {
    return writes(i, [](uint8_t place) { return place >= inten_code && place < lctl_code; }) ||
           (i.moves && !i.moves_part && i.parts.move.to == command_word);
}
bool is_jump(uint8_t place) {
    return place == pc_code || place == ipa_code;
}
bool is_of_loops(uint8_t place) {
    // The comparisons further down rely on the order of these codes: LC, LR, LRSE, LRS, LS, LE.
    return place == lctl_code || (place >= lc_code && place < le_code + 4);
}
unsigned loop_of(uint8_t place) {
    // The result can be 3, but there are only loops 0 to 2. Callers must handle that.
    return place & 3;
}
// Where a call comes back to, and a loop may begin.
uint32_t next_address(const C82PpPlace& place) {
    // The low three bits of pc aren't part of the address. In straight code, pc is two words ahead
    // of the executing instruction: a call at 0x1000 executes while pc is 0x1010, and comes back
    // to 0x1018. The two instructions in between still run.
    return (place.pc & ~7u) + 8;
}

// "set d1, 0x12345678", "jump 0x40000000", "call 0x40000000 || if z"
bool gives_number(const C82PpInstruction& i) {
    return i.parts.has_long_number() && !i.parts.sums && i.parts.operation == 1 &&
           i.parts.function == c82_pp_gives_number;
}

}  // namespace

C82PpCodeWriter::C82PpCodeWriter(C82PpTranslator& translator)
    : C82PpInlineForms(translator.buffer_, translator.chip(), translator.pp()),
      translator_(translator),
      shared_(translator.shared_) {}

// --- Shared code

void C82PpCodeWriter::write_entry() {
    // Called like a function: the second argument is the code to begin at, the third is the frame.
    // Loads what write_leave() has stored there.
    enter();
    mov(frame, argument3);
    mov(cycles_left, in_frame(offsetof(C82PpFrame, cycles_left)));
    mov(flags, in_frame(offsetof(C82PpFrame, flags)));
    mov(address1, in_frame(addresses_at));
    mov(address2, in_frame(addresses_at + 4));
    jmp(argument2);
}

void C82PpCodeWriter::write_leave(C82PpFrame::Why why) {
    // There is one such piece for each reason. RAX must point to the stop. All state that blocks
    // keep in machine registers has to go back to the frame here.
    mov(qword[frame + offsetof(C82PpFrame, stop)], rax);
    mov(in_frame(offsetof(C82PpFrame, why)), static_cast<uint32_t>(why));
    mov(in_frame(offsetof(C82PpFrame, cycles_left)), cycles_left);
    mov(in_frame(offsetof(C82PpFrame, flags)), flags);
    store_addresses();
    leave();
}

// At once, as they are read.
void C82PpCodeWriter::store_addresses() {
    // Changes RCX and RDX. The 32-bit moves clear the upper halves, so the values can be joined
    // with a plain OR.
    mov(ecx, address1);
    mov(edx, address2);
    // The first address goes into the lower half: 0x1000 and 0x2000 become 0x0000200000001000.
    shl(rdx, 32);
    or_(rdx, rcx);
    mov(qword[frame + addresses_at], rdx);
}

void C82PpCodeWriter::write_call_cycle() {
    // A block gets here with a call, which has pushed 8 bytes. C++ code needs a stack that is
    // aligned to 16.
    constexpr int return_address = 8;
    sub(rsp, return_address);  // the stack is aligned again
    mov(in_frame(offsetof(C82PpFrame, cycles_left)), cycles_left);
    mov(in_frame(offsetof(C82PpFrame, flags)), flags);
    store_addresses();
    mov(argument1, frame);
    call(C82PpTranslator::run_cycle);
    // run_cycle() works on the frame, so the flags and addresses are read again. EBP needs no
    // reload, because a called function must preserve it.
    mov(flags, in_frame(offsetof(C82PpFrame, flags)));
    mov(address1, in_frame(addresses_at));
    mov(address2, in_frame(addresses_at + 4));
    add(rsp, return_address);
    Label stopped;
    // A negative result means that the block can't go on. Otherwise it is the number of additional
    // cycles to pay for.
    test(eax, eax);
    jcc(Cond::Sign, stopped, Reach::Short);
    sub(cycles_left, eax);
    ret();
    bind(stopped);
    // Drops the return address into the block, which is not continued.
    add(rsp, return_address);
    jmp(shared_.leave[C82PpFrame::GoesOn]);
}

void C82PpCodeWriter::write_jump() {
    using Target = C82PpJump::Target;
    // The index calculation below needs entries of 16 bytes. With the stop at offset 0, RAX points
    // to the jump and to its stop at once, as the code for leaving needs it.
    static_assert(sizeof(Target) == 16 && offsetof(C82PpJump, stop) == 0);
    constexpr uint32_t targets = std::tuple_size_v<decltype(C82PpJump::recent)>;
    const uint8_t* const leave = shared_.leave[C82PpFrame::GoesOn];
    // Comes first, so that each way out of here finds the new pc in the stop.
    mov(dword[rax + offsetof(C82PpStop, place.pc)], ecx);
    sub(cycles_left, 1);
    jcc(Cond::LessEqual, leave);
    mov(edx, ecx);
    // The number of targets must be a power of two. Instructions are 8 bytes apart and entries 16,
    // hence the factor 2 below. With 4 targets, pc 0x1010 gives 0x10, then offset 32, which is
    // entry 2.
    and_(edx, (targets - 1) * 8);
    const Address target = rax + rdx * 2 + offsetof(C82PpJump, recent);
    // Compares the whole pc, including its flags, because another pc can share the entry.
    cmp(dword[target + offsetof(Target, pc)], ecx);
    jcc(Cond::NotEqual, leave);
    jmp(qword[target + offsetof(Target, code)]);
}

void C82PpCodeWriter::write_exit(const C82PpPlace& place) {
    leave_at(stop_at(place));
}

// --- A block

void C82PpCodeWriter::write_block(const C82PpPlace& begin, Links& links) {
    const C82PpRegisters& regs = translator_.pp().regs;
    // LS is at 0 to 2 and LE at 4 to 6, so that a register's code minus ls_code is its index.
    for (unsigned n = 0; n < 3; ++n) starts_and_ends_[n] = regs.ls[n], starts_and_ends_[4 + n] = regs.le[n];
    C82PpStop* at = &stop_at(begin);
    for (uint32_t cycle = 0; at && cycle < most_cycles; ++cycle) {
        // Code that already exists for this place isn't written twice: link() below jumps to it.
        if (cycle != 0 && links.code_at(at->place)) break;
        at->code = here();
        // Has to happen before the cycle is written, so that a loop which comes back here finds
        // its start.
        links.enter_at(at->place, at->code);
        at = write_cycle(*at, links);
    }
    if (at) link(*at, links);
    // The rare paths are behind the block, so that the usual path runs straight through.
    for (SlowCycle& slow : slow_cycles_) {
        bind(slow.begin);
        call_cycle(*slow.stop);
        // The code at `back` expects a jump's target in ECX.
        if (slow.jumps) mov(ecx, in_frame(offsetof(C82PpFrame, target)));
        jmp(slow.back);
    }
    for (Exit& exit : exits_) {
        bind(exit.label);
        leave_at(*exit.stop, exit.why);
    }
}

C82PpStop* C82PpCodeWriter::write_cycle(C82PpStop& at, Links& links) {
    const C82PpPlace& place = at.place;
    const uint8_t* const program = translator_.program_at(place.pc);
    // Leaves before the cycle has done anything, so the whole cycle can still be done elsewhere.
    if (!program || !place.addressing->is_legal || is_for_interpreter(*place.executing)) {
        leave_at(at, C82PpFrame::Steps);
        return nullptr;
    }
    // The program may have been overwritten since its translation. The comparison comes before the
    // cycle's first effect, so it can be left undone.
    mov(rcx, program);
    mov(rax, load_le<uint64_t>(program));
    cmp(qword[rcx], rax);
    jcc(Cond::NotEqual, exit_to(at, C82PpFrame::HasChanged));
    // The same eight bytes as above, but as a big-endian number, which is how the processor reads
    // its instructions. The pipeline moves on by one: the instruction that now calculates
    // addresses executes next.
    C82PpPlace next{place.addressing, &translator_.own(load_be<uint64_t>(program)),
                    place.loops,      place.addressing_pc,
                    place.pc,         C82PpTranslator::behind(place.pc)};
    if (writes(*place.executing, is_jump)) {
        if (!write_jump(at, next, links)) return nullptr;
    } else if (writes(*place.executing, is_of_loops)) {
        // If this returns nothing, no code that changes the processor's state has been written
        // yet, and leaving here is still possible.
        const std::optional<C82PpLoops> loops = write_loop_register(at);
        if (!loops) {
            leave_at(at, C82PpFrame::Steps);
            return nullptr;
        }
        // Only counts from the next cycle on. The loop ends of this cycle are still checked with
        // the old loops.
        next.loops = &translator_.own(*loops);
    } else {
        write_stages(at, *place.executing);
    }
    return write_way_on(place, next, links);
}

// What the two instructions do that are on their way.
void C82PpCodeWriter::write_stages(C82PpStop& at, const C82PpInstruction& executing) {
    const C82PpInstruction& addressing = *at.place.addressing;
    // The code does the two stages one after the other. If the first would disturb the second,
    // run_cycle() does both.
    if (disturbs_addresses(executing, addressing)) return call_cycle(at);
    SlowCycle& slow = slow_cycles_.emplace_back();
    // Must come before write_addresses(), which replaces the addresses in R12 and R13 that the
    // executing instruction's transfers still need.
    if (!write_execute(executing, slow.begin)) {
        slow_cycles_.pop_back();
        return call_cycle(at);
    }
    write_addresses(addressing);
    // Behind both stages, because the slow path has done the complete cycle.
    bind(slow.back);
    slow.stop = &at;
}

void C82PpCodeWriter::call_cycle(C82PpStop& at) {
    mov(argument2, &at);
    call(shared_.cycle);
}

C82PpStop* C82PpCodeWriter::write_way_on(const C82PpPlace& here, C82PpPlace next, Links& links) {
    // Looks at the pc of this cycle's fetch, not at the executing instruction's.
    if (!write_loop_ends(here, next, links)) return nullptr;
    next.pc = C82PpTranslator::switched(next.pc, *next.addressing);
    C82PpStop& stop = stop_at(next);
    return pay(stop) ? &stop : nullptr;
}

// Of several that end here, the last one goes first. False: one that has no counter never does.
bool C82PpCodeWriter::write_loop_ends(const C82PpPlace& here, const C82PpPlace& next, Links& links) {
    if (here.pc & no_loop_ends) return true;
    for (unsigned n = 3; n-- > 0;) {
        if (!here.loops->ends_at(n, here.pc)) continue;
        C82PpPlace start = next;
        start.pc = C82PpTranslator::switched(here.loops->starts[n] | (here.pc & 3), *next.addressing);
        // The low three bits of a loop's control are its counter's number plus 1. Control 10 gives
        // 2, so counter 1. For 0, the subtraction wraps around to a large number, which also means
        // no counter.
        const uint32_t counter = (here.loops->control(n) & 7) - 1;
        if (counter > 2) {
            go_to(start, links);
            return false;
        }
        const size_t at = counter * 4;
        Label is_done;
        // The carry says that the counter was already 0. With LR = 2, it goes from 2 to 1 to 0 and
        // then ends, so the body runs three times.
        sub(in_registers(offsetof(C82PpRegisters, lc) + at), 1);
        jcc(Cond::Carry, is_done);
        go_to(start, links);
        bind(is_done);
        // Reloads the counter for the loop's next run. The code then goes on to the loops with
        // lower numbers that end here too.
        mov(eax, in_registers(offsetof(C82PpRegisters, lr) + at));
        mov(in_registers(offsetof(C82PpRegisters, lc) + at), eax);
    }
    return true;
}

// --- Instructions that set up loops

// The only one of their registers that an instruction writes, whatever its condition says; or nothing.
static std::optional<uint8_t> loop_register(const C82PpInstruction& i) {
    std::optional<uint8_t> place;
    bool is_certain = true;
    see_written(i, [&](uint8_t written, bool may_not) {
        if (!is_of_loops(written)) return;
        // A second write makes the result uncertain, even if it is to the same register.
        is_certain &= !place && !may_not;
        place = written;
    });
    return is_certain ? place : std::nullopt;
}

// The instruction that writes LR in place of LRS.
static uint64_t with_counter_alone(const C82PpInstruction& i, uint8_t place) {
    C82PpWord parts = i.parts;
    const auto change = [&](uint8_t& code, bool is_written) {
        if (is_written && code == place) code = static_cast<uint8_t>(lr_code + loop_of(place));
    };
    // An idle data unit writes nothing, so its destination field has to stay as it is.
    change(parts.destination, !parts.is_idle());
    change(parts.move.to, i.moves);
    for (C82PpWord::Transfer* const t : {&parts.upper, &parts.lower})
        change(t->data, t->is_there() && (t->load || t->sign_or_address));
    return c82_pp_put_together(parts);
}

std::optional<C82PpLoops> C82PpCodeWriter::write_loop_register(C82PpStop& at) {
    const C82PpPlace& here = at.place;
    const C82PpInstruction& i = *here.executing;
    // The code for loop ends comes after this instruction's, and would count with registers that
    // have just changed.
    for (unsigned n = 0; n < 3; ++n)
        if (here.loops->ends_at(n, here.pc)) return {};
    const std::optional<uint8_t> place = loop_register(i);
    if (!place) return {};
    if (gives_number(i)) {
        // Must come before set_loop_register(): it may write comparisons with LS and LE that leave
        // at this cycle's beginning, so nothing may have changed yet.
        const C82PpLoops loops = loops_after(*place, i.number, at);
        set_loop_register(*place, i.number, here);
        // N is the number's bit 31 and Z is set for 0, while C and V become 0, except for flags
        // that the instruction keeps. For 0x80000000, only N is set.
        mov(flags, kept_flags(status(i.number >> 31, false, false, i.number == 0)));
        write_addresses(*here.addressing);
        return loops;
    }
    // The new value is only known when the code runs, but the loops have to be known during
    // translation.
    const bool ends_or_begins = *place >= ls_code && here.loops->control(loop_of(*place)) != 0;
    if (*place == lctl_code || ends_or_begins) return {};
    // The 0 is never used, because the cases in which the value counts have returned above.
    const C82PpLoops loops = loops_after(*place, 0, at);
    if (*place < lrse_code) {
        write_stages(at, i);
    } else if (*place >= lrs_code && *place < ls_code) {
        // Written as LR, the instruction only sets up the counter. begin_loop() adds the rest.
        write_stages(at, translator_.own(with_counter_alone(i, *place)));
        begin_loop(*place, here);
    } else {
        call_cycle(at);
    }
    return loops;
}

// The value only counts for LCTL, and for LS and LE of a loop that is on.
C82PpLoops C82PpCodeWriter::loops_after(uint8_t place, uint32_t value, C82PpStop& at) {
    C82PpLoops loops = *at.place.loops;
    const unsigned n = loop_of(place);
    const auto last = [&](uint8_t first, unsigned loop) {
        return rely_on(static_cast<uint8_t>(first + loop), at) & ~7u;
    };
    if (place == lctl_code) {
        loops = {};
        for (unsigned loop = 0; loop < 3; ++loop) {
            // Loops that are off keep control 0, so a control that isn't 0 means that the loop is
            // on.
            const uint32_t control = value & 15u << 4 * loop;
            if ((control & loops_on) == 0) continue;
            loops.lctl |= control;
            loops.starts[loop] = last(ls_code, loop);
            loops.ends[loop] = last(le_code, loop);
        }
    } else if (n == 3 || place < lrse_code) {
        // no loop, or only its counter
    } else if (place < ls_code) {
        // On, with the counter of the same number: for loop 1, bits 4 to 7 become 10. begin_loop()
        // writes the same into the registers, so the two must agree.
        loops.lctl = (loops.lctl & ~(15u << 4 * n)) | (8 | (n + 1)) << 4 * n;
        loops.starts[n] = next_address(at.place);
        // LRSE makes a loop of a single instruction, which begins and ends at the same address.
        // LRS uses the LE that was set before.
        loops.ends[n] = place < lrs_code ? loops.starts[n] : last(le_code, n);
    } else if (loops.control(n) != 0) {
        (place < le_code ? loops.starts : loops.ends)[n] = value & ~7u;
    }
    return loops;
}

// LS or LE as it was last, which is nearly always what it will be.
uint32_t C82PpCodeWriter::rely_on(uint8_t place, C82PpStop& at) {
    const uint32_t value = starts_and_ends_[place - ls_code];
    const size_t row = place < le_code ? offsetof(C82PpRegisters, ls) : offsetof(C82PpRegisters, le);
    // The value becomes part of the translation, so the code checks it each time. An outdated one
    // only costs an exit. This has to be written before the cycle's first effect.
    cmp(in_registers(row + 4 * loop_of(place)), value);
    jcc(Cond::NotEqual, exit_to(at, C82PpFrame::Steps));
    return value;
}

void C82PpCodeWriter::set_loop_register(uint8_t place, uint32_t value, const C82PpPlace& here) {
    // Three loops with four bits each.
    if (place == lctl_code) return mov(in_registers(offsetof(C82PpRegisters, lctl)), value & 0xFFF);
    const unsigned n = loop_of(place);
    if (n > 2) return;
    const auto set = [&](size_t row, uint32_t number) { mov(in_registers(row + 4 * n), number); };
    if (place >= ls_code) {
        // Keeps the remembered value up to date, so that a later rely_on() in this block expects
        // the new one.
        starts_and_ends_[place - ls_code] = value;
        return set(place < le_code ? offsetof(C82PpRegisters, ls) : offsetof(C82PpRegisters, le), value);
    }
    set(offsetof(C82PpRegisters, lc), value);
    // LC changes alone. LR, LRS and LRSE set both the counter and its reload value.
    if (place < lr_code) return;
    set(offsetof(C82PpRegisters, lr), value);
    begin_loop(place, here);
}

// What LRS and LRSE do beside the counter.
void C82PpCodeWriter::begin_loop(uint8_t place, const C82PpPlace& here) {
    const unsigned n = loop_of(place);
    // LC and LR don't begin a loop, and there is no loop 3.
    if (place < lrse_code || n > 2) return;
    mov(in_registers(offsetof(C82PpRegisters, ls) + 4 * n), next_address(here));
    if (place < lrs_code) mov(in_registers(offsetof(C82PpRegisters, le) + 4 * n), next_address(here));
    const Mem<32> lctl = in_registers(offsetof(C82PpRegisters, lctl));
    and_(lctl, ~(15u << 4 * n));
    or_(lctl, (8 | (n + 1)) << 4 * n);
}

// --- Jumps

// False: always.
bool C82PpCodeWriter::write_jump(C82PpStop& at, const C82PpPlace& next, Links& links) {
    const C82PpPlace& here = at.place;
    const C82PpInstruction& i = *here.executing;
    if (gives_number(i)) {
        // Before the condition, because the addresses are needed whether the jump happens or not.
        write_addresses(*here.addressing);
        Label stays;
        if (i.condition != 0) jcc(!test_condition(i.condition), stays);
        write_known_jump(here, next, links);
        bind(stays);
        // If there is a condition, the caller goes on with the path that doesn't jump.
        return i.condition != 0;
    }
    const bool keeps_way_back =
        !writes(i, [](uint8_t place) { return place == iprs_code; });  // but for a call itself
    if (keeps_way_back && !disturbs_addresses(i, *here.addressing)) {
        SlowCycle& slow = slow_cycles_.emplace_back();
        if (write_jump_value(i, slow.begin)) {
            write_addresses(*here.addressing);
            bind(slow.back);
            slow.stop = &at;
            // Makes the slow path load ECX from the frame before it comes back, as the code below
            // expects the target there.
            slow.jumps = true;
            take_target(here);
            jump_to_ecx(here, next);
            return false;
        }
        slow_cycles_.pop_back();
    }
    // The general way: run_cycle() does everything, and the frame then says whether there was a
    // jump and where to.
    call_cycle(at);
    Label stays;
    cmp(in_frame(offsetof(C82PpFrame, jumps)), 0);
    jcc(Cond::Equal, stays);
    mov(ecx, in_frame(offsetof(C82PpFrame, target)));
    jump_to_ecx(here, next);
    bind(stays);
    return true;
}

// ECX becomes what pc will be.
void C82PpCodeWriter::take_target(const C82PpPlace& here) {
    const C82PpInstruction& i = *here.executing;
    // Only a write to pc is a call and remembers the way back. One to ipa is a plain jump.
    if (writes(i, [](uint8_t place) { return place == pc_code; }))
        mov(in_registers(offsetof(C82PpRegisters, iprs)), next_address(here));
    uint32_t kept = 3;  // of pc's flags
    for (unsigned n = 0; n < i.transfer_count; ++n)
        if (is_jump(i.transfers[n].data)) kept &= ~uint32_t{i.transfers[n].flags_of_jump};
    // Bit 2 is always cleared, and the kept flags come from the old pc. If both flags are kept,
    // target 0x2006 with an old pc of 0x1001 gives 0x2001.
    and_(ecx, ~(kept | 4));
    if ((here.pc & kept) != 0) or_(ecx, here.pc & kept);
}

void C82PpCodeWriter::write_known_jump(const C82PpPlace& here, C82PpPlace next, Links& links) {
    const C82PpInstruction& i = *here.executing;
    if (i.destination == pc_code) mov(in_registers(offsetof(C82PpRegisters, iprs)), next_address(here));
    // Like take_target(), but during translation, since the number is known. Its low three bits
    // don't count.
    next.pc = C82PpTranslator::switched((i.number & ~7u) | (here.pc & 3), *next.addressing);
    go_to(next, links);
}

void C82PpCodeWriter::jump_to_ecx(const C82PpPlace& here, const C82PpPlace& next) {
    // Each such jump has a record of its own, with its own recent targets. Its address is part of
    // the code, so jumps_ must not move its elements.
    C82PpJump& jump = translator_.jumps_.emplace_back();
    jump.stop = {next, nullptr, &jump};
    jump.interrupts_let_in = here.pc & interrupts_let_in;
    // The target is only known when the code runs, so the code itself has to change this flag in
    // it.
    if (next.addressing->switches_interrupts) {
        and_(ecx, ~interrupts_let_in);
        if (next.addressing->lets_interrupts_in) or_(ecx, interrupts_let_in);
    }
    mov(rax, &jump);
    jmp(shared_.jump);
}

// --- Ways out

// False: translated code ends there, because an interrupt may have become due.
bool C82PpCodeWriter::pay(C82PpStop& next) {
    // Pays for the cycle that has just ended, so an exit from here goes on at `next`.
    sub(cycles_left, 1);
    if (next.place.addressing->lets_interrupts_in) {
        leave_at(next);
        return false;
    }
    // Uses the flags of the subtraction above. The count can be below 0, because a slow cycle may
    // cost several at once.
    jcc(Cond::LessEqual, exit_to(next));
    return true;
}

void C82PpCodeWriter::go_to(const C82PpPlace& next, Links& links) {
    C82PpStop& stop = stop_at(next);
    if (pay(stop)) link(stop, links);
}

void C82PpCodeWriter::link(C82PpStop& to, Links& links) {
    if (const uint8_t* const code = links.code_at(to.place)) {
        jmp(code);
        return;
    }
    // Until there is code for this place, the jump leaves with its stop in RAX. `links` gets the
    // jump, to send it to the code later.
    mov(rax, &to);
    links.send_later(to.place, jmp(shared_.leave[C82PpFrame::GoesOn]));
}

C82PpStop& C82PpCodeWriter::stop_at(const C82PpPlace& place) {
    // The code contains the stop's address, so it must stay where it is while other stops are
    // added.
    return translator_.stops_.emplace_back(C82PpStop{place});
}

Label& C82PpCodeWriter::exit_to(C82PpStop& stop, C82PpFrame::Why why) {
    // write_block() binds these labels at its end, so the usual path only contains a jump that
    // isn't taken.
    return exits_.emplace_back(Exit{{}, &stop, why}).label;
}

void C82PpCodeWriter::leave_at(C82PpStop& stop, C82PpFrame::Why why) {
    mov(rax, &stop);
    jmp(shared_.leave[why]);
}

}  // namespace ivra
