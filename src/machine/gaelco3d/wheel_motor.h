// The motor that turns a driving cabinet's steering wheel. With a pad, the player feels rumble instead.
#pragma once

#include <cstdint>
#include <optional>
#include <utility>

#include "machine/gaelco3d/known_programs.h"
#include "machine/gaelco3d/ram.h"

namespace ivra::gaelco3d {

class WheelMotor {
public:
    explicit WheelMotor(std::optional<ForceVariables> variables) : variables_(variables) {}

    void reset() { *this = WheelMotor(variables_); }

    // Writes one byte of the motor's 16-bit force. `ram` must still contain the variables from which the
    // program computed the force.
    void write(bool low_byte, uint8_t value, const Ram& ram);

    void end_frame();
    int force() const;  // -63 to 63
    std::optional<std::pair<uint16_t, uint16_t>> rumble() const { return rumble_; }

private:
    uint16_t jolt();  // the rumble of a car that lands after a jump

    std::optional<ForceVariables> variables_;
    int16_t motor_ = 0;

    // Updated from the program's variables at each write to the motor.
    int16_t steady_force_ = 0;  // without the part that shakes the wheel
    bool on_ground_ = false;
    bool off_road_ = false;

    uint32_t air_frames_ = 0;
    bool left_off_road_ = false;                           // the car's latest jump began off the road
    std::optional<std::pair<uint16_t, uint16_t>> rumble_;  // the strengths of a pad's slow and fast motor
};

}  // namespace ivra::gaelco3d
