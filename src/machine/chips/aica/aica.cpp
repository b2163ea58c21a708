/*
 * Makes one stereo sample per call. The channels add to the sum and fill the sends, which the DSP
 * must have processed before its outputs join the sum. Output gains are cached, so
 * read_output_levels() must follow changes to their registers.
 */
#include "machine/chips/aica/aica.h"

#include <cassert>

namespace ivra {

using namespace aica;

Aica::Aica(std::span<uint8_t> wave_ram) : memory_{wave_ram.data(), 0} {
    assert(wave_ram.size() == ram_bytes);
    reset();
}

void Aica::reset() {
    regs_ = {};
    regs_[arm_reset] = 1;
    // The mask and the output gains derive from the registers, so the registers are set first.
    memory_.mask = regs_.ram_mask();
    channels_.reset();
    dsp_.reset();
    timer_countdowns_.fill(1);
    arm_interrupt_ = false;
    reports_ = 0;
    read_output_levels();
}

Stereo Aica::sample(Stereo external) {
    StereoSum sum;
    AicaDsp::Sends sends{};
    channels_.play(sum, sends);
    dsp_.run(sends, external);
    add_effects(sum, external);
    advance_timers();
    ++clock_;
    return master_volume(sum);
}

// --- The output: channels, effects and external inputs

void Aica::read_output_levels() {
    for (uint32_t i = 0; i < output_gains_.size(); ++i) {
        const uint16_t levels = regs_[output_levels + i * 4];
        output_gains_[i] = panned_gain(bits(levels, 8, 4), regs_.mono() ? 0 : bits(levels, 0, 5));
    }
}

void Aica::add_effects(StereoSum& sum, Stereo external) const {
    for (uint32_t i = 0; i < AicaDsp::outputs; ++i) sum.add(dsp_.output(i) * 16, output_gains_[i]);
    sum.add(external.left * 16, output_gains_[AicaDsp::outputs]);
    sum.add(external.right * 16, output_gains_[AicaDsp::outputs + 1]);
}

Stereo Aica::master_volume(const StereoSum& sum) const {
    // Two steps halve the volume. Level 15 gives value * 4 >> 6, which cancels the factor 16 from
    // add_effects(); level 14 gives 3/4 of that, level 13 half.
    const uint32_t steps = 15 - bits(regs_[master], 0, 4);
    const auto side = [&](int32_t value) {
        return limit_16(value * (4 - static_cast<int32_t>(steps % 2)) >> (steps / 2 + 6));
    };
    return {side(sum.left), side(sum.right)};
}

}  // namespace ivra
