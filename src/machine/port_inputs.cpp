/*
 * Turns the cabinet's switches and levers into the port words and analog bytes of one PortInputs.
 * For each control of the game, a closed switch sets its port bit, and a span rescales its axis.
 * Grounded ports are set last, whatever the player does.
 */
#include "machine/port_inputs.h"

#include <algorithm>
#include <cmath>

namespace ivra {

namespace {

bool is_closed(const CabinetInputs& cabinet, const JvsSwitch& jvs_switch) {
    return (cabinet.switches[jvs_switch.player] & jvs_switch.mask) != 0;
}

// A lever closes its port in every position that closes a switch.
bool is_closed(const CabinetInputs& cabinet, const GameControl& control) {
    return is_closed(cabinet, control.jvs_switch) ||
           std::ranges::any_of(control.positions, [&](const GearPosition& position) {
               return std::ranges::any_of(position.switches, [&](const JvsSwitch& jvs_switch) {
                   return is_closed(cabinet, jvs_switch);
               });
           });
}

// Maps 0 to 65535 linearly onto the span and rounds to the nearest step. With low 0x20 and high
// 0xE0, the middle value 32768 gives 0x80.
uint8_t between(const Span& span, uint16_t value) {
    return static_cast<uint8_t>(std::lround(span.low + (span.high - span.low) * (value / 65535.0)));
}

}  // namespace

PortInputs port_inputs(const Game& game, const CabinetInputs& cabinet) {
    PortInputs inputs;
    const auto close = [&](const PortBit& port) {
        inputs.words[port.byte] |= static_cast<uint16_t>(1U << port.bit);
    };
    for (const GameControl& control : game.controls) {
        if (control.port && is_closed(cabinet, control)) close(*control.port);
        if (control.span)
            inputs.analog[control.channel] = between(*control.span, cabinet.analog[control.channel]);
    }
    std::ranges::for_each(game.grounded_ports, close);
    return inputs;
}

}  // namespace ivra
