/*
 * Runs the board's MIE and its timer against one cycle counter. run_chip() either hands over a
 * timer pulse that is due or runs the MIE up to the next one, and adds the cycles to `cycles_`
 * only after the run. Calls that the MIE makes during a run must therefore add its progress to
 * now().
 */
#include "machine/hikaru/cabinet/io_837_13741.h"

#include <algorithm>

#include "base/bytes.h"

namespace ivra::hikaru {

namespace {

using Wiring = IoBoardWiring;

// A port that reads a player's switches 15 to 8. Bit 0 is switch 15, and bit 7 is switch 8.
constexpr std::array<uint8_t, 8> start_and_buttons(unsigned player) {
    std::array<uint8_t, 8> port{};
    for (unsigned bit = 0; bit < 8; ++bit) port[bit] = Wiring::player(player, 15 - bit);
    return port;
}

constexpr std::array<uint8_t, 8> further_buttons() {
    std::array<uint8_t, 8> port{};
    // Example: bit 5 is switch 6 of player 1, from 5 / 4 = 1 and 7 - 5 % 4 = 6.
    for (unsigned bit = 0; bit < 8; ++bit) port[bit] = Wiring::player(bit / 4, 7 - bit % 4);
    return port;
}

constexpr uint64_t line_delay = 800'000;

constexpr Wiring wiring = {
    "837-13741",
    line_delay,
    {std::array<uint8_t, 8>{Wiring::none, Wiring::none, Wiring::on, Wiring::on, Wiring::coin(0),
                            Wiring::coin(1), Wiring::system(7), Wiring::system(6)},
     start_and_buttons(0), start_and_buttons(1), Wiring::unwired, Wiring::unwired, Wiring::unwired,
     further_buttons(), Wiring::unwired},
};

}  // namespace

Io837_13741::Io837_13741(std::span<const uint8_t> rom, const CabinetInputs& inputs, bool skips_idle_rounds)
    : IoLineBoard(wiring, inputs), rom_(rom.begin(), rom.end()) {
    mie_.set_line(&chip_line_);
    mie_.has_steady_inputs = true;
    mie_.skips_idle_rounds = skips_idle_rounds;
    reset();
}

void Io837_13741::reset_chip() {
    ram_ = {};
    mie_.reset();
    timer_ = {};
    cycles_ = 0;
}

void Io837_13741::run_chip(uint64_t until) {
    if (timer_.next_pulse() <= cycles_) {
        timer_.take_pulse(cycles_);
        mie_.raise_external_interrupt();
        return;
    }
    // Rounding up leaves at least one cycle to run for an `until` after now(). Rounding down could
    // ask for 0 cycles, and the loop in IoLineBoard::run() would not end.
    const uint64_t stop = std::min((until + Mie::cycle - 1) / Mie::cycle, timer_.next_pulse());
    cycles_ += mie_.run(static_cast<uint32_t>(stop - cycles_));
}

void Io837_13741::ChipLine::push(uint8_t byte, uint64_t time) {
    // send() expects the time of arrival, so the delay is added here.
    board.send(byte, board.now() + time + line_delay);
}

bool Io837_13741::io_write(uint8_t port, uint8_t value) {
    if ((port & 0xFC) != 0xA0) return false;
    timer_.write(port & 3, value, time_within_run() / Mie::cycle);
    return true;
}

void Io837_13741::jvs_control(uint8_t value) {
    set_line_level(value & 2, time_within_run());
}

std::array<uint8_t, 4> Io837_13741::outputs() const {
    uint32_t on = 0;
    for (unsigned output = 2; output < 24; ++output) {
        const unsigned port = 3 + output / 8;
        on = on << 1 | (mie_.is_output(port) && !bit(mie_.latch(port), output % 8));
    }
    std::array<uint8_t, 4> bytes;
    // The 22 bits fill the word from bit 31 down, so bit 2 of port 3 becomes bit 7 of the first
    // byte.
    store_be<uint32_t>(bytes.data(), on << 10);
    return bytes;
}

}  // namespace ivra::hikaru
