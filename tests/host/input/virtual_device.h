// A simulated pad or joystick. When a test presses or moves it, SDL sends the same events as for a real
// device.
#pragma once

#include <SDL3/SDL.h>

#include <functional>
#include <string>

#include "host/passed_leaks.h"

namespace ivra {

// It cannot be copied, because SDL keeps its address for the rumble callback and it owns the open
// joystick.
class VirtualDevice {
public:
    struct Kind {
        std::string name;
        SDL_JoystickType type = SDL_JOYSTICK_TYPE_GAMEPAD;
        uint16_t vendor = 0;
        uint16_t product = 0;
        uint16_t axes = SDL_GAMEPAD_AXIS_COUNT;
        uint16_t buttons = 15;
        uint16_t hats = 0;
    };
    struct Shaking {
        uint16_t low = 0, high = 0;
        int times = 0;  // how often SDL set the rumble
    };

    explicit VirtualDevice(const Kind& kind) {
        // SDL counts these calls, so the matching SDL_QuitSubSystem() in the destructor leaves the
        // joysticks running for other users.
        SDL_InitSubSystem(SDL_INIT_JOYSTICK);
        SDL_VirtualJoystickDesc desc;
        // Clears the description and sets its version, so it has to come before the fields are
        // filled in.
        SDL_INIT_INTERFACE(&desc);
        desc.type = kind.type;
        desc.vendor_id = kind.vendor;
        desc.product_id = kind.product;
        desc.naxes = kind.axes;
        desc.nbuttons = kind.buttons;
        desc.nhats = kind.hats;
        desc.name = kind.name.c_str();
        desc.userdata = this;
        // SDL takes a plain function here, so the lambda captures nothing and finds its device
        // through `userdata`. A refused rumble is recorded and counted too.
        desc.Rumble = [](void* self, Uint16 low, Uint16 high) {
            auto& device = *static_cast<VirtualDevice*>(self);
            device.shaking = {low, high, device.shaking.times + 1};
            return device.can_shake;
        };
        id_ = SDL_AttachVirtualJoystick(&desc);
        handle_ = SDL_OpenJoystick(id_);
    }
    ~VirtualDevice() {
        unplug();
        SDL_QuitSubSystem(SDL_INIT_JOYSTICK);
    }
    VirtualDevice(const VirtualDevice&) = delete;
    VirtualDevice& operator=(const VirtualDevice&) = delete;

    void unplug() {
        // A test may unplug the device before the destructor does it again. The null handle marks
        // it as gone.
        if (!handle_) return;
        SDL_CloseJoystick(handle_);
        SDL_DetachVirtualJoystick(id_);
        handle_ = nullptr;
    }

    SDL_JoystickID id() const { return id_; }
    // The value has to fit 16 bits, from -32768 to 32767.
    void axis(int axis, int value) {
        SDL_SetJoystickVirtualAxis(handle_, axis, static_cast<Sint16>(value));
        // SDL notices the new state when it updates its joysticks. Doing this here queues the
        // event at once.
        SDL_UpdateJoysticks();
    }
    void button(int button, bool down) {
        SDL_SetJoystickVirtualButton(handle_, button, down);
        SDL_UpdateJoysticks();
    }
    void hat(int hat, uint8_t value) {
        SDL_SetJoystickVirtualHat(handle_, hat, value);
        SDL_UpdateJoysticks();
    }

    bool can_shake = true;
    Shaking shaking;

private:
    SDL_JoystickID id_ = 0;
    SDL_Joystick* handle_ = nullptr;
};

}  // namespace ivra
