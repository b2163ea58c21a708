#include "machine/chips/m68020/m68020.h"

#include "machine/chips/m68k/control.h"

namespace ivra {

using namespace m68020;

void M68020Core::reset() {
    set_sr(0x2700);
    regs.nmi_pending = regs.stopped = false;
    regs.vbr = regs.cacr = 0;
    regs.isp = regs.sp() = read<uint32_t>(0);
    regs.pc = read<uint32_t>(4);
}

uint32_t M68020Core::step() {
    const uint64_t start = cycles;
    if (interrupt_due()) {
        interrupt();
    } else if (regs.stopped) {
        cycles = std::max(start + 1, run_end_);  // nothing more happens in this run
        return static_cast<uint32_t>(cycles - start);
    }
    instruction_address_ = regs.pc;
    const uint16_t opcode = fetch();
    spend(2);
    functions_[opcode](*this, opcode);
    return static_cast<uint32_t>(cycles - start);
}

// --- Status and exceptions

void M68020Core::set_sr(uint16_t value) {
    regs.saved_sp() = regs.sp();
    regs.sr = value & sr_bits;
    regs.sp() = regs.saved_sp();
}

void M68020Core::push_frame(Frame frame, unsigned vector, uint32_t return_address, uint16_t sr) {
    regs.sp() -= 8;
    write<uint16_t>(regs.sp() + 6, static_cast<uint16_t>(frame) | 4 * vector);
    write<uint32_t>(regs.sp() + 2, return_address);
    write<uint16_t>(regs.sp(), sr);
}

void M68020Core::exception(unsigned vector, uint32_t return_address, Frame frame) {
    const uint16_t old_sr = regs.sr;
    set_sr((old_sr | sr_supervisor) & ~sr_trace);
    if (frame == Frame::WithInstruction) push(instruction_address_);
    push_frame(frame, vector, return_address, old_sr);
    regs.pc = read<uint32_t>(regs.vbr + 4 * vector);
    spend(20);
}

// The handler always runs on the interrupt stack. If SR's M bit is set, however, the return address is pushed
// onto the master stack. A throwaway frame on the interrupt stack then makes RTE switch to the master stack.
void M68020Core::interrupt() {
    const unsigned level = accept_interrupt();
    const unsigned vector = bus_.acknowledge(level).value_or(m68k::vector_autovector + level);
    const uint16_t old_sr = regs.sr;
    set_sr((old_sr & (sr_master | 0x1F)) | sr_supervisor | level << 8);
    push_frame(Frame::Short, vector, regs.pc, old_sr);
    if (regs.sr & sr_master) {
        set_sr(regs.sr & ~sr_master);
        push_frame(Frame::Throwaway, vector, regs.pc, old_sr | sr_supervisor);
    }
    regs.pc = read<uint32_t>(regs.vbr + 4 * vector);
    spend(26);
}

template class m68k::Processor<M68020Core>;

}  // namespace ivra
