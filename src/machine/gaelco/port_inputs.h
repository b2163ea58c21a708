// Converts a cabinet's controls to the input ports that Gaelco's boards read.
#pragma once

#include <array>
#include <cstdint>

#include "library/game.h"
#include "machine/frame_inputs.h"

namespace ivra {

struct PortInputs {
    std::array<uint16_t, 4> words{};  // a closed switch is a 1; "3.7" in the games list is bit 7 of word 3
    std::array<uint8_t, 4> analog = {0x80, 0x80, 0x80, 0x80};  // indexed by channel

    void close(const PortBit& port) { words[port.byte] |= static_cast<uint16_t>(1U << port.bit); }
};

// Converts the game's own controls. The games list says which bit of a port each control uses.
PortInputs port_inputs(const Game& game, const CabinetInputs& cabinet);

// The coin switch, the test button and the service button. Every cabinet has them, but each board reads them
// from different ports.
class FixedButtons {
public:
    struct Ports {
        PortBit coin, test, service;
    };
    explicit FixedButtons(const Ports& ports) : ports_(ports) {}

    void press(const CabinetInputs& cabinet, PortInputs& inputs);  // call this once per frame

private:
    const Ports ports_;
    uint32_t coin_frames_ = 0;  // frames until the coin switch opens again
};

}  // namespace ivra
