// Instructions that decide what runs next: branches, calls, traps, and the status register.
#pragma once

#include <cstdint>

#include "machine/chips/m68000/m68000.h"
#include "machine/chips/m68k/computations.h"
#include "machine/chips/m68k/control.h"

namespace ivra::m68000 {

using namespace m68k;

// --- Branches

// The distance is the opcode's low byte. If this byte is 0, the distance is in the next word instead.
inline uint32_t branch_target(M68000Core& cpu, uint16_t opcode) {
    // Before anything is fetched, pc - 2 is the word after the opcode, from which both forms
    // count. Opcode 0x60FE at 0x1000 has distance -2 and branches to 0x1002 - 2 = 0x1000, itself.
    // `irc` is only looked at here, so callers must call this before they fetch.
    const uint32_t distance = static_cast<int8_t>(opcode);
    return cpu.regs.pc - 2 + (distance != 0 ? distance : extend(cpu.regs.irc));
}
inline void bra(M68000Core& cpu, uint16_t opcode) {
    cpu.work(2);
    cpu.jump(branch_target(cpu, opcode));
}
inline void bcc(M68000Core& cpu, uint16_t opcode) {
    if (condition_holds(opcode, cpu.ccr())) return bra(cpu, opcode);
    cpu.work(4);
    // An unused word distance has to be skipped, or it would run as the next instruction.
    if ((opcode & 0xFF) == 0) cpu.fetch();
    cpu.prefetch();
}
inline void bsr(M68000Core& cpu, uint16_t opcode) {
    const uint32_t target = branch_target(cpu, opcode);
    cpu.work(2);
    // A word distance is still in `irc`, so pc already points behind it. BSR at 0x1000 has pc =
    // 0x1004 and pushes 0x1002 with a byte distance, but 0x1004 with a word.
    cpu.push(cpu.regs.pc - (opcode & 0xFF ? 2 : 0));
    cpu.jump(target);
}
inline void dbcc(M68000Core& cpu, uint16_t opcode) {
    cpu.work(2);
    if (condition_holds(opcode, cpu.ccr())) {
        cpu.work(2);
        cpu.fetch();
        cpu.prefetch();
        return;
    }
    uint32_t& d = cpu.regs.d(reg_y(opcode));
    // Only the low word counts. The loop ends when it goes from 0 to 0xFFFF, so a count of n
    // allows n + 1 passes.
    const auto count = static_cast<uint16_t>(d - 1);
    const uint32_t target = branch_target(cpu, 0), behind = cpu.regs.pc;
    // The fetch from the target comes before the register is written, so an odd target leaves the
    // count unchanged.
    cpu.regs.pc = target;
    cpu.fetch();
    set_low(d, count);
    if (count == 0xFFFF) {  // the loop ends, but the chip has already fetched from the target
        cpu.regs.pc = behind;
        cpu.fetch();
    }
    cpu.prefetch();
}
inline void scc(M68000Core& cpu, uint16_t opcode) {
    const bool holds = condition_holds(opcode, cpu.ccr());
    change_operand<uint8_t>(cpu, opcode, [&](uint8_t) {
        return Flagged<uint8_t>{static_cast<uint8_t>(holds ? 0xFF : 0), cpu.ccr()};
    });
    if (!in_memory(opcode) && holds) cpu.work(2);
}

// --- Jumps and calls

inline void jmp(M68000Core& cpu, uint16_t opcode) {
    cpu.jump(cpu.jump_target(opcode));
}
inline void jsr(M68000Core& cpu, uint16_t opcode) {
    // jump_target() has to run first: it moves pc past the extension words, so that pc - 2 is the
    // next instruction.
    const uint32_t target = cpu.jump_target(opcode), return_address = cpu.regs.pc - 2;
    cpu.regs.pc = target;
    // This fetch comes before the push, so an odd target is refused while the stack pointer still
    // has its old value.
    cpu.fetch();
    cpu.push(return_address);
    cpu.prefetch();
}
inline void rts(M68000Core& cpu, uint16_t) {
    cpu.jump(cpu.pop());
}

struct Frame {
    uint16_t sr;
    uint32_t pc;
};
inline Frame pop_frame(M68000Core& cpu) {
    const uint32_t sp = cpu.regs.sp();
    const uint32_t high = cpu.read<uint16_t>(sp + 2);
    const auto sr = cpu.read<uint16_t>(sp);
    const uint32_t pc = high << 16 | cpu.read<uint16_t>(sp + 4);
    cpu.regs.sp() = sp + 6;
    return {sr, pc};
}
inline void rtr(M68000Core& cpu, uint16_t) {
    const Frame frame = pop_frame(cpu);
    write_ccr(cpu, frame.sr);
    cpu.jump(frame.pc);
}
inline void rte(M68000Core& cpu, uint16_t) {
    const Frame frame = pop_frame(cpu);
    // This may switch to the user stack, so the frame must be popped before. The jump comes after,
    // so that it fetches with the new mode's function code.
    cpu.set_sr(frame.sr);
    cpu.jump(frame.pc);
}

// --- Traps

template <unsigned vector>
void refuse(M68000Core& cpu, uint16_t) {
    cpu.trap(vector, cpu.regs.instruction_address());
}
template <M68000Instruction::Function instruction>
void privileged(M68000Core& cpu, uint16_t opcode) {
    if (cpu.supervisor()) return instruction(cpu, opcode);
    cpu.trap(vector_privilege, cpu.regs.instruction_address());
}
inline void trap(M68000Core& cpu, uint16_t opcode) {
    cpu.trap(vector_trap + (opcode & 15), cpu.regs.pc - 2);
}
inline void trapv(M68000Core& cpu, uint16_t) {
    cpu.prefetch();
    if (cpu.ccr() & flag_v) cpu.exception(vector_trapv, cpu.regs.instruction_address());
}

// --- The status register

using StatusWrite = void (*)(M68000Core&, uint16_t value);

// The new mode may use different program memory, so the chip fetches the next words again.
template <StatusWrite write>
void move_to_status(M68000Core& cpu, uint16_t opcode) {
    const auto value = read_operand<uint16_t>(cpu, opcode);
    cpu.work(4);
    write(cpu, value);
    cpu.jump(cpu.regs.pc - 2);
}
template <StatusWrite write, Operation<uint16_t> operation>
void immediate_to_status(M68000Core& cpu, uint16_t) {
    const auto value = immediate<uint16_t>(cpu);
    cpu.work(8);
    // Only the value is used. The operation's own flags are dropped, since the value's low byte
    // already contains the new ones.
    write(cpu, operation(cpu.regs.sr, value, 0).value);
    cpu.jump(cpu.regs.pc - 2);
}
inline void move_from_sr(M68000Core& cpu, uint16_t opcode) {
    change_operand<uint16_t>(cpu, opcode, [&](uint16_t) {
        return Flagged<uint16_t>{cpu.regs.sr, cpu.ccr()};
    });
    if (!in_memory(opcode)) cpu.work(2);
}

// --- The processor itself

inline void nop(M68000Core& cpu, uint16_t) {
    cpu.prefetch();
}
inline void reset(M68000Core& cpu, uint16_t) {
    cpu.reset_board();
    cpu.work(128);
    cpu.prefetch();
}
// The processor waits without fetching anything. The next interrupt's handler returns to the instruction
// after STOP.
inline void stop(M68000Core& cpu, uint16_t) {
    cpu.set_sr(cpu.regs.irc);
    // Counts both words of STOP as fetched, so that instruction_address() gives the instruction
    // behind it. `ir` and `irc` are out of date now, but load_vector() refills both.
    cpu.regs.pc += 4;
    cpu.regs.stopped = true;
    cpu.work(4);
}

}  // namespace ivra::m68000
