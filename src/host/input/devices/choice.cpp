#include "host/input/devices/choice.h"

#include <algorithm>
#include <cctype>
#include <filesystem>
#include <functional>

#include "base/text.h"

namespace ivra {

static constexpr std::string_view serial_start = "serial:";

std::vector<uint32_t> in_order_of_ports(std::vector<PluggedDevice> devices) {
    // Shorter paths come first, so that "event9" comes before "event10".
    std::ranges::stable_sort(devices, {}, [](const PluggedDevice& device) {
        return std::pair(device.path.size(), std::string_view(device.path));
    });
    std::vector<uint32_t> ids;
    for (const PluggedDevice& device : devices) ids.push_back(device.id);
    return ids;
}

namespace {

// Finds the devices that the players had before. A device that was unplugged and plugged in again has a new
// id, but is recognised by its port or serial number.
PlayerIds still_owned(std::span<const PluggedDevice> devices, const LastDevices& own, AssignmentRule rule) {
    PlayerIds ids{};
    const auto look_for = [&](auto is_same) {
        for (size_t player = 0; player < ids.size(); ++player) {
            const auto device = std::ranges::find_if(devices, [&](const PluggedDevice& plugged) {
                return !std::ranges::count(ids, plugged.id) && is_same(plugged, own[player]);
            });
            if (ids[player] == 0 && device != devices.end()) ids[player] = device->id;
        }
    };
    look_for([](const PluggedDevice& device, const PluggedDevice& last) { return device.id == last.id; });
    look_for([](const PluggedDevice& device, const PluggedDevice& last) {
        return is_at_path(device, {last.guid, last.lasting_name});
    });
    // If only player 2 had a device, player 2 gets it back even if it is now in a different port.
    const bool is_player_2s = own[0].id == 0;
    if (is_player_2s)
        look_for([](const PluggedDevice& device, const PluggedDevice& last) {
            return !last.guid.empty() && device.guid == last.guid;
        });
    // If only one device is plugged in and player 2 had it, `rule` decides whether player 1 gets it:
    //
    //     PreferPlayer1  always
    //     Reassign       only if player 1 had a device, too
    //     KeepDevices    never
    //
    // With the first two rules, what the players have chosen in the settings still comes first.
    const bool is_player_1s =
        rule == AssignmentRule::PreferPlayer1 || (rule == AssignmentRule::Reassign && !is_player_2s);
    return is_player_1s && devices.size() == 1 ? PlayerIds{} : ids;
}

PlayerIds choose(std::span<const PluggedDevice> devices, const WantedDevices& wanted_devices,
                 const PlayerIds& current, AssignmentRule rule) {
    using Fits = std::function<bool(const PluggedDevice&, const WantedDevice&, uint32_t current)>;
    const auto is_wanted_kind = [](const PluggedDevice& device, const WantedDevice& wanted) {
        return !wanted.guid.empty() && device.guid == wanted.guid;
    };
    const Fits reasons[] = {
        [](const auto& device, const auto& wanted, uint32_t) { return is_at_path(device, wanted); },
        [&](const auto& device, const auto& wanted, uint32_t own) {
            return device.id == own && is_wanted_kind(device, wanted);
        },
        [&](const auto& device, const auto& wanted, uint32_t) { return is_wanted_kind(device, wanted); },
        [](const auto& device, const auto&, uint32_t own) { return device.id == own && device.has_buttons; },
        [](const auto& device, const auto&, uint32_t) { return device.has_buttons; },
        [](const auto& device, const auto&, uint32_t own) { return device.id == own; },
        [](const auto&, const auto&, uint32_t) { return true; },
    };

    PlayerIds chosen{};
    for (const Fits& fits : reasons) {
        for (size_t player = 0; player < chosen.size(); ++player) {
            if (chosen[player] != 0) continue;
            // This player must not get the device that has been chosen for the other player. If no device has
            // been chosen yet, KeepDevices protects the other player's current device.
            const size_t other = 1 - player;
            const bool is_in_hand = rule == AssignmentRule::KeepDevices && chosen[other] == 0;
            const uint32_t taken = is_in_hand ? current[other] : chosen[other];
            const auto device = std::ranges::find_if(devices, [&](const PluggedDevice& free) {
                return free.id != taken && fits(free, wanted_devices[player], current[player]);
            });
            if (device != devices.end()) chosen[player] = device->id;
        }
    }
    return chosen;
}

}  // namespace

PlayerIds choose_devices(std::span<const PluggedDevice> devices, const WantedDevices& wanted_devices,
                         const LastDevices& own, AssignmentRule rule) {
    return choose(devices, wanted_devices, still_owned(devices, own, rule), rule);
}

PlayerIds choose_wheels(std::span<const PluggedDevice> wheels, std::span<const PluggedDevice> others,
                        const WantedDevices& wanted_devices, const LastDevices& own, AssignmentRule rule) {
    std::vector<PluggedDevice> devices(wheels.begin(), wheels.end());
    devices.insert(devices.end(), others.begin(), others.end());
    PlayerIds kept = still_owned(devices, own, rule);
    const auto is_wheel = [&](uint32_t id) { return std::ranges::count(wheels, id, &PluggedDevice::id) > 0; };
    auto free_wheels = std::ranges::count_if(wheels, [&](const PluggedDevice& wheel) {
        return wheel.has_buttons && std::ranges::count(kept, wheel.id) == 0;
    });
    for (uint32_t& id : kept) {
        if (is_wheel(id) || free_wheels <= 0) continue;
        id = 0;
        --free_wheels;
    }
    return choose(devices, wanted_devices, kept, rule);
}

bool is_at_path(const PluggedDevice& device, const WantedDevice& wanted) {
    if (wanted.path.empty()) return false;
    // Ignores the GUID if there is a serial number. The GUID of a wireless pad changes when the pad is
    // connected by cable.
    if (wanted.path.starts_with(serial_start)) return wanted.path == device.lasting_name;
    return resolve_device_path(wanted.path) == device.path &&
           (wanted.guid.empty() || wanted.guid == device.guid);
}

std::string resolve_device_path(const std::string& path) {
    if (!path.starts_with('/')) return path;
    std::error_code gone;
    const std::filesystem::path resolved = std::filesystem::canonical(path, gone);
    return gone ? path : resolved.string();
}

std::string lasting_device_path(const std::string& path, const std::string& ports_folder) {
    const std::string device = resolve_device_path(path);
    std::error_code error;
    std::filesystem::directory_iterator port(ports_folder, error);
    for (; !error && port != std::filesystem::directory_iterator(); port.increment(error))
        if (resolve_device_path(port->path()) == device) return port->path();
    return {};
}

std::string serial_name(uint16_t vendor, uint16_t product, const char* serial) {
    std::string number = serial ? serial : "";
    std::erase_if(number, [](unsigned char c) { return c >= 0x80 || (!std::isalnum(c) && c != '-'); });
    if (number.empty()) return {};
    return format_text("%s%04x:%04x:%s", serial_start.data(), vendor, product, number.c_str());
}

}  // namespace ivra
