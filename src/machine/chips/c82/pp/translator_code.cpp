/*
 * Writes the x86-64 code that runs the processor's program cycle by cycle, and the shared code
 * that enters and leaves it. write_block() follows the program from place to place: write_cycle()
 * writes one cycle and returns the stop where the next one begins, or null if the block ends
 * there. Slow cycles and conditional exits are collected on the way and written after the last
 * cycle, which keeps the usual path straight. Blocks contain the addresses of the shared code, so
 * that must be written first.
 */
#include "machine/chips/c82/pp/translator_code.h"

#include <cstddef>

namespace ivra {

using namespace jit;
using namespace c82_pp;

namespace {

// R15 points to the C82PpFrame. inline.h describes all other registers.
constexpr Gp64 frame = r15;
// Calls preserve these registers, so cycles_left doesn't have to be reloaded after run_cycle().
constexpr Gp32 cycles_left = ebp, address1 = r12d, address2 = r13d;

constexpr uint32_t most_cycles = 64;  // maximum length of a block

constexpr size_t addresses_at = offsetof(C82PpFrame, addresses);

}  // namespace

C82PpCodeWriter::C82PpCodeWriter(C82PpTranslator& translator)
    : C82PpInlineForms(translator.buffer_, translator.chip(), translator.pp()),
      translator_(translator),
      shared_(translator.shared_) {}

Mem<32> C82PpCodeWriter::in_frame(size_t offset) {
    return dword[frame + static_cast<int64_t>(offset)];
}
Mem<32> C82PpCodeWriter::in_registers(size_t offset) {
    return dword[rbx + static_cast<int64_t>(offset)];
}

// --- Shared code

void C82PpCodeWriter::write_entry() {
    enter();
    mov(frame, argument3);
    mov(cycles_left, in_frame(offsetof(C82PpFrame, cycles_left)));
    mov(flags, in_frame(offsetof(C82PpFrame, flags)));
    mov(address1, in_frame(addresses_at));
    mov(address2, in_frame(addresses_at + 4));
    jmp(argument2);
}

void C82PpCodeWriter::write_leave(C82PpFrame::Why why) {
    mov(qword[frame + offsetof(C82PpFrame, stop)], rax);
    mov(in_frame(offsetof(C82PpFrame, why)), static_cast<uint32_t>(why));
    mov(in_frame(offsetof(C82PpFrame, cycles_left)), cycles_left);
    mov(in_frame(offsetof(C82PpFrame, flags)), flags);
    store_addresses();
    leave();
}

// Stores both addresses with one 64-bit write, since one 64-bit read follows. After two 32-bit writes, this
// read would be slow.
void C82PpCodeWriter::store_addresses() {
    // Changes only RCX and RDX, because write_call_cycle() still needs the C82PpStop in RSI.
    // Addresses 0x10 and 0x20 become 0x0000002000000010.
    mov(ecx, address1);
    mov(edx, address2);
    shl(rdx, 32);
    or_(rdx, rcx);
    mov(qword[frame + addresses_at], rdx);
}

void C82PpCodeWriter::write_call_cycle() {
    constexpr int return_address = 8;
    sub(rsp, return_address);  // the stack is aligned again
    // run_cycle() calls leave(), which calculates the time and SR from these values, so they must
    // be in the frame before the call.
    mov(in_frame(offsetof(C82PpFrame, cycles_left)), cycles_left);
    mov(in_frame(offsetof(C82PpFrame, flags)), flags);
    store_addresses();
    mov(argument1, frame);
    call(C82PpTranslator::run_cycle);
    mov(flags, in_frame(offsetof(C82PpFrame, flags)));
    mov(address1, in_frame(addresses_at));
    mov(address2, in_frame(addresses_at + 4));
    add(rsp, return_address);
    Label stopped;
    test(eax, eax);
    jcc(Cond::Sign, stopped, Reach::Short);
    // This can make cycles_left negative; the next count_cycle() notices. With 5 cycles left and 7
    // extra ones, -2 remain, then -3 after counting, and run() sets the time to end + 3.
    sub(cycles_left, eax);
    ret();
    bind(stopped);
    // Drops the return address into the block, since the block doesn't continue. RAX holds no
    // C82PpStop here, but run() checks stops_ before it looks at frame_.stop.
    add(rsp, return_address);
    jmp(shared_.leave[C82PpFrame::EndOfCode]);
}

void C82PpCodeWriter::write_jump() {
    // RAX points to the jump and, at the same address, to its stop. So the leave code can store it
    // unchanged, and run() finds the target's pc there.
    static_assert(offsetof(C82PpJump, stop) == 0);
    const uint8_t* const leave = shared_.leave[C82PpFrame::EndOfCode];
    mov(dword[rax + offsetof(C82PpStop, place.pc)], ecx);
    sub(cycles_left, 1);
    jcc(Cond::LessEqual, leave);
    decltype(C82PpJump::lookup_cache)::write_jump(*this, ecx, rax, offsetof(C82PpJump, lookup_cache), leave);
}

void C82PpCodeWriter::write_exit(const C82PpPlace& place) {
    leave_at(stop_at(place));
}

// --- A block

void C82PpCodeWriter::write_block(const C82PpPlace& begin, Links& links) {
    const C82PpRegisters& regs = translator_.pp().regs;
    // These values are only guesses for later runs, so rely_on() also writes a comparison with the
    // register.
    for (unsigned n = 0; n < 3; ++n) starts_and_ends_[n] = regs.ls[n], starts_and_ends_[4 + n] = regs.le[n];
    C82PpStop* at = &stop_at(begin);
    for (uint32_t cycle = 0; at && cycle < most_cycles; ++cycle) {
        if (cycle != 0 && links.code_at(at->place)) break;
        at->code = here();
        // Entered before the cycle is written, so that a loop or jump back to this place can link
        // to it.
        links.enter_at(at->place, at->code);
        at = write_cycle(*at, links);
    }
    if (at) link(*at, links);
    for (SlowCycle& slow : slow_cycles_) {
        bind(slow.begin);
        call_cycle(*slow.stop);
        // The code at slow.back expects the target in ECX, just as the inline form leaves it.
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
    // Nothing has been written for this cycle yet, so the interpreter can run it from its
    // beginning.
    if (!program || !place.addressing->is_legal || is_for_interpreter(*place.executing)) {
        leave_at(at, C82PpFrame::Steps);
        return nullptr;
    }
    mov(rcx, program);
    // The comparison needs the bytes in x86 order, while decoding below needs the big-endian
    // instruction word.
    mov(rax, load_le<uint64_t>(program));
    cmp(qword[rcx], rax);
    jcc(Cond::NotEqual, exit_to(at, C82PpFrame::HasChanged));
    C82PpPlace next{place.addressing, &translator_.own(load_be<uint64_t>(program)),
                    place.loops,      place.addressing_pc,
                    place.pc,         pc_after(place.pc)};
    if (can_jump(*place.executing)) {
        if (!write_jump(at, next, links)) return nullptr;
    } else if (sets_up_loop(*place.executing)) {
        const std::optional<C82PpLoops> loops = write_loop_register(at);
        if (!loops) {
            leave_at(at, C82PpFrame::Steps);
            return nullptr;
        }
        next.loops = &translator_.own(*loops);
    } else {
        write_stages(at, *place.executing);
    }
    // A loop that starts again counts its cycle in go_to(), so count_cycle() below only serves the
    // way straight on.
    if (!write_loop_ends(place, next, links)) return nullptr;
    next.pc = next.addressing->switched(next.pc);
    C82PpStop& straight_on = stop_at(next);
    return count_cycle(straight_on) ? &straight_on : nullptr;
}

// Writes the execute stage and the address stage of a cycle.
void C82PpCodeWriter::write_stages(C82PpStop& at, const C82PpInstruction& executing) {
    const C82PpInstruction& addressing = *at.place.addressing;
    if (disturbs_addresses(executing, addressing)) return call_cycle(at);
    SlowCycle& slow = slow_cycles_.emplace_back();
    if (!write_execute(executing, slow.begin)) {
        // Without this, write_block() would also write a slow cycle that nothing jumps to. `slow`
        // is invalid from here on.
        slow_cycles_.pop_back();
        return call_cycle(at);
    }
    // Must follow the execute stage, which still uses the addresses that this replaces.
    write_addresses(addressing);
    bind(slow.back);
    slow.stop = &at;
}

void C82PpCodeWriter::call_cycle(C82PpStop& at) {
    mov(argument2, &at);
    call(shared_.cycle);
}

// --- Ways out

// Writes code that counts a cycle, and stops at `next` if no cycles remain. Returns false if the code always
// stops at `next`. After an EI instruction it always does, because an interrupt may be due.
bool C82PpCodeWriter::count_cycle(C82PpStop& next) {
    sub(cycles_left, 1);
    if (next.place.addressing->enables_interrupts) {
        leave_at(next);
        return false;
    }
    // Signed, since extra cycles may have taken the count below zero.
    jcc(Cond::LessEqual, exit_to(next));
    return true;
}

void C82PpCodeWriter::go_to(const C82PpPlace& next, Links& links) {
    C82PpStop& stop = stop_at(next);
    if (count_cycle(stop)) link(stop, links);
}

void C82PpCodeWriter::link(C82PpStop& to, Links& links) {
    if (const uint8_t* const code = links.code_at(to.place)) {
        jmp(code);
        return;
    }
    // The leave code takes the stop from RAX, so this must precede the jump, which goes there as
    // long as `to` has no code.
    mov(rax, &to);
    links.send_later(to.place, jmp(shared_.leave[C82PpFrame::EndOfCode]));
}

C82PpStop& C82PpCodeWriter::stop_at(const C82PpPlace& place) {
    // Translated code contains the stop's address. A deque never moves its elements when it grows,
    // so the address stays valid until write_shared() clears them.
    return translator_.stops_.emplace_back(C82PpStop{place});
}

Label& C82PpCodeWriter::exit_to(C82PpStop& stop, C82PpFrame::Why why) {
    return exits_.emplace_back(Exit{{}, &stop, why}).label;
}

void C82PpCodeWriter::leave_at(C82PpStop& stop, C82PpFrame::Why why) {
    mov(rax, &stop);
    jmp(shared_.leave[why]);
}

}  // namespace ivra
