#include "machine/rollext/cabinet.h"

#include <cmath>

#include "base/bytes.h"
#include "machine/gaelco/rumble.h"

namespace ivra::rollext {

namespace {

// The bits that the program writes through write_lines(). Two control the analog converter, and four switch
// the cabinet's outputs.
constexpr unsigned converter_clock = 4, converter_off = 5;
constexpr unsigned output_lines[] = {0, 1, 2, 6};

}  // namespace

// --- What the player does

void Cabinet::begin_frame(const CabinetInputs& inputs) {
    inputs_ = port_inputs(game_, inputs);
    buttons_.press(inputs, inputs_);
    converter_.inputs = inputs_.analog;
}

uint8_t Cabinet::analog_bits() const {
    return bit(lines_, converter_off) ? 3 : converter_.data() & 3;
}

// --- What the program does

void Cabinet::write_lines(uint16_t lines) {
    const auto falls = [&](unsigned line) { return bit(lines_, line) && !bit(lines, line); };
    if (falls(converter_off)) converter_.start();
    if (!bit(lines, converter_off) && falls(converter_clock)) converter_.next_bits();
    lines_ = lines;
    show_outputs();
}

void Cabinet::show_outputs() {
    outputs_ = 0;
    for (unsigned number = 0; number < std::size(output_lines); ++number) {
        if (bit(lines_, output_lines[number])) outputs_ |= 0x80 >> number;
    }
}

// --- What the player feels

void Cabinet::end_frame(double jolt) {
    rumble_ = follow_rumble(rumble_, rumble_strength(std::abs(jolt) / 63.5));
}

std::optional<int> Cabinet::wheel_force() const {
    if (!game_.wheel_motor) return {};
    return -63 * wheel_ / 127;
}

std::optional<std::pair<uint16_t, uint16_t>> Cabinet::rumble() const {
    if (!game_.wheel_motor) return {};
    return std::pair(rumble_, rumble_);
}

}  // namespace ivra::rollext
