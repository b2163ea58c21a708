// 93C46: a serial EEPROM of 128 bytes. A pin selects whether the board accesses bytes or words. The 93C66 has
// 512 bytes.
//
// The board calls set_pins() whenever a pin may have changed, and reads data_out(). It also calls pass() with
// the number of cycles since the last call. pass() and `write_cycles` must count cycles of the same clock.
#pragma once

#include <algorithm>
#include <array>
#include <bit>
#include <cstddef>
#include <cstdint>

namespace ivra {

// Differences between chips of this type.
struct EepromQuirks {
    bool low_byte_first = false;         // each word's low byte comes first in `bytes`
    bool write_all_only_clears = false;  // a write to all cells can only clear bits
};

template <size_t size>
class SerialEeprom {
public:
    // `write_cycles`: how long a write keeps the chip busy.
    explicit SerialEeprom(uint32_t write_cycles, EepromQuirks quirks = {})
        : write_cycles_(write_cycles), quirks_(quirks) {
        bytes.fill(0xFF);
    }

    void set_pins(bool select, bool clock, bool data_in, bool words = false);
    // Returns the current data bit during a read. Before a command, returns true if the chip is ready.
    bool data_out() const;
    void pass(uint64_t cycles) { busy_ -= static_cast<uint32_t>(std::min<uint64_t>(busy_, cycles)); }
    uint32_t busy_cycles() const { return busy_; }  // until the chip is ready again

    // A saved state has `size` + 24 bytes. 8 of them are unused, and are left out if `with_gaps` is false.
    template <class Visitor>
    void visit_state(Visitor& v, bool with_gaps = true) {
        const auto gap = [&](size_t count) {
            if (with_gaps) v.gap(count);
        };
        v(bytes, busy_);
        gap(4);
        v(shift_);
        v.index(address_, size);
        v.range(phase_, Phase::Idle, Phase::Done);
        v(selected_, clock_);
        gap(1);
        v(words_, write_enabled_);
        v.range(bits_, 0, 15);
        v(writes_all_, data_out_);
        gap(3);
    }

    std::array<uint8_t, size> bytes;

private:
    enum class Phase : uint8_t { Idle, Selected, Command, Reading, Writing, Done };

    static constexpr unsigned byte_address_bits = std::bit_width(size - 1);
    unsigned address_bits() const { return byte_address_bits - (words_ ? 1 : 0); }
    unsigned cell_bits() const { return words_ ? 16 : 8; }
    void enter(Phase phase);
    void shift_in_command_bit(bool bit);
    void run_extended_command(unsigned command);
    void shift_out_bit();
    void shift_in_data_bit(bool bit);
    void write(bool all, uint16_t value);  // does nothing while writing is disabled
    uint16_t load_cell(unsigned cell) const;
    void store_cell(unsigned cell, uint16_t value);

    uint32_t write_cycles_;
    EepromQuirks quirks_;
    uint32_t busy_ = 0;
    uint16_t shift_ = 0;
    uint16_t address_ = 0;
    Phase phase_ = Phase::Idle;
    bool selected_ = false;
    bool clock_ = false;
    bool words_ = false;
    bool write_enabled_ = false;
    uint8_t bits_ = 0;  // how many bits of the command or cell have been transferred
    bool writes_all_ = false;
    bool data_out_ = true;
};

using Eeprom93c46 = SerialEeprom<128>;
using Eeprom93c66 = SerialEeprom<512>;
extern template class SerialEeprom<128>;
extern template class SerialEeprom<512>;

}  // namespace ivra
