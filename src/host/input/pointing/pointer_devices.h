// The mice and light guns from which players can choose, and the one that each player chose.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "platform/system_devices.h"

namespace ivra {

using GunNames = std::array<std::string, 2>;  // each player's gun as named in the settings; empty if none

struct PointerDevice {
    std::string key_name;      // for the settings
    std::string display_name;  // for the player
    bool present = true;
    PluggedMouse mouse;

    std::string model_name() const;  // the same for all devices of a model
    std::string port_name() const;   // empty if unknown
};

// Tells players what to do about a gun that Ivra has no permission to read.
inline constexpr const char* how_to_read_guns =
    "copy tools/70-ivra-guns.rules to /etc/udev/rules.d and plug the gun in again";

// A mouse or light gun that players may choose.
struct ListedGun {
    PointerDevice device;
    std::string label;             // "Gun" for the first device with that name, "Gun (2)" for the second
    std::optional<size_t> player;  // the player who aims with it
};

class PointerDevices {
public:
    explicit PointerDevices(std::unique_ptr<SystemDevices> system = system_devices());

    // True if a device was plugged in or unplugged since the last call. Unplugged devices stay in the list.
    bool refresh();
    uint32_t version() const { return version_; }  // changes whenever refresh() returns true
    const std::vector<PointerDevice>& list() const { return devices_; }
    const SystemDevices& system() const { return *system_; }

    // Returns the device that each player chose. Null if the player chose no device, or if Ivra has not seen
    // the device since it started.
    //
    // A name in `names` is a device's port or its model. If several devices are of the same model, plugged-in
    // devices come first. The players never get the same device. A choice by port takes precedence over a
    // choice by model.
    std::array<const PointerDevice*, 2> chosen(const GunNames& names) const;

    // Returns all devices that were plugged in since Ivra started, and all devices that the players have
    // chosen. `lines` contains the players' choices, as they are in the settings.
    std::vector<ListedGun> listed(const GunNames& lines) const;

private:
    void rescan();
    void name_devices();

    const std::unique_ptr<SystemDevices> system_;
    std::vector<PointerDevice> devices_;  // in the order in which they were first seen
    uint32_t version_ = 0;
};

}  // namespace ivra
