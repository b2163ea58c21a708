/*
 * Turns one frame of the player's controls into port words and analog values. port_inputs() starts
 * from a fresh PortInputs on each call, with open switches and analog channels at 0x80, and
 * applies the game's own controls. FixedButtons::press() then adds the coin, test and service
 * switches to that result, so it has to run second.
 */
#include "machine/gaelco/port_inputs.h"

#include <algorithm>
#include <cmath>

namespace ivra {

namespace {

bool is_closed(const CabinetInputs& cabinet, const JvsSwitch& jvs_switch) {
    return (cabinet.switches[jvs_switch.player] & jvs_switch.mask) != 0;
}

// True if one of the control's switches is closed. A lever can have switches for each of its positions.
bool is_closed(const CabinetInputs& cabinet, const GameControl& control) {
    return is_closed(cabinet, control.jvs_switch) ||
           std::ranges::any_of(control.positions, [&](const GearPosition& position) {
               return std::ranges::any_of(position.switches, [&](const JvsSwitch& jvs_switch) {
                   return is_closed(cabinet, jvs_switch);
               });
           });
}

// Maps 0 to span.low and 65,535 to span.high. With a span of 0 to 255, the value 32,768 gives
// 127.502, which rounds to 128.
uint8_t between(const Span& span, uint16_t value) {
    return static_cast<uint8_t>(std::lround(span.low + (span.high - span.low) * (value / 65535.0)));
}

}  // namespace

PortInputs port_inputs(const Game& game, const CabinetInputs& cabinet) {
    PortInputs inputs;
    for (const GameControl& control : game.controls) {
        if (control.port && is_closed(cabinet, control)) inputs.close(*control.port);
        if (control.span)
            inputs.analog[control.channel] = between(*control.span, cabinet.analog[control.channel]);
    }
    for (const PortBit& port : game.grounded_ports) inputs.close(port);
    return inputs;
}

void FixedButtons::press(const CabinetInputs& cabinet, PortInputs& inputs) {
    constexpr uint16_t service = 0x4000;
    constexpr uint32_t frames_of_a_coin = 6;
    // The coin switch stays closed for six frames, this one included. Another coin during that
    // time restarts the count, so the switch doesn't open between the two.
    if (cabinet.coins[0]) coin_frames_ = frames_of_a_coin;
    if (coin_frames_ != 0) {
        inputs.close(ports_.coin);
        --coin_frames_;
    }
    if (cabinet.system & CabinetInputs::system_test) inputs.close(ports_.test);
    if (cabinet.switches[0] & service) inputs.close(ports_.service);
}

}  // namespace ivra
