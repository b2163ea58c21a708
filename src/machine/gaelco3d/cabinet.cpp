/*
 * Connects the player's controls to the hardware that the main processor reads bit by bit.
 * begin_frame() takes over a frame's inputs. After that, set_output() clocks either the kick chips
 * or the analog converter, and analog_bits() returns the current bits of the one in use, which
 * depends on whether `kicks_` has a value.
 */
#include "machine/gaelco3d/cabinet.h"

#include "base/bytes.h"

namespace ivra::gaelco3d {

namespace {
constexpr unsigned clock_output = 5, load_output = 6;  // these also control analog_bits()
}  // namespace

Cabinet::Cabinet(const Game& game, const Kind& kind, std::span<const uint8_t> kick_program,
                 bool skips_idle_loops)
    : game_(game), kind_(kind), buttons_({.coin = {2, 0}, .test = kind.test, .service = kind.service}) {
    // The chips' constructor reads 1,024 bytes without a check of its own, so a shorter program is
    // rejected here. The cabinet then falls back to the analog converter.
    if (kind.has_kick_chips && KickChips::is_whole(kick_program))
        kicks_.emplace(kick_program, skips_idle_loops);
    for (const GameControl& control : game.controls) {
        Stick& stick = sticks_[control.player];
        if (control.ball == BallAxis::Side) stick.side = control.channel;
        if (control.ball == BallAxis::Forward) stick.forward = control.channel;
    }
}

// --- What the player does

void Cabinet::begin_frame(const CabinetInputs& inputs) {
    inputs_ = port_inputs(game_, inputs);
    buttons_.press(inputs, inputs_);
    measure_kicks(inputs);
    converter.inputs = inputs_.analog;
}

void Cabinet::measure_kicks(const CabinetInputs& inputs) {
    // Centres the raw value: 0 gives -1, 0x8000 gives 0 and 0xFFFF gives just under 1.
    const auto position = [&](uint8_t channel) {
        return static_cast<float>(inputs.analog[channel] - 0x8000) / 0x8000;
    };
    for (unsigned player = 0; player < sticks_.size(); ++player) {
        Stick& stick = sticks_[player];
        if (!stick.side || !stick.forward) continue;
        const auto& sensors = stick.kick.step(position(*stick.side), position(*stick.forward));
        if (kicks_) kicks_->set_sensors(player, sensors);
    }
}

// --- What the program does

void Cabinet::run_until(uint64_t time) {
    if (kicks_) kicks_->run_until(time);
}

uint8_t Cabinet::analog_bits() const {
    const unsigned lines = kicks_ ? 2 : kind_.analog_channels;
    // With two lines this is 0xC, so bits 2 and 3 read as 1 whatever the converter holds there.
    const unsigned missing = 0xF & ~0U << lines;
    return static_cast<uint8_t>(missing | (kicks_ ? kicks_->data() : converter.data()));
}

void Cabinet::set_output(unsigned number, bool on) {
    const auto mask = static_cast<uint8_t>(0x80 >> number);
    // This needs the old state, so it has to come before `outputs_` changes. Switching off an
    // output that is already off is not an edge.
    const bool falls = !on && outputs_ & mask;
    outputs_ = static_cast<uint8_t>(on ? outputs_ | mask : outputs_ & ~mask);
    // The kick chips get both levels of the clock line, but the converter reacts only to falling
    // edges.
    if (kicks_) {
        if (number == clock_output) kicks_->set_clock(on);
    } else if (falls) {
        if (number == clock_output) converter.next_bits();
        if (number == load_output) converter.start();
    }
}

}  // namespace ivra::gaelco3d
