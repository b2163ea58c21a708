// The I/O board 837-13741 ("I/O CONTROL BD2"). Its program runs on a second MIE, which has 32 KB of RAM.
//
//   Ports 0, 1, 2, 6  switches for buttons and coins, which read 0 while closed
//   Ports 3, 4, 5     outputs 1 to 22, starting at bit 2 of port 3; an output is on while its bit is 0
//   Ports A0 to A3    a D71054, whose pulses interrupt the program
//   Port 90           bit 1 is the sense level that the main MIE reads from the line
#pragma once

#include <optional>
#include <span>
#include <vector>

#include "machine/hikaru/cabinet/d71054.h"
#include "machine/hikaru/cabinet/io_line_board.h"

namespace ivra::hikaru {

class Io837_13741 final : public IoLineBoard, private MieHost {
public:
    static constexpr size_t rom_bytes = 0x10000;

    // Copies `rom`.
    Io837_13741(std::span<const uint8_t> rom, const CabinetInputs& inputs, bool skips_idle_rounds);

    uint64_t now() const override { return cycles_ * Mie::cycle; }
    void set_now(uint64_t time) override { cycles_ = time / Mie::cycle; }
    std::array<uint8_t, 4> outputs() const override;

    template <class Visitor>
    void visit_state(Visitor& v) {
        v(mie_, ram_, timer_);
        visit_line(v);
    }

private:
    // Receives the bytes that this board's MIE sends to the main MIE.
    struct ChipLine final : MieLine {
        explicit ChipLine(Io837_13741& owner) : board(owner) {}
        void push(uint8_t byte, uint64_t time) override;
        Io837_13741& board;
    };

    void reset_chip() override;
    void run_chip(uint64_t until) override;
    void receive(uint8_t byte) override { mie_.receive_byte(byte); }
    void inputs_changed() override { mie_.inputs_changed(); }

    uint8_t port_read(unsigned port) override { return input_levels(port); }
    void port_write(unsigned, uint8_t) override {}
    uint8_t analog_read(unsigned channel) override { return analog(channel); }
    bool io_write(uint8_t port, uint8_t value) override;
    std::optional<uint8_t> jvs_status() override { return 0xFF; }
    void jvs_control(uint8_t value) override;

    uint64_t time_within_run() const { return now() + mie_.line_time(); }

    std::vector<uint8_t> rom_;
    std::array<uint8_t, Mie::shared_bytes> ram_{};
    Mie mie_{*this, rom_, ram_};
    ChipLine chip_line_{*this};
    D71054 timer_;
    uint64_t cycles_ = 0;  // at the start of the MIE's current run
};

}  // namespace ivra::hikaru
