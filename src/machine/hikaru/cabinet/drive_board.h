// The drive board 838-13366: a Z80 at 8 MHz whose program turns the steering wheel's motor.
//
//   Memory  0000-DFFF  ROM
//           E000-FFFF  RAM
//
//   Ports   10, 11  out: control words and time constants for timer channels 0 and 1
//           24-27   in: the next bit of the shift register, highest bit first
//           24, 27  out: loads the shift register with 00
//           25      out: loads the shift register with the wheel's position
//           26      out: loads the shift register with 80
//           28      in: the game's command
//           29      out: the board's status, which the game reads
//           2A      out: the motor's force, while port 2E holds FE
//           2E      out: the motor's mode
//
// The bits of a timer channel's control word:
//
//   0  set in every control word
//   1  stops the channel
//   2  the next value is the time constant, which starts the channel
//   5  channel 0 divides the clock by 256 instead of 16
//   6  channel 1 counts the pulses of channel 0, and causes a non-maskable interrupt after each full count
#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <vector>

#include "machine/chips/idle_loop_finder.h"
#include "machine/chips/z80/z80.h"

namespace ivra::hikaru {

// The motor force that a command asks for, from -63 to 63.
int force_of_command(uint8_t command);

class Drive838_13366 final : private Z80Bus {
public:
    static constexpr uint32_t clock = 8'000'000;  // Hz
    static constexpr size_t rom_bytes = 0x10000, state_bytes = 8264;

    Drive838_13366(std::span<const uint8_t> rom, bool skips_idle_rounds);  // copies `rom`

    void reset();
    void set_inputs(uint8_t command, uint8_t wheel);
    // May run slightly longer, to finish an instruction. The next run is then shorter.
    void run(uint64_t cycles);

    uint8_t status() const { return ports_.status; }
    int wheel_force() const;  // -63 to 63

    template <class Visitor>
    void visit_state(Visitor& v);  // `state_bytes` long

private:
    struct TimerChannel {
        uint8_t control = 0;
        uint8_t constant = 0;
        bool constant_follows = false;
        bool runs = false;

        unsigned count() const { return constant == 0 ? 256 : constant; }
        void write(uint8_t value);

        template <class Visitor>
        void visit_state(Visitor& v) {
            v(control, constant, constant_follows, runs);
        }
    };

    struct Ports {
        uint8_t command = 0xFF;
        uint8_t wheel = 0x80;
        uint8_t shift_register = 0, bits_left = 0;
        uint8_t motor_mode = 0xFF;
        uint8_t motor = 0x80;  // at rest
        uint8_t status = 0xFF;

        template <class Visitor>
        void visit_state(Visitor& v) {
            v(command, wheel, shift_register);
            v.range(bits_left, 0, 8);
            v(motor_mode, motor, status);
        }
    };

    uint8_t read(uint16_t address) override;
    void write(uint16_t address, uint8_t value) override;
    uint8_t io_read(uint16_t port) override;
    void io_write(uint16_t port, uint8_t value) override;
    uint8_t acknowledge() override { return 0xFF; }

    uint8_t shift();
    void load_shift_register(uint8_t value);
    void set_motor(uint8_t value);
    uint32_t timer_period() const;  // in cycles; 0: the timer causes no interrupts
    void pass(uint64_t cycles);
    void skip_idle_rounds();

    const std::vector<uint8_t> rom_;
    const bool skips_idle_rounds_;
    Z80Core z80_{*this};
    std::array<uint8_t, 0x2000> ram_{};
    std::array<TimerChannel, 2> timer_;
    Ports ports_;

    uint64_t time_ = 0;        // in cycles
    uint64_t run_end_ = 0;     // when the current or last run is due to end
    uint64_t next_pulse_ = 0;  // when the timer next causes an interrupt; 0: never
    IdleLoopFinder<Z80Registers> idle_loop_finder_;
};

template <class Visitor>
void Drive838_13366::visit_state(Visitor& v) {
    constexpr uint32_t longest_instruction = 5 * rom_bytes, longest_period = 1 << 24;
    auto ahead = static_cast<uint32_t>(time_ - run_end_);
    auto pulse_in = static_cast<uint32_t>(next_pulse_ == 0 ? 0 : next_pulse_ - time_);
    v(z80_, ram_, timer_, ports_);
    v.range(ahead, 0u, longest_instruction);
    v.range(pulse_in, 0u, longest_period);
    v.gap(11);
    if (!v.keeps()) return;
    time_ = ahead;
    run_end_ = 0;
    next_pulse_ = pulse_in == 0 ? 0 : time_ + pulse_in;
    idle_loop_finder_.disturb();
}

}  // namespace ivra::hikaru
