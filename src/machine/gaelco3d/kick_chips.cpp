/*
 * Runs the same program on both chips and connects their pins to the cabinet. The sensor values go
 * in through the analog inputs, and the results come out one bit at a time on port B, paced by the
 * clock line.
 */
#include "machine/gaelco3d/kick_chips.h"

#include "base/bytes.h"
#include "machine/gaelco3d/known_programs.h"

namespace ivra::gaelco3d {

namespace {

constexpr uint8_t clock_pin = 4, data_pin = 1;  // pins of port B

std::array<uint16_t, KickChips::program_words> words_of(std::span<const uint8_t> bytes) {
    std::array<uint16_t, KickChips::program_words> words;
    // A PIC16C71 instruction has 14 bits and is stored in two bytes, the low byte first. The mask
    // clears the two spare bits. The caller must have checked is_whole(), since this reads 1,024
    // bytes.
    for (size_t i = 0; i < words.size(); ++i) words[i] = load_le<uint16_t>(&bytes[2 * i]) & 0x3FFF;
    return words;
}

}  // namespace

KickChips::KickChips(std::span<const uint8_t> bytes, bool skips_idle_loops)
    : program(words_of(bytes)), chips{Pic16c71(program), Pic16c71(program)} {
    const auto loop = find_kick_loop(program);
    for (Pic16c71& chip : chips) {
        chip.reset();
        if (skips_idle_loops && loop) chip.idle_address = *loop;
    }
    // The clock starts low to agree with the cabinet's outputs, which start switched off.
    set_clock(false);
}

void KickChips::set_sensors(unsigned player, const StickKick::Sensors& sensors) {
    const auto [strength, left, right] = sensors;
    // Halves only the distance from the rest level: a strength of 20 above it becomes 10 above it.
    const int half = (strength - StickKick::rest) / 2 + StickKick::rest;
    chips[player].analog_inputs = {left, right, static_cast<uint8_t>(half)};
}

void KickChips::run_until(uint64_t time) {
    for (Pic16c71& chip : chips) chip.run_until(time);
}

void KickChips::set_clock(bool level) {
    // All pins except the clock are held high, so a low clock gives 0xEF.
    for (Pic16c71& chip : chips) chip.set_port_b(static_cast<uint8_t>(0xFF & ~(level ? 0 : 1 << clock_pin)));
}

uint8_t KickChips::data() const {
    return static_cast<uint8_t>(bit(chips[0].port_b(), data_pin) << 1 | bit(chips[1].port_b(), data_pin));
}

}  // namespace ivra::gaelco3d
