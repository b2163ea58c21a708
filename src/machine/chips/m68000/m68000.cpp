/*
 * Runs the core step by step: a step waits, accepts an interrupt, or calls the function for the
 * opcode already in `ir`. Exceptions go through enter(), which pushes a six-byte frame, and
 * load_vector(), which refills the prefetched words from the handler. A refused access only
 * records a Fault with a copy of the registers and cycles, and the bus stays closed until
 * handle_fault() restores that copy and enters the address error. A second fault during this entry
 * halts the core until reset().
 */
#include "machine/chips/m68000/m68000.h"

#include <utility>

#include "machine/chips/m68k/control.h"

namespace ivra {

void M68000Core::reset() {
    regs.stopped = regs.halted = regs.nmi_pending = false;
    set_sr(0x2700);
    regs.sp() = read<uint32_t>(0);
    jump(read<uint32_t>(4));
    regs.halted = std::exchange(fault_, {}).has_value();
}

// --- Running

uint32_t M68000Core::step() {
    const uint64_t start = cycles;
    if (regs.halted) {
        cycles += 4;
    } else if (interrupt_due()) {
        interrupt();
        handle_fault();
    } else if (regs.stopped) {
        cycles += 4;
    } else {
        // Read before the instruction runs, because the instruction may change the trace bit
        // itself.
        const bool traced = regs.sr & m68000::sr_trace;
        if (execute() && traced && !regs.stopped) {
            trap(m68k::vector_trace, regs.instruction_address());
            handle_fault();
        }
    }
    return static_cast<uint32_t>(cycles - start);
}

bool M68000Core::execute() {
    // Kept because prefetch() overwrites `ir`, while an address error's frame still needs the
    // opcode.
    opcode_ = regs.ir;
    functions_[opcode_](*this, opcode_);
    return !handle_fault();
}

// --- Status and exceptions

void M68000Core::set_sr(uint16_t value) {
    value &= m68000::sr_bits;
    if ((value ^ regs.sr) & m68000::sr_supervisor) std::swap(regs.sp(), regs.other_sp);
    regs.sr = value;
}

void M68000Core::interrupt() {
    const unsigned level = accept_interrupt();
    work(6);
    const std::optional<uint8_t> vector = bus_.acknowledge(level);
    work(vector ? 4 : 8);
    enter(vector.value_or(m68k::vector_autovector + level), regs.instruction_address(),
          m68000::sr_supervisor | level << 8 | ccr());
}

void M68000Core::exception(unsigned vector, uint32_t return_address) {
    enter(vector, return_address, (regs.sr | m68000::sr_supervisor) & ~m68000::sr_trace);
}

void M68000Core::enter(unsigned vector, uint32_t return_address, uint16_t new_sr) {
    const uint16_t old_sr = regs.sr;
    // The supervisor stack must be selected before the pushes. sp itself moves only after all
    // three writes, so an address error among them leaves it unchanged.
    set_sr(new_sr);
    write<uint16_t>(regs.sp() - 2, return_address & 0xFFFF);
    write<uint16_t>(regs.sp() - 6, old_sr);
    write<uint16_t>(regs.sp() - 4, return_address >> 16);
    regs.sp() -= 6;
    load_vector(vector);
}

void M68000Core::load_vector(unsigned vector) {
    regs.pc = read<uint32_t>(4 * vector);
    fetch();
    work(2);
    prefetch();
}

// --- Address errors

void M68000Core::refuse(uint32_t address, Space space, bool write) {
    // Only the first fault counts. Later accesses of the same instruction also come here and must
    // not replace its copy of the registers.
    if (!fault_) fault_ = Fault{address, space, write, regs, cycles};
}

M68000Core::Fault M68000Core::undo_fault() {
    const Fault fault = *std::exchange(fault_, {});
    regs = fault.regs;
    cycles = fault.cycles;
    return fault;
}

void M68000Core::enter_address_error() {
    push_fault_frame(undo_fault());
    load_vector(m68k::vector_address_error);
    if (fault_) {
        undo_fault();
        regs.halted = true;
    }
}

void M68000Core::push_fault_frame(const Fault& fault) {
    const uint16_t old_sr = regs.sr;
    const uint32_t return_address = regs.instruction_address();
    const bool program = fault.space == Space::Program;
    // This needs the old mode, so it comes before set_sr(). A data read in user mode by opcode
    // 0x3010 gives 0x3000 | 0x10 | 1 = 0x3011.
    const unsigned status = (opcode_ & 0xFFE0) | (fault.write ? 0 : 0x10) | (program ? 0x08 : 0) |
                            static_cast<unsigned>(function_code(fault.space));
    set_sr((old_sr | m68000::sr_supervisor) & ~m68000::sr_trace);
    const uint32_t frame = regs.sp() - 14;
    work(4);
    write<uint16_t>(frame + 12, return_address & 0xFFFF);
    write<uint16_t>(frame + 8, old_sr);
    write<uint16_t>(frame + 10, return_address >> 16);
    write<uint16_t>(frame + 6, opcode_);
    write<uint16_t>(frame + 4, fault.address & 0xFFFF);
    write<uint16_t>(frame, status);
    write<uint16_t>(frame + 2, fault.address >> 16);
    regs.sp() = frame;
}

template class m68k::Processor<M68000Core>;

}  // namespace ivra
