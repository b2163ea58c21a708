// The µPD71054 counter chip of the I/O board 837-13741. It interrupts the board's MIE at regular intervals:
// counter 2 divides the pulses of counter 0. Other uses of the chip are not emulated.
#pragma once

#include <array>
#include <cstdint>

namespace ivra::hikaru {

class D71054 {
public:
    static constexpr uint64_t never = ~uint64_t{0};

    // Registers 0 to 2 are the counters, and register 3 is for control words. Times are in cycles of the
    // board.
    void write(unsigned number, uint8_t value, uint64_t now);
    uint64_t next_pulse() const { return next_pulse_; }
    void take_pulse(uint64_t now);

    template <class Visitor>
    void visit_state(Visitor& v) {  // 24 bytes
        v(counters_, refusal_logged_, next_pulse_);
    }

private:
    struct Counter {
        uint8_t mode = 0;
        uint16_t count = 0;
        bool high_byte_next = false;
        bool loaded = false;

        uint32_t period() const { return count == 0 ? 0x10000 : count; }

        template <class Visitor>
        void visit_state(Visitor& v) {
            v(mode, count, high_byte_next, loaded);
        }
    };

    void control(uint8_t word);
    void load(Counter& counter, uint8_t value);
    bool divides() const;
    uint64_t period() const { return uint64_t{counters_[0].period()} * counters_[2].period(); }
    void refuse();

    std::array<Counter, 3> counters_;
    bool refusal_logged_ = false;  // whether an unsupported setting was logged
    uint64_t next_pulse_ = never;
};

}  // namespace ivra::hikaru
