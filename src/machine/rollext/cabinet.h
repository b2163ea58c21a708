// The players' controls as the TMS320C82 reads them, and the cabinet's outputs, which the program switches.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <utility>

#include "library/game.h"
#include "machine/gaelco/analog_converter.h"
#include "machine/gaelco/port_inputs.h"

namespace ivra::rollext {

class Cabinet {
public:
    explicit Cabinet(const Game& game) : game_(game) {}

    void begin_frame(const CabinetInputs& inputs);
    // `jolt` is how hard the game shakes its vehicle, usually from -63.5 to 63.5.
    void end_frame(double jolt);

    // --- The chip's ports
    uint16_t switches(unsigned word) const { return inputs_.words[word]; }  // a closed switch is a 1
    // The analog converter outputs each channel's value bit by bit. Bit 0 of the result is the current bit of
    // channel 0, and bit 1 is the current bit of channel 1. While the converter is off, the result is 3.
    uint8_t analog_bits() const;
    void write_lines(uint16_t lines);
    void write_wheel(uint16_t force) { wheel_ = static_cast<int8_t>(force); }

    // --- What the player sees and feels
    std::span<const uint8_t> outputs() const { return {&outputs_, 1}; }
    std::optional<int> wheel_force() const;
    int wheel_drive() const { return wheel_; }  // the force that the program wrote, from -128 to 127
    std::optional<std::pair<uint16_t, uint16_t>> rumble() const;

    template <class Visitor>
    void visit_state(Visitor& v) {
        v(lines_, wheel_);
        converter_.visit_shift_registers(v);
        converter_.visit_samples(v);
        if (v.keeps()) show_outputs();
    }

private:
    void show_outputs();

    const Game& game_;
    FixedButtons buttons_{{.coin = {3, 0}, .test = {0, 3}, .service = {0, 1}}};
    PortInputs inputs_;
    AnalogConverter converter_{0};

    uint16_t lines_ = 1 << 5;  // the converter is off
    int8_t wheel_ = 0;
    uint8_t outputs_ = 0;
    uint16_t rumble_ = 0;
};

}  // namespace ivra::rollext
