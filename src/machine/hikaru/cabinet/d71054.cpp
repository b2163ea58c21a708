/*
 * Keeps the counters' settings and works out when the next pulse is due. Control words set a
 * counter's mode, and two writes then load its count, low byte first. Once counters 0 and 2 are
 * both loaded in the right modes, next_pulse_ holds a time, and take_pulse() moves it on.
 */
#include "machine/hikaru/cabinet/d71054.h"

#include <cstdio>
#include <utility>

#include "base/bytes.h"

namespace ivra::hikaru {

namespace {
constexpr uint8_t rate_generator = 2, square_wave = 3;  // modes
}  // namespace

void D71054::write(unsigned number, uint8_t value, uint64_t now) {
    if (number == 3) return control(value);
    load(counters_[number], value);
    if (number != 1 && !counters_[number].high_byte_next && divides()) next_pulse_ = now + period();
}

void D71054::take_pulse(uint64_t now) {
    // Keeps to the original rhythm even if the pulse is taken late. With a period of 100, a pulse
    // due at 1000 and taken at 1250 is followed by one at 1300. `now` must not be before
    // next_pulse_.
    next_pulse_ = divides() ? now + period() - (now - next_pulse_) % period() : never;
}

void D71054::control(uint8_t word) {
    constexpr uint8_t read_back = 3, latch = 0, both_bytes = 3;
    const uint8_t number = word >> 6;
    const uint8_t access = bits(word, 4, 2);
    if (number == read_back || access == latch) return refuse();

    uint8_t mode = bits(word, 1, 3);
    // Modes 6 and 7 are other codes for modes 2 and 3. For example, the word 0xB6 sets counter 2
    // to mode 3 with both bytes.
    if (mode > 5) mode -= 4;
    const bool counts_decimal = word & 1;
    const bool is_wired = number == 1 || mode == (number == 0 ? rate_generator : square_wave);
    if (access != both_bytes || counts_decimal || !is_wired) refuse();

    counters_[number].mode = mode;
    counters_[number].high_byte_next = counters_[number].loaded = false;
    if (number != 1) next_pulse_ = never;
}

void D71054::load(Counter& counter, uint8_t value) {
    if (counter.high_byte_next) {
        counter.count = static_cast<uint16_t>((counter.count & 0x00FF) | value << 8);
        counter.loaded = true;
    } else {
        counter.count = static_cast<uint16_t>((counter.count & 0xFF00) | value);
    }
    counter.high_byte_next = !counter.high_byte_next;
}

bool D71054::divides() const {
    return counters_[0].loaded && counters_[0].mode == rate_generator && counters_[2].loaded &&
           counters_[2].mode == square_wave;
}

void D71054::refuse() {
    if (std::exchange(refusal_logged_, true)) return;
    std::fprintf(stderr, "ERROR: 837-13741: the D71054 set in a way that is not run\n");
}

}  // namespace ivra::hikaru
