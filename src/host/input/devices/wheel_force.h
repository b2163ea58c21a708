// The motor that turns a player's wheel.
#pragma once

#include <SDL3/SDL_joystick.h>

#include <cstdint>
#include <functional>
#include <memory>
#include <string>

namespace ivra {

class WheelMotor {
public:
    virtual ~WheelMotor() = default;       // lets go of the wheel
    virtual bool push(int16_t level) = 0;  // the force lasts until the next call; false if sending it failed
};
// Opens the motor of a wheel. Returns null if the wheel has no motor.
using OpenWheelMotor = std::function<std::unique_ptr<WheelMotor>(SDL_Joystick*)>;
std::unique_ptr<WheelMotor> open_wheel_motor(SDL_Joystick* wheel);

class WheelForce {
public:
    WheelForce(std::unique_ptr<WheelMotor> motor, const std::string& wheel);

    // `force` is between -1 and 1. If sending it fails, the next call tries again.
    void set(double force);

private:
    std::unique_ptr<WheelMotor> motor_;
    int16_t level_ = 0;  // the last level that was sent successfully
};

}  // namespace ivra
