// Microchip PIC16C71. The watchdog, the timer's external clock and interrupts from pins are not emulated.
//
// To use it, create a core with a program, set the levels of its pins and call run_until(). All times are in
// instruction cycles. To skip a loop that only waits for pins or timers, set `idle_address` to the loop's
// first instruction.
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

    // The caller keeps `program` alive. Its size must be a power of two. At the end of the program, execution
    // wraps around to the start.
    explicit Pic16c71(std::span<const uint16_t> program) : program_(program) {}
    Pic16c71(const Pic16c71&) = delete;

    // --- For the board
    std::array<uint8_t, 4> analog_inputs{};  // AN0 to AN3
    void set_port_b(uint8_t levels) { regs.port_b_inputs = levels; }
    uint8_t port_b() const {  // output pins have the level that the program has written
        return static_cast<uint8_t>((regs.tris_b & regs.port_b_inputs) | (~regs.tris_b & regs.port_b));
    }
    uint16_t idle_address = no_address;

    // --- pic16c71.cpp
    void reset();                   // keeps the levels of the input pins
    void run_until(uint64_t time);  // may go past `time` to finish an instruction or a delay loop
    uint64_t cycles() const { return cycles_; }  // since the last reset

    template <class Visitor>
    void visit_state(Visitor& v);  // 128 bytes

    Pic16c71Registers regs{};
    bool skips_delays = true;  // run delay loops in one step

    // --- For instructions. `word` is the whole instruction, including the number of its file register.
    uint8_t read_file(uint16_t word) const;
    void write_file(uint16_t word, uint8_t value);
    void store(uint16_t word, uint8_t value);  // in W or in the file register, depending on bit 7 of `word`
    void store_keeping_flags(uint16_t word, uint8_t value);  // like store(), but never changes C, DC or Z
    // Sets Z if the value is 0, and clears it otherwise. Then calls store_keeping_flags().
    void store_result(uint16_t word, uint8_t value);

    void jump(unsigned address);
    void skip() { jump(regs.pc + 1u); }
    bool skip_delay(uint16_t word, unsigned rounds);  // false if the loop can't be skipped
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
    uint64_t next_event() const;  // when TMR0 next overflows or a conversion ends, whichever is first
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
