// The I/O board 837-13551 with its own program, on a TMP90PH44.
//
//   Ports 0, 1, 2, 4  switches for buttons and coins, which read 0 while closed
//   Port 3  a 0 in bit 2 sets the line's sense level, and a 0 in bit 4 turns the line driver on
//   Port 5  bit 6 connects the analog inputs 0 to 3 to the converter, instead of inputs 4 to 7
//   Ports 6, 7  outputs 1 to 6 on bits 1 to 3 of each port; an output is on while its bit is 0
#pragma once

#include "machine/chips/tmp90ph44/tmp90ph44.h"
#include "machine/hikaru/cabinet/io_line_board.h"

namespace ivra::hikaru {

class Io837_13551 final : public IoLineBoard, private Tmp90ph44Board {
public:
    static constexpr size_t rom_bytes = Tmp90ph44::rom_bytes;

    Io837_13551(std::span<const uint8_t> rom, const CabinetInputs& inputs, bool skips_idle_rounds);

    uint64_t now() const override { return chip_.states() * state; }
    void set_now(uint64_t time) override { chip_.set_states(time / state); }
    std::array<uint8_t, 4> outputs() const override;

    template <class Visitor>
    void visit_state(Visitor& v) {
        v(chip_);
        visit_line(v);
        v(latches_, directions_);
    }

private:
    // The chip measures time in states, and the line measures time in line units (see io_line_board.h). This
    // is the number of line units in a state.
    static constexpr uint64_t state = Mie::line_clock / Tmp90ph44::clock;

    void reset_chip() override;
    void run_chip(uint64_t until) override { chip_.run_until((until + state - 1) / state); }
    void receive(uint8_t byte) override { chip_.receive(byte); }
    void inputs_changed() override { chip_.inputs_changed(); }

    uint8_t ext_read(uint16_t) override { return 0xFF; }
    void ext_write(uint16_t, uint8_t) override {}
    uint8_t port_in(unsigned port) override { return input_levels(port); }
    void port_out(unsigned port, uint8_t latch, uint8_t direction) override;
    uint8_t analog_in(unsigned channel) override;
    void serial_out(uint8_t byte) override;

    bool pulls(unsigned port, unsigned bit) const { return directions_[port] & ~latches_[port] & 1 << bit; }

    Tmp90ph44 chip_;
    std::array<uint8_t, 8> latches_{}, directions_{};
};

}  // namespace ivra::hikaru
