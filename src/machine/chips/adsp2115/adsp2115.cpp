/*
 * Executes a program one instruction word at a time: step() fetches the word at `pc`, moves `pc`
 * on and hands the word to a function from a table, which works on `regs` and can call back into
 * the register and memory methods here. Addresses outside the core's own arrays go to the bus.
 * Interrupts collect as bits in `lines` and `latches` until check_interrupts() turns one of them
 * into a handler call. That check has to follow a change that can make an interrupt due, as it
 * does after writes to IMASK, ICNTL and IFC.
 */
#include "machine/chips/adsp2115/adsp2115.h"

#include <algorithm>
#include <bit>

#include "machine/chips/adsp2115/control.h"
#include "machine/chips/adsp2115/instructions.h"

namespace ivra {

using namespace adsp2115;

namespace {
constexpr unsigned system_control = 31;
// A bit of the system control register. While it is 0, port 1's pins are the interrupt inputs IRQ0 and IRQ1.
constexpr unsigned port_1_enabled = 10;

constexpr uint8_t interrupt_bit(Adsp2115Interrupt source) {
    return static_cast<uint8_t>(1 << static_cast<unsigned>(source));
}
}  // namespace

void Adsp2115::reset() {
    for (unsigned number = 0; number < regs.i.size(); ++number) regs.set_base(number);
    regs.set_mstat(0);
    regs.pc_stack.clear();
    regs.count_stack.clear();
    regs.loop_stack.clear();
    regs.status_stack.clear();
    regs.pc = 0;
    // A 14-bit `pc` cannot equal this value, so step() sees no loop end until a loop begins.
    regs.loop_end = no_address;
    regs.loop_condition = 0;
    regs.status.imask = 0;
    regs.flag_in = false;
    regs.flags_out = 0;
    regs.idle = false;
    regs.lines = regs.latches = 0;
}

// --- Running

void Adsp2115::run(uint64_t count) {
    run_end_ = cycles_ + count;
    idle_loop_.forget();
    // The check must come before the lines are cleared, because it is what sees a level-triggered
    // request. A masked request of that kind is dropped here, while an edge-triggered one stays in
    // `latches`.
    check_interrupts();
    regs.lines = 0;
    while (cycles_ < run_end_ && !regs.idle) {
        if (regs.pc == idle_address) visit_idle_loop();
        step();
        ++cycles_;
    }
    // If the bus calls end_run() at cycle 100, the current instruction still completes and
    // `cycles_` becomes 101. The maximum keeps that extra cycle.
    cycles_ = std::max(cycles_, run_end_);  // time also passes while the core is idle
}

inline void Adsp2115::step() {
    const uint32_t word = read_program(regs.pc);
    // `pc` moves on before the instruction runs, so a jump can overwrite it and a call can push it
    // as the return address. At a loop's end, the condition is therefore tested with the flags
    // from before the last instruction.
    regs.pc = regs.pc == regs.loop_end ? end_round(regs) : (regs.pc + 1) & address_bits;
    // The upper 11 bits of the 24-bit word select the function.
    adsp2115_functions[bits(word, 13, 11)](*this, word);
}

void Adsp2115::visit_idle_loop() {
    if (bus_.idle())
        cycles_ = idle_loop_.visit(cycles_, run_end_);
    else
        idle_loop_.forget();
}

// --- Interrupts

void Adsp2115::pulse_interrupt(Adsp2115Interrupt source) {
    const uint8_t mask = interrupt_bit(source);
    // Only a rising edge is latched: a second pulse while the line is still active adds nothing.
    // The handler starts no earlier than the next check.
    regs.latches |= mask & ~regs.lines;
    regs.lines |= mask;
}

void Adsp2115::check_interrupts() {
    using enum Adsp2115Interrupt;
    // Level-triggered interrupts: IRQ0 to IRQ2, unless the program has made them edge-triggered.
    unsigned by_level = 0;
    if (!bit(regs.icntl, 2)) by_level |= interrupt_bit(Irq2);
    if (!bit(control[system_control], port_1_enabled)) {
        if (!bit(regs.icntl, 1)) by_level |= interrupt_bit(Port1Transmit);
        if (!bit(regs.icntl, 0)) by_level |= interrupt_bit(Port1Receive);
    }
    // Level-triggered sources count while their line is active, and all others count once latched.
    const unsigned asked = (regs.lines & by_level) | (regs.latches & ~by_level);
    const unsigned due = asked & regs.status.imask;
    // The highest bit wins: if bits 2 and 5 are due, bit_width() gives 6 and interrupt 5 is taken.
    // A latched loser waits for a later check.
    if (due != 0) take_interrupt(static_cast<unsigned>(std::bit_width(due)) - 1);
}

void Adsp2115::take_interrupt(unsigned number) {
    constexpr unsigned nesting = 4;
    // Clearing the latch makes one edge start the handler once.
    regs.latches &= ~(1 << number);
    idle_loop_.forget();
    regs.pc_stack.push(regs.pc);
    // The status is saved before IMASK is narrowed below, so pop_status() brings the old mask
    // back.
    regs.status_stack.push(regs.status);
    // Handlers are four words apart, with the most urgent first: interrupt 5 starts at 0x0004 and
    // interrupt 0 at 0x0018.
    regs.pc = static_cast<uint16_t>(0x0018 - 4 * number);
    regs.idle = false;
    // Keeps the bits above `number`. For interrupt 3, -2 << 3 is -16, which leaves bits 4 and 5.
    // Without nesting, the whole mask becomes 0.
    const int more_urgent = -2 << number;
    regs.status.imask &= bit(regs.icntl, nesting) ? more_urgent : 0;
}

void Adsp2115::pop_status() {
    const Adsp2115Registers::Status status = regs.status_stack.pop();
    regs.set_mstat(status.mstat);
    regs.status = status;
    // The restored mask may allow a waiting interrupt, whose handler then starts at once. Callers
    // must already have set `pc` to the return address, since it is pushed again.
    check_interrupts();
}

// --- Memory

uint16_t Adsp2115::read_device(uint16_t address) {
    if (address - control_address < control.size()) return control[address - control_address];
    return bus_.read_data(address);
}

void Adsp2115::write_data(uint16_t address, uint16_t value) {
    // The subtraction is unsigned, so an address below the area wraps to a large number and one
    // comparison checks both ends.
    if (address - data_address < data.size()) {
        data[address - data_address] = value;
    } else if (address - control_address < control.size()) {
        // Stored first, so the bus finds the new value in `control` when it is called.
        control[address - control_address] = value;
        bus_.control_written(address - control_address, value);
    } else {
        bus_.write_data(address, value);
    }
}

void Adsp2115::write_program(uint16_t address, uint32_t value) {
    if (address < program.size())
        program[address] = value;
    else
        bus_.write_program(address, value);
}

// --- Registers

uint16_t Adsp2115::read_register(unsigned group, unsigned number) {
    if (group == 0) return regs.bank.r[number];
    if (group == 3) return read_special_register(number);
    // Group 1 holds registers 0 to 3 of each kind and group 2 holds 4 to 7. Group 2, number 5 is
    // M5.
    const unsigned place = 4 * (group - 1) + number % 4;
    return static_cast<uint16_t>(number < 4 ? regs.i[place] : number < 8 ? regs.m[place] : regs.l[place]);
}

void Adsp2115::write_register(unsigned group, unsigned number, uint16_t value) {
    if (group == 0) return regs.bank.set(number, value);
    if (group == 3) return write_special_register(number, value);
    const unsigned place = 4 * (group - 1) + number % 4;
    switch (number / 4) {
        case 0:
            regs.i[place] = value & address_bits;
            regs.set_base(place);
            break;
        // M registers are signed: 0x3FFF is stored as -1.
        case 1: regs.m[place] = sign_extend(value, 14); break;
        case 2:
            regs.l[place] = value & address_bits;
            regs.set_base(place);
            break;
        default: break;
    }
}

uint16_t Adsp2115::read_special_register(unsigned number) {
    switch (number) {
        case reg_astat: return regs.status.astat;
        case reg_mstat: return regs.status.mstat;
        case reg_sstat: return regs.sstat();
        case reg_imask: return regs.status.imask;
        case reg_icntl: return regs.icntl;
        case reg_cntr: return regs.cntr;
        case reg_sb: return static_cast<uint16_t>(regs.bank.sb);
        case reg_px: return regs.px;
        case reg_rx0: return bus_.receive(0);
        case reg_rx1: return bus_.receive(1);
        case reg_pc_stack: return static_cast<uint16_t>(regs.pc_stack.pop());
        default: return 0;
    }
}

void Adsp2115::write_special_register(unsigned number, uint16_t value) {
    const auto address = static_cast<uint16_t>(value & address_bits);
    switch (number) {
        case reg_astat: regs.status.astat = static_cast<uint8_t>(value); break;
        case reg_mstat: regs.set_mstat(value & 0x7F); break;
        case reg_imask:
            regs.status.imask = value & 0x3F;
            check_interrupts();
            break;
        case reg_icntl:
            regs.icntl = value & 0x1F;
            check_interrupts();
            break;
        case reg_cntr:
            // Loading CNTR saves the outer loop's count, which count_round() restores when the
            // inner loop ends. A write to OWRCNTR replaces the count without saving it.
            regs.count_stack.push(regs.cntr);
            regs.cntr = address;
            break;
        case reg_sb: regs.bank.sb = static_cast<int8_t>(sign_extend(value, 5)); break;
        case reg_px: regs.px = static_cast<uint8_t>(value); break;
        case reg_tx0: bus_.autobuffer(0, value); break;
        case reg_tx1: bus_.autobuffer(1, value); break;
        case reg_ifc: {
            constexpr unsigned all_but_timer = 0x3E;
            regs.ifc = value;
            regs.latches &= ~(value & all_but_timer);
            // Bits 1 to 5 clear latches and bits 7 to 11 set them, so 0x0800 requests interrupt 5.
            // Setting comes second and wins if a value does both.
            regs.latches |= value >> 6 & all_but_timer;
            check_interrupts();
            break;
        }
        case reg_owrcntr: regs.cntr = address; break;
        case reg_pc_stack: regs.pc_stack.push(address); break;
        default: break;
    }
}

}  // namespace ivra
