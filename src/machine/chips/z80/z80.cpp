/*
 * Each step first accepts a waiting interrupt, then runs one instruction, and returns the T-states
 * of both. NMI goes before INT; it clears only `iff1`, while INT clears `iff2` as well.
 */
#include "machine/chips/z80/z80.h"

namespace ivra {

void Z80Core::reset() {
    regs.af = regs.ix = regs.iy = regs.sp = 0xFFFF;
    regs.pc = regs.wz = 0;
    regs.i = regs.r = 0;
    regs.iff1 = regs.iff2 = false;
    regs.interrupt_mode = 0;
    regs.halted = regs.nmi_pending = regs.after_ei = regs.after_ld_a_ir = false;
    regs.q = regs.previous_q = 0;
}

uint32_t Z80Core::step() {
    cycles_ = 0;
    if (regs.nmi_pending) {
        accept_nmi();
    } else if (regs.int_line && regs.iff1 && !regs.after_ei) {
        accept_int();
    }

    instruction_address_ = regs.pc;
    // These flags describe the previous instruction. They are cleared after the interrupt code has
    // read them and before the next instruction can set them.
    regs.after_ei = regs.after_ld_a_ir = false;
    if (regs.halted) {
        // The byte is dropped and PC stays, so this repeats until an interrupt or a reset clears
        // `halted`.
        read(regs.pc);
        count_fetch();
        return cycles_ + 4;
    }
    begin_instruction();
    execute(fetch_opcode());
    return cycles_;
}

// --- Interrupts

void Z80Core::accept_nmi() {
    regs.nmi_pending = false;
    regs.halted = regs.iff1 = false;
    count_fetch();
    push(regs.pc);
    regs.pc = regs.wz = 0x0066;
    spend(11);
    clear_pv_after_ld_a_ir();
}

void Z80Core::accept_int() {
    instruction_address_ = regs.pc;
    regs.halted = regs.iff1 = regs.iff2 = false;
    count_fetch();
    const uint8_t vector = bus_.acknowledge();
    switch (regs.interrupt_mode) {
        case 1:
            push(regs.pc);
            regs.pc = regs.wz = 0x0038;
            spend(13);
            break;
        case 2:
            push(regs.pc);
            regs.pc = regs.wz = read_word(static_cast<uint16_t>(regs.i << 8 | vector));
            spend(19);
            break;
        default:  // the device puts an instruction on the bus
            begin_instruction();
            execute(vector);
            // With RST 38h (0xFF) on the bus, this gives 11 + 2 = 13 cycles, as in mode 1.
            spend(2);
            break;
    }
    clear_pv_after_ld_a_ir();
}

// --- The trace

void Z80Core::trace_access(char kind, uint16_t address, uint8_t value) const {
    std::fprintf(trace, "z80 %04x %c %04x 1 %02x\n", instruction_address_, kind, address, value);
}

}  // namespace ivra
