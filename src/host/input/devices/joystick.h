// A wheel, a stick, a set of pedals or a similar device. SDL does not know the purpose of its axes and
// buttons.
#pragma once

#include <SDL3/SDL_joystick.h>

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "host/input/devices/choice.h"
#include "host/input/devices/gamepad_system.h"
#include "host/input/devices/wheel_force.h"
#include "host/input/player_devices.h"
#include "platform/c_pointer.h"

namespace ivra {

// Returns what SDL knows about a pad or joystick. `name` is SDL's name for it, or null.
PluggedDevice plugged_device(SDL_JoystickID id, const char* name);

class Joystick {
public:
    // Prints an error line and returns null if the joystick cannot be opened. The joystick keeps the resting
    // positions of its axes in `rests`.
    static std::unique_ptr<Joystick> open(SDL_JoystickID id, AxisRests& rests, OpenWheelMotor open_motor);

    const PluggedDevice& device() const { return device_; }
    const JoystickState& state() const { return state_; }
    // How far an axis is pushed. The menu needs this when it asks the player to push an axis.
    int push_of(size_t axis) const { return axis < axes_.size() ? axes_[axis] - starts_[axis].place : 0; }
    bool is_wheel() const { return SDL_GetJoystickType(handle_.get()) == SDL_JOYSTICK_TYPE_WHEEL; }
    bool rests_in_middle(size_t axis) const;
    // True if this axis is the steering wheel itself. SDL may report separate pedals as a wheel, too. Pedals
    // do not rest in the middle, so this function checks where the axis rests.
    bool is_steering_axis(size_t axis) const {
        return steers(axis) || (axis == 0 && is_wheel() && rests_in_middle(axis));
    }

    // True if the device seems to have nothing but pedals. A wheel without buttons can only be told from
    // pedals after it has moved.
    bool may_be_pedals() const {
        return !device_.has_buttons && (rests_.empty() || !rests_[0] || rests_[0]->is_pedal);
    }

    void axis_event(uint8_t axis, int16_t value);
    void button_event(uint8_t button, bool down);
    void hat_event(uint8_t hat, uint8_t value);
    void end_frame() { state_.buttons.end_frame(); }
    void ignore_held() { state_.buttons.ignore_held(); }
    void set_away(bool away);  // while another window is active, players can only let go of what they hold

    void turn(double force);  // `force` is between -1 (to the left) and 1 (to the right)
    void rest() {
        if (force_) force_->set(0);
    }
    // Stops the motor and closes SDL's handle for it. The next call of turn() opens a new handle.
    void let_go() { force_.reset(); }

private:
    struct Start {  // the position from which a player pushes an axis
        int16_t place;
        // The axis's first value, if it could come from a released pedal or from a stick that the player was
        // holding to one side. Empty as soon as find_start() has decided which.
        std::optional<int16_t> unclear_end = {};
        // The value near the middle that the axis reported on its way from one end towards the other. If the
        // axis later comes back from the other side to exactly this value, it is probably a stick, not a
        // pedal.
        std::optional<int16_t> middle = {};
    };

    Joystick(SDL_Joystick* handle, PluggedDevice device, AxisRests& rests, OpenWheelMotor open_motor);
    int16_t first_rest(uint8_t axis, int16_t first_value) const;
    bool is_pedal(uint8_t axis, int16_t first_value) const;
    // True for the steering axis of a known wheel.
    bool steers(size_t axis) const { return axis == 0 && state_.wheel_parts[0]; }
    static Start start_at(int16_t place);
    Start first_start(size_t axis, int16_t found) const;
    void find_start(uint8_t axis, int16_t value);

    const CPointer<SDL_Joystick, SDL_CloseJoystick> handle_;
    const PluggedDevice device_;
    JoystickState state_;
    std::vector<int16_t> axes_;  // as SDL last reported them
    std::vector<Start> starts_;
    AxisRests& rests_;
    bool is_away_ = false;

    const OpenWheelMotor open_motor_;
    std::optional<WheelForce> force_;  // declared after handle_, so that it is destroyed first
};

}  // namespace ivra
