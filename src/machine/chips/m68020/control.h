// Instructions that decide what runs next: branches, calls, traps, and the status register.
#pragma once

#include <cstdint>

#include "machine/chips/m68020/moves.h"
#include "machine/chips/m68k/control.h"

namespace ivra::m68020 {

// --- Exceptions

// Raises an exception instead of running the instruction, whose address becomes the return address.
template <unsigned vector>
void refuse(M68020Core& cpu, uint16_t) {
    cpu.exception(vector, cpu.instruction_address());
}
// Raises an exception after running the instruction. The handler returns to the next instruction.
inline void trap_after(M68020Core& cpu, unsigned vector) {
    cpu.exception(vector, cpu.regs.pc, M68020Core::Frame::WithInstruction);
}

template <M68020Instruction::Function instruction>
void privileged(M68020Core& cpu, uint16_t opcode) {
    if (cpu.supervisor())
        instruction(cpu, opcode);
    else
        refuse<vector_privilege>(cpu, opcode);
}

inline void trap(M68020Core& cpu, uint16_t opcode) {
    cpu.exception(vector_trap + (opcode & 15), cpu.regs.pc);
}
inline void trapv(M68020Core& cpu, uint16_t) {
    if (cpu.ccr() & flag_v) trap_after(cpu, vector_trapv);
}

// --- Branches

// The distance is the opcode's low byte. If this byte is 0, the distance is in the next word instead. If it
// is -1, the distance is in the next long.
inline uint32_t branch_target(M68020Core& cpu, uint16_t opcode) {
    const uint32_t base = cpu.regs.pc, distance = extend(static_cast<uint8_t>(opcode));
    if (distance == 0) return base + extend(cpu.fetch());
    return base + (distance == static_cast<uint32_t>(-1) ? immediate<uint32_t>(cpu) : distance);
}
inline void bra(M68020Core& cpu, uint16_t opcode) {
    cpu.regs.pc = branch_target(cpu, opcode);
}
inline void bcc(M68020Core& cpu, uint16_t opcode) {
    const uint32_t target = branch_target(cpu, opcode);
    if (condition_holds(opcode, cpu.ccr())) cpu.regs.pc = target;
}
inline void bsr(M68020Core& cpu, uint16_t opcode) {
    const uint32_t target = branch_target(cpu, opcode);
    cpu.push(cpu.regs.pc);
    cpu.regs.pc = target;
}
inline void dbcc(M68020Core& cpu, uint16_t opcode) {
    const uint32_t target = branch_target(cpu, 0);
    if (condition_holds(opcode, cpu.ccr())) return;
    uint32_t& d = cpu.regs.d(reg_y(opcode));
    const auto count = static_cast<uint16_t>(d - 1);
    set_low(d, count);
    if (count != 0xFFFF) cpu.regs.pc = target;
}
inline void scc(M68020Core& cpu, uint16_t opcode) {
    write_operand<uint8_t>(cpu, opcode, condition_holds(opcode, cpu.ccr()) ? 0xFF : 0);
}
// Skips the operand, which only the exception's handler reads.
template <unsigned operand_words>
void trapcc(M68020Core& cpu, uint16_t opcode) {
    cpu.regs.pc += 2 * operand_words;
    if (condition_holds(opcode, cpu.ccr())) trap_after(cpu, vector_trapv);
}

// --- Jumps and calls

inline void jmp(M68020Core& cpu, uint16_t opcode) {
    cpu.regs.pc = cpu.address_of(opcode, 4);
}
inline void jsr(M68020Core& cpu, uint16_t opcode) {
    const uint32_t target = cpu.address_of(opcode, 4);
    cpu.push(cpu.regs.pc);
    cpu.regs.pc = target;
}
inline void rts(M68020Core& cpu, uint16_t) {
    cpu.regs.pc = cpu.pop();
}
inline void rtd(M68020Core& cpu, uint16_t) {
    const uint32_t arguments = extend(cpu.fetch());
    cpu.regs.pc = cpu.pop();
    cpu.regs.sp() += arguments;
}
inline uint16_t pop_word(M68020Core& cpu) {
    cpu.regs.sp() += 2;
    return cpu.read<uint16_t>(cpu.regs.sp() - 2);
}
inline void rtr(M68020Core& cpu, uint16_t) {
    write_ccr(cpu, pop_word(cpu));
    cpu.regs.pc = cpu.pop();
}

// Returns how many bytes of a stack frame come after its format word.
constexpr unsigned further_bytes(unsigned format) {
    switch (format) {
        case 0x2: return 4;
        case 0x9: return 12;
        case 0xA: return 24;
        case 0xB: return 84;
        default: return 0;
    }
}
inline void rte(M68020Core& cpu, uint16_t) {
    constexpr unsigned frames_in_memory = 0x1000000 / 8;
    for (unsigned frame = 1;; ++frame) {
        const uint16_t sr = pop_word(cpu);
        const uint32_t return_address = cpu.pop();
        const unsigned format = pop_word(cpu) >> 12;
        cpu.regs.sp() += further_bytes(format);
        cpu.set_sr(sr);
        // A throwaway frame only restores SR. The real frame is on the stack that SR now selects.
        if (format == 1 && frame < frames_in_memory) continue;
        cpu.regs.pc = return_address;
        return;
    }
}

// --- Status

template <void (*write)(M68020Core&, uint16_t), auto operation>
void immediate_to_status(M68020Core& cpu, uint16_t) {
    write(cpu, operation(cpu.regs.sr, cpu.fetch(), 0).value);
}
template <void (*write)(M68020Core&, uint16_t)>
void move_to_status(M68020Core& cpu, uint16_t opcode) {
    write(cpu, read_operand<uint16_t>(cpu, opcode));
}
inline void move_from_sr(M68020Core& cpu, uint16_t opcode) {
    write_operand<uint16_t>(cpu, opcode, cpu.regs.sr);
}
inline void move_from_ccr(M68020Core& cpu, uint16_t opcode) {
    write_operand<uint16_t>(cpu, opcode, cpu.ccr());
}

inline void stop(M68020Core& cpu, uint16_t) {
    cpu.set_sr(cpu.fetch());
    cpu.regs.stopped = true;
}
inline void reset(M68020Core& cpu, uint16_t) {
    cpu.reset_board();
    cpu.spend(512);
}
inline void nop(M68020Core&, uint16_t) {}

// --- Control registers

// A register that MOVEC can access. `bits` is a mask of the bits that exist.
struct ControlRegister {
    uint16_t code;
    const char* name;
    uint32_t M68020Registers::*place;
    uint32_t bits = 0xFFFFFFFF;
};
inline constexpr ControlRegister control_registers[] = {
    {0x000, "SFC", &M68020Registers::sfc, 7},   {0x001, "DFC", &M68020Registers::dfc, 7},
    {0x002, "CACR", &M68020Registers::cacr, 3}, {0x800, "USP", &M68020Registers::usp},
    {0x801, "VBR", &M68020Registers::vbr},      {0x802, "CAAR", &M68020Registers::caar},
    {0x803, "MSP", &M68020Registers::msp},      {0x804, "ISP", &M68020Registers::isp},
};
// Null if the processor doesn't have the register.
constexpr const ControlRegister* control_register(uint16_t extension) {
    for (const ControlRegister& candidate : control_registers)
        if (candidate.code == (extension & 0x0FFF)) return &candidate;
    return nullptr;
}

// The current stack pointer is in A7, but MOVEC can also access it as ISP or MSP. A7 is therefore copied to
// saved_sp() first. After a write, A7 is loaded from saved_sp() again.
inline void movec(M68020Core& cpu, uint16_t opcode) {
    const uint16_t extension = cpu.fetch();
    const ControlRegister* control = control_register(extension);
    if (!control) return refuse<vector_illegal>(cpu, opcode);
    uint32_t &r = cpu.regs.r[extension >> 12], &place = cpu.regs.*control->place;
    cpu.regs.saved_sp() = cpu.regs.sp();
    if (opcode & 1) {
        place = r & control->bits;
        cpu.regs.sp() = cpu.regs.saved_sp();
    } else {
        r = place;
    }
}

}  // namespace ivra::m68020
