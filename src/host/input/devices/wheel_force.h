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
    virtual bool push(int16_t level) = 0;  // lasts until the next call; false if the wheel did not take it
};
// Null if the wheel has no motor.
using OpenWheelMotor = std::function<std::unique_ptr<WheelMotor>(SDL_Joystick*)>;
std::unique_ptr<WheelMotor> open_wheel_motor(SDL_Joystick* wheel);

class WheelForce {
public:
    WheelForce(std::unique_ptr<WheelMotor> motor, const std::string& wheel);

    // -1 to 1. A force that the wheel did not take is sent again with the next call.
    void set(double force);

private:
    std::unique_ptr<WheelMotor> motor_;
    int16_t level_ = 0;  // the last one that the wheel took
};

}  // namespace ivra
