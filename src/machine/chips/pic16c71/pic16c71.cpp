#include "machine/chips/pic16c71/pic16c71.h"

#include <algorithm>

#include "machine/chips/pic16c71/control.h"
#include "machine/chips/pic16c71/instructions.h"

namespace ivra {

using namespace pic16c71;

void Pic16c71::reset() {
    const uint8_t levels = regs.port_b_inputs;
    regs = {};
    regs.port_b_inputs = levels;
    cycles_ = conversion_end_ = 0;
}

// --- Running

void Pic16c71::run_until(uint64_t time) {
    idle_loop_.forget();
    while (cycles_ < time) {
        if (regs.asleep) {
            run_asleep(time);
            continue;
        }
        if (regs.pc == idle_address) pass(idle_loop_.visit(cycles_, std::min(time, next_event())) - cycles_);
        step();
    }
}

inline void Pic16c71::step() {
    const uint16_t word = program_[regs.pc];
    regs.pc = (regs.pc + 1) & last_address();
    instruction_cycles_ = 1;
    pic16c71_functions[pic16c71_function_number(word)](*this, word);
    pass(instruction_cycles_);
    take_due_interrupt();
}

void Pic16c71::jump(unsigned address) {
    regs.pc = static_cast<uint16_t>(address & last_address());
    instruction_cycles_ = 2;
}

void Pic16c71::push_pc() {
    regs.stack[regs.stack_pointer] = regs.pc;
    regs.stack_pointer = (regs.stack_pointer + 1) % regs.stack.size();
}

uint16_t Pic16c71::pop_pc() {
    regs.stack_pointer = (regs.stack_pointer - 1u) % regs.stack.size();
    return regs.stack[regs.stack_pointer];
}

// Runs a whole delay loop in one step. A delay loop is a DECFSZ on a general register, followed by a GOTO
// back to the DECFSZ. Each round takes 3 cycles, and the last DECFSZ takes 2.
bool Pic16c71::skip_delay(uint16_t word, unsigned rounds) {
    const uint16_t next = program_[regs.pc];
    const unsigned own_address = (regs.pc - 1u) & last_address();
    if (!skips_delays || !bit(word, 7) || !names_general_register(word)) return false;
    if (pic16c71_functions[pic16c71_function_number(next)] != goto_ ||
        (target(regs, next) & last_address()) != own_address)
        return false;
    const uint64_t cycles = 3 * rounds + 2;
    if (regs.intcon & interrupts && next_event() < cycles_ + cycles) return false;
    store(word, 0);
    skip();
    instruction_cycles_ = cycles;
    return true;
}

// --- Sleep

void Pic16c71::sleep() {
    constexpr unsigned own_clock = 3;
    regs.status = (regs.status | status_to) & ~status_pd;
    regs.asleep = true;
    if (bits(regs.adcon0, 6, 2) != own_clock) stop_conversion();
}

void Pic16c71::run_asleep(uint64_t end) {
    if (due_interrupts() & ~timer_flag) {
        regs.asleep = false;
        take_due_interrupt();
    } else {
        pass(std::min(end, next_event()) - cycles_);
    }
}

// --- Interrupts

// Returns the interrupts that are enabled and requested. Bits 0 to 2 are the interrupts with flags in INTCON,
// and bit 3 is the converter.
unsigned Pic16c71::due_interrupts() const {
    const bool converted = regs.intcon & converter_enable && regs.adcon0 & converter_done;
    return (regs.intcon >> 3 & regs.intcon & 7) | (converted ? 8 : 0);
}

void Pic16c71::take_due_interrupt() {
    if (!(regs.intcon & interrupts) || due_interrupts() == 0) return;
    idle_loop_.forget();
    push_pc();
    regs.intcon &= ~interrupts;
    jump(4);
    pass(instruction_cycles_);
}

}  // namespace ivra
