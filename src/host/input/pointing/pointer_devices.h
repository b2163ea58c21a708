// The mice and light guns that players may choose, and which of them each player aims with.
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

using GunNames = std::array<std::string, 2>;  // of both players, as the settings tell them; empty: none

struct PointerDevice {
    std::string key_name;      // for the settings
    std::string display_name;  // for the player
    bool present = true;
    PluggedMouse mouse;

    std::string model_name() const;  // what all devices of its model have in common, where it is known
    std::string port_name() const;   // or nothing
};

// For who chose one that this user may not read.
inline constexpr const char* how_to_read_guns =
    "copy tools/70-ivra-guns.rules to /etc/udev/rules.d and plug the gun in again";

// One that players may choose.
struct ListedGun {
    PointerDevice device;
    std::string label;             // "Gun", and "Gun (2)" for the second of that name
    std::optional<size_t> player;  // whose it is
};

class PointerDevices {
public:
    explicit PointerDevices(std::unique_ptr<SystemDevices> system = system_devices());

    // True when some device came or went since the last call. One that is gone stays in the list.
    bool refresh();
    uint32_t version() const { return version_; }  // another one after each such change
    const std::vector<PointerDevice>& list() const { return devices_; }
    const SystemDevices& system() const { return *system_; }

    // Each player's own; null: none, or nobody has seen it. Where several devices fit a name, the one that
    // the other player's name tells exactly is the other player's, and those that are plugged in come first.
    std::array<const PointerDevice*, 2> chosen(const GunNames& names) const;

    // All that were seen, and what the players chose of those that were not. `lines`: their names with what
    // the settings say behind them.
    std::vector<ListedGun> listed(const GunNames& lines) const;

private:
    void rescan();
    void name_devices();

    const std::unique_ptr<SystemDevices> system_;
    std::vector<PointerDevice> devices_;  // as they were first seen
    uint32_t version_ = 0;
};

}  // namespace ivra
