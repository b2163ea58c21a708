// Toshiba TMP90PH44: a TLCS-90 with 16 KB of ROM, 512 bytes of RAM, ports, four timers, a watchdog, a serial
// port and an A/D converter.
//
// A board creates the chip with its program and calls run_until() to run it. When a byte arrives at the
// serial port, the board calls receive(). Time is counted in states (see `clock`).
#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <vector>

#include "machine/chips/idle_loop_finder.h"
#include "machine/chips/tlcs90/tlcs90.h"
#include "machine/chips/tmp90ph44/board.h"

namespace ivra {

class Tmp90ph44 : private Tlcs90Bus {
public:
    static constexpr size_t rom_bytes = 0x4000;
    static constexpr uint32_t clock = 7'372'800;  // states a second

    Tmp90ph44(Tmp90ph44Board& board, std::span<const uint8_t> rom);  // copies `rom`

    // --- tmp90ph44.cpp
    void reset();  // keeps RAM, and sets the time to 0
    void run_until(uint64_t time);
    uint64_t states() const { return states_; }
    void set_states(uint64_t time);  // call this after loading a saved state, which doesn't contain the time
    void receive(uint8_t byte);
    // Call this whenever an input of a port or of the converter changes.
    void inputs_changed() { idle_loop_finder_.disturb(); }
    bool skips_idle_rounds = true;
    uint64_t skipped_states() const { return skipped_states_; }

    template <class Visitor>
    void visit_state(Visitor& v) {
        v(core_, ram_, registers_, prescaler_, timers_, watchdog_, requests_);
        v(received_, receive_full_, receive_errors_, sending_);
        v.range(send_time_, -1, 640);
    }

private:
    // --- registers.cpp: memory and on-chip registers
    uint8_t read(uint16_t address) override;
    void write(uint16_t address, uint8_t value) override;
    uint8_t& reg(uint16_t address) { return registers_[address & 63]; }
    uint8_t reg(uint16_t address) const { return registers_[address & 63]; }
    uint8_t read_register(uint16_t address);
    void write_register(uint16_t address, uint8_t value);
    uint8_t direction(unsigned port) const;
    uint8_t read_port(unsigned port, uint8_t latch);
    void port_written(unsigned port);
    void run_timers(uint8_t control);

    // --- tmp90ph44.cpp
    void skip_idle_rounds(uint64_t end);
    uint16_t acknowledge(bool interrupts_enabled) override;

    // --- events.cpp: timers, watchdog and transmitter
    void catch_up();
    void count_timer(unsigned timer, uint64_t states);
    void finish_sending();
    uint32_t tick(unsigned timer) const;            // how many states one tick takes
    uint32_t ticks_to_match(unsigned timer) const;  // 1 to 256
    uint32_t watchdog_period() const;
    bool timer_runs(unsigned timer) const;
    uint64_t next_event() const;

    Tmp90ph44Board& board_;
    std::vector<uint8_t> rom_;
    Tlcs90Core core_{*this};
    std::array<uint8_t, 512> ram_{};
    std::array<uint8_t, 64> registers_{};

    uint64_t states_ = 0;
    uint64_t caught_up_ = 0;  // when timers, watchdog and transmitter were last updated
    uint64_t next_event_ = 0;

    uint64_t prescaler_ = 0;
    std::array<uint8_t, 4> timers_{};
    uint32_t watchdog_ = 0;
    uint32_t requests_ = 0;  // pending interrupts; Interrupt::request is the bit's number

    uint8_t received_ = 0;
    bool receive_full_ = false;
    uint8_t receive_errors_ = 0;
    uint8_t sending_ = 0;
    int32_t send_time_ = -1;  // time until the byte is sent, in states; -1: no byte is being sent

    IdleLoopFinder<Tlcs90Registers> idle_loop_finder_;
    uint64_t skipped_states_ = 0;
};

}  // namespace ivra
