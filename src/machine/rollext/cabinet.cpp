#include "machine/rollext/cabinet.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "base/bytes.h"

namespace ivra::rollext {

namespace {

constexpr PortBit coin = {3, 0}, test = {0, 3}, service = {0, 1};

// Lines that the program drives. Each but these two turns an output on.
constexpr unsigned converter_clock = 4, converter_off = 5;
constexpr unsigned output_lines[] = {0, 1, 2, 6};

}  // namespace

// --- What the player does

void Cabinet::begin_frame(const CabinetInputs& inputs) {
    constexpr uint16_t service_switch = 0x4000;
    constexpr uint32_t frames_of_a_coin = 6;
    inputs_ = port_inputs(game_, inputs);
    const auto close = [&](const PortBit& port) {
        inputs_.words[port.byte] |= static_cast<uint16_t>(1 << port.bit);
    };
    if (inputs.coins[0]) coin_frames_ = frames_of_a_coin;
    if (coin_frames_ != 0) {
        close(coin);
        --coin_frames_;
    }
    if (inputs.system & CabinetInputs::system_test) close(test);
    if (inputs.switches[0] & service_switch) close(service);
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

// A jolt is felt at once, and dies away.
void Cabinet::end_frame(double jolt) {
    const auto now = static_cast<uint32_t>(std::lround(65535 * std::min(std::abs(jolt) / 63.5, 1.0)));
    rumble_ = static_cast<uint16_t>(std::max(now, (3 * rumble_ + now) / 4));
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
