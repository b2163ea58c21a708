#include "machine/gaelco3d/wheel_motor.h"

#include <algorithm>
#include <cstdlib>

#include "machine/gaelco/rumble.h"

namespace ivra::gaelco3d {

namespace {
constexpr int strongest = 74;  // the strongest force that programs ask for
}  // namespace

void WheelMotor::write(bool low_byte, uint8_t value, const Ram& ram) {
    const auto word = static_cast<uint16_t>(motor_);
    motor_ = static_cast<int16_t>(low_byte ? (word & 0xFF00) | value : (word & 0x00FF) | value << 8);
    if (!variables_) return;
    const auto factor = [&](unsigned number) {
        return static_cast<int16_t>(ram.read<uint16_t>(variables_->factors[number]));
    };
    steady_force_ = static_cast<int16_t>(factor(0) * factor(1) >> 4);
    on_ground_ = ram.read<uint16_t>(variables_->on_ground) != 0;
    off_road_ = ram.read<uint8_t>(variables_->off_road) != 0;
}

int WheelMotor::force() const {
    return std::clamp(-63 * motor_ / strongest, -63, 63);
}

void WheelMotor::end_frame() {
    if (!variables_) return;
    const int shaking = std::abs(motor_ - std::clamp<int>(steady_force_, -128, 127)) - 5;
    const uint16_t wheel = rumble_strength(2.0 * std::max(shaking, 0) / strongest);
    const uint16_t car = jolt();
    const auto [slow, fast] = rumble_.value_or(std::pair<uint16_t, uint16_t>{0, 0});
    rumble_ = {follow_rumble(slow, off_road_ ? std::max(car, wheel) : car),
               follow_rumble(fast, off_road_ ? 0 : wheel)};
}

uint16_t WheelMotor::jolt() {
    if (!on_ground_) {
        if (air_frames_++ == 0) left_off_road_ = off_road_;
        return 0;
    }
    const uint32_t frames = std::exchange(air_frames_, 0);
    if (frames == 0) return 0;
    if (left_off_road_) return rumble_strength(0.7);
    return frames > 120 ? 0 : rumble_strength(frames / 60.0 + 0.4);
}

}  // namespace ivra::gaelco3d
