/*
 * Drives the force motor of a wheel through SDL's haptic functions. One constant effect is started
 * when the motor is opened and runs without end, and later calls only change its level. WheelForce
 * turns a force into a level and sends it only when it differs from the last one sent. Without a
 * motor, it does nothing.
 */
#include "host/input/devices/wheel_force.h"

#include <SDL3/SDL_error.h>
#include <SDL3/SDL_haptic.h>
#include <SDL3/SDL_init.h>

#include <algorithm>
#include <cmath>
#include <cstdio>

#include "base/log.h"

namespace ivra {

namespace {

// Turns the wheel with a constant force, which lasts until it is changed.
class SdlWheelMotor : public WheelMotor {
public:
    // Each step needs the one before. If one fails, runs_ stays false, and the destructor undoes
    // just the steps that succeeded. The joystick still belongs to the caller.
    explicit SdlWheelMotor(SDL_Joystick* wheel) {
        effect_.constant.type = SDL_HAPTIC_CONSTANT;
        effect_.constant.direction.type = SDL_HAPTIC_STEERING_AXIS;
        effect_.constant.length = SDL_HAPTIC_INFINITY;
        if (!SDL_InitSubSystem(SDL_INIT_HAPTIC)) return;
        is_started_ = true;
        device_ = SDL_OpenHapticFromJoystick(wheel);
        if (device_ && (SDL_GetHapticFeatures(device_) & SDL_HAPTIC_CONSTANT))
            id_ = SDL_CreateHapticEffect(device_, &effect_);
        runs_ = id_ != none && SDL_RunHapticEffect(device_, id_, 1);
    }
    ~SdlWheelMotor() override {
        // The effect belongs to the device and the device to the subsystem, so they are released
        // in this order.
        if (id_ != none) SDL_DestroyHapticEffect(device_, id_);
        if (device_) SDL_CloseHaptic(device_);
        if (is_started_) SDL_QuitSubSystem(SDL_INIT_HAPTIC);
    }
    SdlWheelMotor(const SdlWheelMotor&) = delete;
    SdlWheelMotor& operator=(const SdlWheelMotor&) = delete;

    bool runs() const { return runs_; }
    bool push(int16_t level) override {
        // WheelForce sends levels from -32767 to 32767, so the negated level always fits.
        effect_.constant.level = static_cast<int16_t>(-level);  // SDL's positive levels push to the left
        return SDL_UpdateHapticEffect(device_, id_, &effect_);
    }

private:
    static constexpr int none = -1;

    SDL_HapticEffect effect_{};
    SDL_Haptic* device_ = nullptr;
    int id_ = none;
    bool is_started_ = false;
    bool runs_ = false;
};

}  // namespace

std::unique_ptr<WheelMotor> open_wheel_motor(SDL_Joystick* wheel) {
    auto motor = std::make_unique<SdlWheelMotor>(wheel);
    // Returning null destroys the half-opened motor and thereby closes its device.
    if (!motor->runs()) return {};
    return motor;
}

WheelForce::WheelForce(std::unique_ptr<WheelMotor> motor, const std::string& wheel)
    : motor_(std::move(motor)) {
    std::printf("wheel force: '%s' %s\n", wheel.c_str(), motor_ ? "by SDL haptic" : "has none");
}

void WheelForce::set(double force) {
    // A force of 0.5 gives 16383.5, which is rounded to 16384. Forces outside the range are
    // clamped first, because their level would not fit into 16 bits.
    const auto level = static_cast<int16_t>(std::lround(std::clamp(force, -1.0, 1.0) * 32767));
    // level_ starts at 0, like the running effect, so a first force of 0 needs no call.
    if (!motor_ || level == level_) return;
    if (motor_->push(level))
        level_ = level;
    else
        log_once_printf(stderr, "ERROR: wheel force: %s\n", SDL_GetError());
}

}  // namespace ivra
