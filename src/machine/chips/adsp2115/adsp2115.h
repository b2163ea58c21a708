// Analog Devices ADSP-2115, without its timer. The board handles the transfers of the serial ports.
//
// A board creates a core with its Adsp2115Bus, puts the program into the core's memory, resets the core and
// runs it for some cycles. Each instruction takes one cycle. The board raises interrupts between two runs.
//
// The core can skip the program's idle loop. For this, the board sets `idle_address` to the loop's first
// instruction and overrides Adsp2115Bus::idle().
#pragma once

#include <array>
#include <cstdint>

#include "machine/chips/adsp2115/bus.h"
#include "machine/chips/adsp2115/registers.h"
#include "machine/chips/idle_loop.h"

namespace ivra {

// Interrupts in the order of their bits in IMASK, from the lowest to the highest priority. IRQ1 and IRQ0
// share the bits of serial port 1.
enum class Adsp2115Interrupt : uint8_t {
    Timer,
    Port1Receive,
    Port1Transmit,
    Port0Receive,
    Port0Transmit,
    Irq2,
};

class Adsp2115 {
public:
    static constexpr uint16_t no_address = 0xFFFF;

    explicit Adsp2115(Adsp2115Bus& bus) : bus_(bus) { reset(); }
    Adsp2115(const Adsp2115&) = delete;

    // --- What the board drives
    void pulse_interrupt(Adsp2115Interrupt source);  // the line stays active until the next run has started
    uint16_t idle_address = no_address;

    // --- adsp2115.cpp
    void reset();  // memory and data registers keep their values
    void run(uint64_t count);
    void end_run() { run_end_ = cycles_; }       // ends the run early; the bus may call this
    uint64_t cycles() const { return cycles_; }  // since construction

    template <class Visitor>
    void visit_state(Visitor& v) {  // 5616 bytes
        v(program, data, control, regs, cycles_);
    }

    static constexpr unsigned data_address = 0x3800, control_address = 0x3FE0;
    std::array<uint32_t, 0x400> program{};  // 24-bit words from address 0 on
    std::array<uint16_t, 0x200> data{};
    std::array<uint16_t, 32> control{};
    Adsp2115Registers regs{};

    // Registers are numbered as in move instructions: 4 groups of 16. Reading or writing some of them has
    // side effects.
    uint16_t read_register(unsigned group, unsigned number);
    void write_register(unsigned group, unsigned number, uint16_t value);

    // --- For instructions
    uint16_t read_data(uint16_t address) {
        return address - data_address < data.size() ? data[address - data_address] : read_device(address);
    }
    void write_data(uint16_t address, uint16_t value);
    uint32_t read_program(uint16_t address) {
        return address < program.size() ? program[address] : bus_.read_program(address);
    }
    void write_program(uint16_t address, uint32_t value);

    // Starts the handler if an interrupt is due. Call this whenever an interrupt may have become due.
    void check_interrupts();
    void pop_status();

private:
    // --- adsp2115.cpp
    void step();
    void visit_idle_loop();
    void take_interrupt(unsigned number);
    uint16_t read_device(uint16_t address);
    uint16_t read_special_register(unsigned number);  // a register of group 3
    void write_special_register(unsigned number, uint16_t value);

    Adsp2115Bus& bus_;
    uint64_t cycles_ = 0;
    uint64_t run_end_ = 0;
    IdleLoop idle_loop_;
};

}  // namespace ivra
