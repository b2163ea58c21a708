// The mice and light guns that players may choose, and which of them each player aims with.
#pragma once

#include <array>
#include <memory>
#include <string>
#include <vector>

#include "platform/system_devices.h"

namespace ivra {

struct PointerDevice {
    std::string key_name;      // for the settings
    std::string display_name;  // for the player
    bool present = true;
    PluggedMouse mouse;

    std::string model_name() const;  // what all devices of its model have in common, where it is known
    std::string port_name() const;   // or nothing
};

class PointerDevices {
public:
    explicit PointerDevices(std::unique_ptr<SystemDevices> system = system_devices());

    // True when some device came or went since the last call. One that is gone stays in the list.
    bool refresh();
    const std::vector<PointerDevice>& list() const { return devices_; }
    const SystemDevices& system() const { return *system_; }

    // Each player's own, by the names in the settings; null: none, or it is not plugged in. Where several
    // devices fit a name, the one that the other player's name tells exactly is the other player's.
    std::array<const PointerDevice*, 2> chosen(const std::array<std::string, 2>& names) const;

private:
    void look_around();
    void name_devices();

    const std::unique_ptr<SystemDevices> system_;
    std::vector<PointerDevice> devices_;  // as they were first seen
};

}  // namespace ivra
