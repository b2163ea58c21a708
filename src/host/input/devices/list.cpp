/*
 * Turns the pads and joysticks held by Devices into lists that also tell each device's kind,
 * player and connection state. The lists keep the order of Devices, and numbered_name() uses a
 * device's place in such a list to tell namesakes apart.
 */
#include "host/input/devices/list.h"

#include <SDL3/SDL_gamepad.h>

#include <algorithm>

#include "base/text.h"

namespace ivra {

namespace {

// Players count from 0. A player without a device is passed as null, which matches no listed
// device. If both players have the same device, the result is 0.
template <class Device>
std::optional<size_t> player_of(const Device* device, const Device* first, const Device* second) {
    if (device == first) return 0;
    return device == second ? std::optional<size_t>(1) : std::nullopt;
}

}  // namespace

int pad_kind(const Pad& pad) {
    constexpr uint16_t vendor = 0x28de;
    constexpr uint16_t products[] = {0x1101, 0x1102, 0x1105, 0x1106, 0x1142};
    const SDL_JoystickID id = pad.device().id;
    // The vendor is compared too, because product ids are unique only within one vendor.
    const bool has_touch_pads = SDL_GetGamepadVendorForID(id) == vendor &&
                                std::ranges::count(products, SDL_GetGamepadProductForID(id)) > 0;
    return has_touch_pads ? touch_pad_kind : SDL_GetGamepadTypeForID(id);
}

std::vector<ListedDevice> listed_pads(const Devices& devices) {
    std::vector<ListedDevice> list;
    for (const auto& pad : devices.pads()) {
        const PluggedDevice& device = pad->device();
        list.push_back({device, pad_kind(*pad), player_of(pad.get(), devices.pad(0), devices.pad(1)),
                        SDL_GetGamepadConnectionState(SDL_GetGamepadFromID(device.id))});
    }
    return list;
}

std::vector<ListedDevice> listed_joysticks(const Devices& devices) {
    std::vector<ListedDevice> list;
    for (const auto& joystick : devices.joysticks()) {
        const PluggedDevice& device = joystick->device();
        // SDL_GetJoystickFromID() finds only open joysticks. Joystick keeps its handle open for as
        // long as it exists, so the lookup works here.
        list.push_back({device, SDL_GetJoystickTypeForID(device.id),
                        player_of(joystick.get(), devices.joystick(0), devices.joystick(1)),
                        SDL_GetJoystickConnectionState(SDL_GetJoystickFromID(device.id))});
    }
    return list;
}

std::string numbered_name(std::span<const ListedDevice> all, size_t place) {
    const std::string& name = all[place].device.name;
    // Counts only the namesakes before `place`, which must be a valid index. Of three devices with
    // the same name, the last has two before it and gets number 3.
    const auto earlier =
        std::ranges::count(all.first(place), name,
                           [](const ListedDevice& one) -> const std::string& { return one.device.name; });
    return with_number(name, earlier + 1);
}

}  // namespace ivra
