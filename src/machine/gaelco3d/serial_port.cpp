// The serial port that sends the sound board's samples to the amplifiers.
#include <algorithm>

#include "base/bytes.h"
#include "machine/gaelco3d/sound_board.h"

namespace ivra::gaelco3d {

namespace {

// Control registers of the ADSP-2115, and their bits.
constexpr unsigned system_control = 31, port_on = 11;
constexpr unsigned port_buffer = 15, sends_buffer = 1;
constexpr unsigned clock_divider = 17;

}  // namespace

void SoundBoard::control_written(unsigned number, uint16_t value) {
    if ((number == system_control && !bit(value, port_on)) ||
        (number == port_buffer && !bit(value, sends_buffer)))
        port_.on = false;
}

void SoundBoard::autobuffer(unsigned port, uint16_t) {
    if (port == 1) start_port();
}

// The program itself has already sent the buffer's first word, so the I register points to the second.
void SoundBoard::start_port() {
    const auto& control = core_.control;
    Adsp2115Registers& regs = core_.regs;
    const uint16_t buffer = control[port_buffer];
    const unsigned i = bits<uint16_t>(buffer, 9, 3), m = (i & 4) | bits<uint16_t>(buffer, 7, 2);
    const auto step = static_cast<uint16_t>(regs.m[m]), length = static_cast<uint16_t>(regs.l[i]);
    port_.on = bit(control[system_control], port_on) && bit(buffer, sends_buffer) && step != 0 && length != 0;
    if (!port_.on) return;

    constexpr uint64_t cycles_a_word = 32;  // with a clock divider of 0
    const uint64_t period = (control[clock_divider] + uint64_t{1}) * length * cycles_a_word / step;
    port_.period = std::max<uint64_t>(period, 1);
    port_.due = core_.cycles() + port_.period;
    port_.i_register = static_cast<uint8_t>(i);
    port_.start = static_cast<uint16_t>(regs.i[i] - step);
    port_.step = step;
    port_.length = length;
    regs.i[i] = port_.start & adsp2115::address_bits;
    regs.set_base(i);
    core_.end_run();
}

void SoundBoard::send_buffer() {
    Adsp2115Registers& regs = core_.regs;
    int32_t& position = regs.i[port_.i_register];
    const auto sample = [&](unsigned number) {
        const uint32_t at = static_cast<uint32_t>(position) - Adsp2115::data_address + port_.step * number;
        return static_cast<int16_t>(at < core_.data.size() && !silent_ ? core_.data[at] : 0);
    };
    for (unsigned first = 0; first < 4 * port_.groups(); first += 4)
        send_group({sample(first), sample(first + 1), sample(first + 2), sample(first + 3)});

    if (position < port_.start) {
        position += port_.length;
    } else {
        core_.pulse_interrupt(Adsp2115Interrupt::Port1Transmit);
        position = port_.start;
    }
    position &= adsp2115::address_bits;
    regs.set_base(port_.i_register);
    port_.due += port_.period;
}

// Appends each channel's sample to main_, second_ or woofer_, depending on which output plays the channel. In
// main_ and second_, left and right samples alternate.
void SoundBoard::send_group(const std::array<int16_t, 4>& channels) {
    const auto& [c0, c1, c2, c3] = channels;
    if (has_woofer_) {
        main_.insert(main_.end(), {c3, c3});
        second_.insert(second_.end(), {c0, c1});
        woofer_.push_back(c2);
    } else {
        main_.insert(main_.end(), {c3, c0});
        second_.insert(second_.end(), {c1, c2});
    }
}

void SoundBoard::add_woofer() {
    for (size_t i = 0; i < woofer_.size(); ++i) {
        const int low = woofer_filter_.filter(woofer_[i]);
        for (int16_t* sample = &second_[2 * i]; sample != &second_[2 * i] + 2; ++sample)
            *sample = limit_16(*sample + low);
    }
}

bool SoundBoard::SerialPort::is_in_time(uint64_t now) const {
    constexpr unsigned fewest_cycles = 128;  // the shortest time for a group of samples
    return !on || (step != 0 && period != 0 && period / fewest_cycles >= groups() && due > now &&
                   due - now <= period);
}

}  // namespace ivra::gaelco3d
