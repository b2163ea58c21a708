#include "machine/chips/c82/pp_translator_code.h"

#include <cstddef>

namespace ivra {

using namespace jit;
using namespace c82_pp;

namespace {

// RBX is the registers, R15 the frame. R12 and R13 are the addresses of the executing instruction's
// transfers.
constexpr Gp64 frame = r15;
constexpr Gp32 cycles_left = ebp, flags = r14d, address1 = r12d, address2 = r13d;

constexpr uint32_t most_cycles = 64;  // of a block

Mem<32> in_frame(size_t offset) {
    return dword[frame + static_cast<int64_t>(offset)];
}
Mem<32> in_registers(size_t offset) {
    return dword[rbx + static_cast<int64_t>(offset)];
}
constexpr size_t addresses_at = offsetof(C82PpFrame, addresses);

// Cycles that change more than general registers and memory.
bool is_for_interpreter(const C82PpInstruction& i) {
    if (i.destination > nowhere) return true;
    for (unsigned n = 0; n < i.transfer_count; ++n) {
        if (i.transfers[n].does != C82PpTransfer::Does::Store && i.transfers[n].data > nowhere) return true;
    }
    if (!i.moves) return false;
    return place_to_write(i.parts.move.to) > nowhere || (!i.moves_part && i.parts.move.to == command_word);
}

}  // namespace

void C82PpCodeWriter::write_entry() {
    enter();
    mov(frame, argument3);
    mov(cycles_left, in_frame(offsetof(C82PpFrame, cycles_left)));
    mov(flags, in_frame(offsetof(C82PpFrame, flags)));
    mov(address1, in_frame(addresses_at));
    mov(address2, in_frame(addresses_at + 4));
    jmp(argument2);
}

void C82PpCodeWriter::write_leave() {
    mov(qword[frame + offsetof(C82PpFrame, stop)], rax);
    mov(in_frame(offsetof(C82PpFrame, cycles_left)), cycles_left);
    mov(in_frame(offsetof(C82PpFrame, flags)), flags);
    mov(in_frame(addresses_at), address1);
    mov(in_frame(addresses_at + 4), address2);
    leave();
}

void C82PpCodeWriter::write_exit(const C82PpPlace& place) {
    leave_at(stop_at(place, C82PpStop::Steps));
}

// --- A block

void C82PpCodeWriter::write_block(const C82PpPlace& begin, Links& links) {
    C82PpStop* at = &stop_at(begin);
    for (uint32_t cycle = 0; at && cycle < most_cycles; ++cycle) {
        if (cycle != 0 && links.code_at(at->place)) break;
        at->code = here();
        links.enter_at(at->place, at->code);
        at = write_cycle(*at, links);
    }
    if (at) link(at->place, links);
    for (LoopEnd& end : loop_ends_) {
        bind(end.label);
        if (pay(stop_at(end.start))) link(end.start, links);
    }
    for (Exit& exit : exits_) {
        bind(exit.label);
        leave_at(*exit.stop);
    }
}

C82PpStop* C82PpCodeWriter::write_cycle(C82PpStop& at, Links&) {
    const C82PpPlace& place = at.place;
    const uint8_t* const program = translator_.program_at(place.pc);
    if (!program || !place.addressing->is_legal || is_for_interpreter(*place.executing)) {
        leave_at(stop_at(place, C82PpStop::Steps));
        return nullptr;
    }
    mov(rcx, program);
    mov(rax, load_le<uint64_t>(program));
    cmp(qword[rcx], rax);
    jcc(Cond::NotEqual, exit_to(stop_at(place, C82PpStop::HasChanged)));

    mov(in_frame(offsetof(C82PpFrame, cycles_left)), cycles_left);
    mov(in_frame(offsetof(C82PpFrame, flags)), flags);
    mov(in_frame(addresses_at), address1);
    mov(in_frame(addresses_at + 4), address2);
    mov(argument1, frame);
    mov(argument2, &at);
    call(C82PpTranslator::run_cycle);
    mov(flags, in_frame(offsetof(C82PpFrame, flags)));
    mov(address1, in_frame(addresses_at));
    mov(address2, in_frame(addresses_at + 4));
    test(eax, eax);
    jcc(Cond::Sign, exit_to(at));
    sub(cycles_left, eax);
    return write_way_on(place, translator_.own(load_be<uint64_t>(program)));
}

C82PpStop* C82PpCodeWriter::write_way_on(const C82PpPlace& here, const C82PpInstruction& fetched) {
    C82PpPlace next{here.addressing,    &fetched, here.loops,
                    here.addressing_pc, here.pc,  C82PpTranslator::behind(here.pc)};
    if (!write_loop_ends(here, next)) return nullptr;
    next.pc = C82PpTranslator::switched(next.pc, fetched);
    C82PpStop& stop = stop_at(next);
    return pay(stop) ? &stop : nullptr;
}

// Of several that end here, the last one goes first. False: one that has no counter never does.
bool C82PpCodeWriter::write_loop_ends(const C82PpPlace& here, const C82PpPlace& next) {
    if (here.pc & no_loop_ends) return true;
    for (unsigned n = 3; n-- > 0;) {
        const uint32_t control = here.loops->lctl >> 4 * n & 15;
        if (control == 0 || ((here.loops->ends[n] ^ here.pc) & ~7u) != 0) continue;
        LoopEnd& end = loop_ends_.emplace_back(LoopEnd{{}, next});
        end.start.pc = C82PpTranslator::switched(here.loops->starts[n] | (here.pc & 3), *next.addressing);
        const uint32_t counter = (control & 7) - 1;
        if (counter > 2) {
            jmp(end.label);
            return false;
        }
        const size_t at = counter * 4;
        sub(in_registers(offsetof(C82PpRegisters, lc) + at), 1);
        jcc(Cond::NoCarry, end.label);
        mov(eax, in_registers(offsetof(C82PpRegisters, lr) + at));
        mov(in_registers(offsetof(C82PpRegisters, lc) + at), eax);
    }
    return true;
}

// --- Ways out

// False: translated code ends there, because an interrupt may have become due.
bool C82PpCodeWriter::pay(C82PpStop& next) {
    sub(cycles_left, 1);
    if (next.place.addressing->lets_interrupts_in) {
        leave_at(next);
        return false;
    }
    jcc(Cond::LessEqual, exit_to(next));
    return true;
}

void C82PpCodeWriter::link(const C82PpPlace& to, Links& links) {
    if (const uint8_t* const code = links.code_at(to)) {
        jmp(code);
        return;
    }
    mov(rax, &stop_at(to));
    links.send_later(to, jmp(translator_.leave_));
}

C82PpStop& C82PpCodeWriter::stop_at(const C82PpPlace& place, C82PpStop::Why why) {
    return translator_.stops_.emplace_back(C82PpStop{place, why});
}

Label& C82PpCodeWriter::exit_to(C82PpStop& stop) {
    return exits_.emplace_back(Exit{{}, &stop}).label;
}

void C82PpCodeWriter::leave_at(C82PpStop& stop) {
    mov(rax, &stop);
    jmp(translator_.leave_);
}

}  // namespace ivra
