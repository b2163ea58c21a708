/*
 * Connects the chip's pins to the line, the inputs and the outputs that IoLineBoard manages. The
 * chip reports each port write to port_out(), which stores latch and direction, and the other
 * methods work from these stored values. For the line and the outputs, a pin pulls low only while
 * its direction bit is 1 and its latch bit is 0.
 */
#include "machine/hikaru/cabinet/io_837_13551.h"

namespace ivra::hikaru {

namespace {

using Wiring = IoBoardWiring;

constexpr std::array<uint8_t, 8> player_port(unsigned player) {
    std::array<uint8_t, 8> port{};
    constexpr unsigned switches[] = {15, 10, 11, 13, 12, 9, 8, 7};
    for (unsigned bit = 0; bit < 8; ++bit) port[bit] = Wiring::player(player, switches[bit]);
    return port;
}

// The player's switches that are not in player_port(), then a system switch and the coin slot.
constexpr std::array<uint8_t, 8> second_port(unsigned player) {
    std::array<uint8_t, 8> port{};
    constexpr unsigned switches[] = {6, 5, 4, 3, 14};
    for (unsigned bit = 0; bit < 5; ++bit) port[bit] = Wiring::player(player, switches[bit]);
    port[5] = Wiring::system(7 - player);
    port[6] = Wiring::coin(player);
    port[7] = Wiring::none;
    return port;
}

constexpr Wiring wiring = {
    "837-13551",
    680'000,
    {player_port(1), second_port(0), player_port(0), Wiring::unwired, second_port(1), Wiring::unwired,
     Wiring::unwired, Wiring::unwired},
};

}  // namespace

Io837_13551::Io837_13551(std::span<const uint8_t> rom, const CabinetInputs& inputs, bool skips_idle_rounds)
    : IoLineBoard(wiring, inputs), chip_(*this, rom) {
    chip_.skips_idle_rounds = skips_idle_rounds;
    // reset() calls the virtual reset_chip(), so it must run here and not in the base's
    // constructor, where that method is still pure.
    reset();
}

void Io837_13551::reset_chip() {
    // With all directions 0, pulls() is false for each pin, which means line driver off and
    // outputs off.
    latches_ = directions_ = {};
    chip_.reset();
}

void Io837_13551::port_out(unsigned port, uint8_t latch, uint8_t direction) {
    latches_[port] = latch;
    directions_[port] = direction;
    if (port == 3) set_line_level(pulls(3, 2), now());
}

void Io837_13551::serial_out(uint8_t byte) {
    if (pulls(3, 4)) send(byte, now());
}

uint8_t Io837_13551::analog_in(unsigned channel) {
    return analog(latches_[5] & 0x40 ? channel : channel + 4);
}

std::array<uint8_t, 4> Io837_13551::outputs() const {
    uint8_t on = 0;
    for (const unsigned port : {6, 7})
        for (const unsigned bit : {1, 2, 3}) on = static_cast<uint8_t>(on << 1 | pulls(port, bit));
    // The six bits move up by 2: bit 1 of port 6 lands in bit 7, and bit 3 of port 7 in bit 2.
    return {static_cast<uint8_t>(on << 2)};
}

}  // namespace ivra::hikaru
