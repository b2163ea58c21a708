// Moves that the 68000 does differently from the 68020. m68k/moves.h contains the shared moves.
#pragma once

#include <cstdint>

#include "machine/chips/m68000/m68000.h"
#include "machine/chips/m68k/moves.h"

namespace ivra::m68000 {

using namespace m68k;

// --- MOVE

template <class T>
void move(M68000Core& cpu, uint16_t opcode) {
    // The source goes first, so its register change already counts for the destination: MOVE.W
    // (A0)+,(A0)+ copies from A0 to A0 + 2.
    const T value = read_operand<T>(cpu, opcode);
    const unsigned destination = move_destination(opcode);
    cpu.set_ccr(logic_flags(value, cpu.ccr()));
    switch (mode_of(destination)) {
        case DataRegister:
            set_low(cpu.regs.d(reg_x(opcode)), value);
            cpu.prefetch();
            break;
        case Decrement: {
            uint32_t& a = cpu.regs.a(reg_x(opcode));
            const uint32_t address = a - stride(reg_x(opcode), sizeof(T));
            // A byte or word moves the register before the write, a long only after it. At an odd
            // address, a word therefore leaves the register decremented, but a long leaves it
            // unchanged.
            if (sizeof(T) != 4) a = address;
            cpu.prefetch();
            cpu.write_low_word_first(address, value);
            a = address;
            break;
        }
        case Increment: {
            uint32_t& a = cpu.regs.a(reg_x(opcode));
            cpu.write(a, value);
            a += stride(reg_x(opcode), sizeof(T));
            cpu.prefetch();
            break;
        }
        case LongAbsolute: {
            const uint32_t high = cpu.fetch();
            // The low word is taken from `irc` without a fetch, so that the write can come before
            // the next word is read.
            const uint32_t address = high << 16 | cpu.regs.irc;
            // The next word is fetched before the write, or after the write if the source is in memory.
            if (!in_memory(opcode)) cpu.fetch();
            cpu.write(address, value);
            if (in_memory(opcode)) cpu.fetch();
            cpu.prefetch();
            break;
        }
        default:
            cpu.write(cpu.address_of(destination, sizeof(T)), value);
            cpu.prefetch();
            break;
    }
}

// --- The user stack pointer, and stack frames

inline void move_to_usp(M68000Core& cpu, uint16_t opcode) {
    // In supervisor mode, `other_sp` is the user stack pointer, because set_sr() swaps the two
    // when the mode changes.
    cpu.regs.other_sp = cpu.regs.a(reg_y(opcode));
    cpu.prefetch();
}
inline void move_from_usp(M68000Core& cpu, uint16_t opcode) {
    cpu.regs.a(reg_y(opcode)) = cpu.regs.other_sp;
    cpu.prefetch();
}

inline void link(M68000Core& cpu, uint16_t opcode) {
    const uint32_t size = extend(cpu.fetch()), value = cpu.regs.a(reg_y(opcode));
    cpu.push(value);
    cpu.regs.a(reg_y(opcode)) = cpu.regs.sp();
    // `size` is signed, and a negative one reserves space. With sp = 0x2000 and size = -8, the old
    // Ay is pushed at 0x1FFC, Ay becomes 0x1FFC, and sp ends at 0x1FF4.
    cpu.regs.sp() += size;
    cpu.prefetch();
}

}  // namespace ivra::m68000
