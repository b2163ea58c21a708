// Microchip PIC16C71. The watchdog, the timer's clock input and the pins' interrupts are not emulated.
//
// A board creates a core with the words of its program, puts levels on its pins and runs it up to a time,
// counted in instruction cycles. Between two runs it reads port B. A loop in which the program only waits for
// pins and timers can be skipped: the board sets `idle_address` to the loop's first instruction.
#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <span>

#include "machine/chips/idle_loop.h"
#include "machine/chips/pic16c71/registers.h"

namespace ivra {

class Pic16c71 {
public:
    static constexpr uint16_t no_address = 0xFFFF;

    // The board owns the words. Their number must be a power of two. After the last word, the program
    // continues with the first.
    explicit Pic16c71(std::span<const uint16_t> program) : program_(program) {}
    Pic16c71(const Pic16c71&) = delete;

    // --- What the board drives and reads
    std::array<uint8_t, 4> analog_inputs{};  // AN0 to AN3
    void set_port_b(uint8_t levels) { regs.port_b_inputs = levels; }
    uint8_t port_b() const {  // pins that are outputs have the program's level
        return static_cast<uint8_t>((regs.tris_b & regs.port_b_inputs) | (~regs.tris_b & regs.port_b));
    }
    uint16_t idle_address = no_address;

    // --- pic16c71.cpp
    void reset();                                // the pins keep their levels
    void run_until(uint64_t time);               // the last instruction may end later
    uint64_t cycles() const { return cycles_; }  // since the last reset

    template <class Visitor>
    void visit_state(Visitor& v);  // 128 bytes

    Pic16c71Registers regs{};
    bool skips_delays = true;  // a loop that only counts a register down is run in one step

    // --- For instructions. `word` is the instruction, which names a file register.
    uint8_t read_file(uint16_t word) const;
    void write_file(uint16_t word, uint8_t value);
    void store(uint16_t word, uint8_t value);  // in the register or in W, as the instruction says
    void store_keeping_flags(uint16_t word, uint8_t value);  // like store(), but never changes C, DC or Z
    // Sets Z if the value is 0, and clears it otherwise. Then calls store_keeping_flags().
    void store_result(uint16_t word, uint8_t value);

    void jump(unsigned address);
    void skip() { jump(regs.pc + 1u); }
    bool skip_delay(uint16_t word, unsigned rounds);  // false if the rounds have to be run
    void push_pc();
    uint16_t pop_pc();
    void sleep();

private:
    // --- pic16c71.cpp
    uint16_t last_address() const { return static_cast<uint16_t>(program_.size() - 1); }
    void step();
    void run_asleep(uint64_t end);
    unsigned due_interrupts() const;
    void take_due_interrupt();

    // --- file_registers.cpp
    uint8_t file_address(uint16_t word) const;
    bool names_general_register(uint16_t word) const;
    uint8_t read_special(uint8_t address) const;
    void write_special(uint8_t address, uint8_t value);

    // --- timer_and_converter.cpp
    void pass(uint64_t cycles);
    uint64_t next_event() const;  // when TMR0 overflows or the converter is done
    void start_or_stop_conversion(uint8_t adcon0_before);
    void stop_conversion();

    std::span<const uint16_t> program_;
    uint64_t cycles_ = 0;
    uint64_t conversion_end_ = 0;  // 0: no conversion is running
    uint64_t instruction_cycles_ = 0;
    IdleLoop idle_loop_;
};

template <class Visitor>
void Pic16c71::visit_state(Visitor& v) {
    v(cycles_, conversion_end_, regs);
    v.gap(37);
    regs.pc &= last_address();
    if (conversion_end_ != 0) conversion_end_ = std::max(conversion_end_, cycles_);
}

}  // namespace ivra
