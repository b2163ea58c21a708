// 93C46: a serial EEPROM of 128 bytes, or 64 words by the level of a pin.
//
// Its board hands over the pins whenever one of them may have changed, reads data_out(), and tells how much
// time passes, in cycles of its own clock.
#pragma once

#include <algorithm>
#include <array>
#include <cstdint>

namespace ivra {

class Eeprom93c46 {
public:
    // A write keeps the chip busy for that long.
    explicit Eeprom93c46(uint32_t write_cycles) : write_cycles_(write_cycles) { bytes.fill(0xFF); }

    void set_pins(bool select, bool clock, bool data_in, bool words = false);
    bool data_out() const;  // also tells whether the chip is ready
    void pass(uint64_t cycles) { busy_ -= static_cast<uint32_t>(std::min<uint64_t>(busy_, cycles)); }

    template <class Visitor>
    void visit_state(Visitor& v) {  // 152 bytes
        v(bytes, busy_);
        v.gap(4);
        v(shift_);
        v.range(address_, 0, 127);
        v.range(phase_, Phase::Idle, Phase::Done);
        v(selected_, clock_);
        v.gap(1);
        v(words_, write_enabled_);
        v.range(bits_, 0, 15);
        v(writes_all_, data_out_);
        v.gap(3);
    }

    std::array<uint8_t, 128> bytes;  // of a word the high one first

private:
    enum class Phase : uint8_t { Idle, Selected, Command, Reading, Writing, Done };

    unsigned address_bits() const { return words_ ? 6 : 7; }
    unsigned cell_bits() const { return words_ ? 16 : 8; }
    void enter(Phase phase);
    void take_command_bit(bool bit);
    void run_extended_command(unsigned command);
    void give_bit();
    void take_data_bit(bool bit);
    void write(bool all, uint16_t value);  // refused while writing is not enabled

    uint32_t write_cycles_;
    uint32_t busy_ = 0;
    uint16_t shift_ = 0;
    uint16_t address_ = 0;
    Phase phase_ = Phase::Idle;
    bool selected_ = false;
    bool clock_ = false;
    bool words_ = false;
    bool write_enabled_ = false;
    uint8_t bits_ = 0;  // taken or given of what is being transferred
    bool writes_all_ = false;
    bool data_out_ = true;
};

}  // namespace ivra
