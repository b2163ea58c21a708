// The players' controls, which the main processor reads, and the cabinet's outputs, which the main processor
// switches on and off.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <span>

#include "library/game.h"
#include "machine/board.h"
#include "machine/gaelco/analog_converter.h"
#include "machine/gaelco/port_inputs.h"
#include "machine/gaelco3d/kick_chips.h"
#include "machine/gaelco3d/kind.h"

namespace ivra::gaelco3d {

class Cabinet {
public:
    Cabinet(const Game& game, const Kind& kind, std::span<const uint8_t> kick_program, bool skips_idle_loops);

    void begin_frame(const CabinetInputs& inputs);
    void run_until(uint64_t time);  // `time` is in cycles of the kick chips

    // --- For the main processor's registers
    // Call run_until() with the current time before analog_bits() and set_output().
    uint16_t switches(unsigned word) const { return inputs_.words[word]; }  // a closed switch is a 1
    // Four bits: the current bit of each analog channel, with channel 0 in bit 0. In a cabinet with kick
    // chips, bits 0 and 1 are the chips' data lines instead. Unused bits are 1.
    uint8_t analog_bits() const;
    void set_output(unsigned number, bool on);  // 0 to 7; outputs 5 and 6 also control analog_bits()

    std::span<const uint8_t> outputs() const { return {&outputs_, 1}; }  // output 0 is bit 7

    // --- For saved states, which store the outputs, the converter and the kick chips separately
    template <class Visitor>
    void visit_outputs(Visitor& v) {  // 1 byte; output 0 is bit 0
        uint8_t byte = output_byte(outputs(), 1);
        v(byte);
        outputs_ = output_byte({&byte, 1}, 1);
    }
    AnalogConverter converter;
    KickChips* kick_chips() { return kicks_ ? &*kicks_ : nullptr; }

private:
    struct Stick {
        std::optional<uint8_t> side, forward;  // channels of the stick's axes
        StickKick kick{};
    };

    void measure_kicks(const CabinetInputs& inputs);

    const Game& game_;
    const Kind& kind_;
    std::optional<KickChips> kicks_;
    std::array<Stick, 2> sticks_;  // one for each player

    FixedButtons buttons_;
    PortInputs inputs_;
    uint8_t outputs_ = 0;
};

}  // namespace ivra::gaelco3d
