// The lists of plugged-in pads and joysticks from which players choose in the menu.
#pragma once

#include <SDL3/SDL_joystick.h>

#include <optional>
#include <span>
#include <string>
#include <vector>

#include "host/input/devices/devices.h"

namespace ivra {

struct ListedDevice {
    PluggedDevice device;
    int kind;                      // pad_kind() of a pad, or SDL's type of a joystick
    std::optional<size_t> player;  // the player who has the device
    SDL_JoystickConnectionState connection;
};

std::vector<ListedDevice> listed_pads(const Devices& devices);  // in the order in which they were plugged in
std::vector<ListedDevice> listed_joysticks(const Devices& devices);
// Returns "Pad" for the first device with that name, and "Pad (2)" for the second.
std::string numbered_name(std::span<const ListedDevice> all, size_t place);

// What the menu shows instead of a device's name if a player uses neither a pad nor a joystick.
constexpr const char* keyboard_name(bool has_mouse) {
    return has_mouse ? "Keyboard and mouse" : "Keyboard";
}

// pad_kind() returns this for pads with two round touch pads, because SDL has no type for them. For all other
// pads, it returns SDL's gamepad type.
inline constexpr int touch_pad_kind = 12;
int pad_kind(const Pad& pad);

}  // namespace ivra
