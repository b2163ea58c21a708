// The pads and joysticks that are plugged in, as the menu lists them for the players to choose from.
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
    int kind;                      // pad_kind(), or SDL's type of the joystick
    std::optional<size_t> player;  // the player who has the device
    SDL_JoystickConnectionState connection;
};

std::vector<ListedDevice> listed_pads(const Devices& devices);  // in the order in which they were plugged in
std::vector<ListedDevice> listed_joysticks(const Devices& devices);
// "Pad", and "Pad (2)" for the second of that name.
std::string numbered_name(std::span<const ListedDevice> all, size_t place);

// The menu's name for playing without a pad or joystick.
constexpr const char* keyboard_name(bool has_mouse) {
    return has_mouse ? "Keyboard and mouse" : "Keyboard";
}

// SDL's gamepad type decides a pad's picture. SDL has no type for pads with two round touch pads, so they get
// this number.
inline constexpr int touch_pad_kind = 12;
int pad_kind(const Pad& pad);

}  // namespace ivra
