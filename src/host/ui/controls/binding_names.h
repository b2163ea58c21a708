// The menu's names for bindings: "LB", "L stick ↑", "Button 3", "Enter".
#pragma once

#include <cstddef>
#include <span>
#include <string>
#include <vector>

#include "host/input/devices/list.h"
#include "options/bindings.h"

namespace ivra {

// What the names depend on.
struct BindingNaming {
    int pad_kind = 0;
    SDL_JoystickID pad = 0;  // the player's pad
    std::span<const ListedDevice> joysticks = {};
    std::span<const std::string> numbered = {};  // GUIDs of the joysticks that are shown as ①, ②, ...
};
std::string binding_label(const Binding& binding, const BindingNaming& naming);

// The joystick's name, or "unplugged".
std::string joystick_label(const std::string& guid, std::span<const ListedDevice> joysticks);
std::string circled_number(size_t index);  // "①" for 0

// Joins the labels of controls that share a button or axis. For example, "BRAKE LEFT" and "BRAKE RIGHT"
// become "BRAKE LEFT · RIGHT", and "STEER ←" and "STEER →" become just "STEER".
std::string joined_labels(const std::vector<std::string>& labels);

}  // namespace ivra
