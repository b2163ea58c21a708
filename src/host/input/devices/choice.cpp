#include "host/input/devices/choice.h"

#include <algorithm>
#include <filesystem>
#include <functional>

namespace ivra {

std::vector<uint32_t> in_order_of_ports(std::vector<PluggedDevice> devices) {
    // The system numbers them: "event9" comes before "event10".
    std::ranges::stable_sort(devices, {}, [](const PluggedDevice& device) {
        return std::pair(device.path.size(), std::string_view(device.path));
    });
    std::vector<uint32_t> ids;
    for (const PluggedDevice& device : devices) ids.push_back(device.id);
    return ids;
}

PlayerIds choose_devices(std::span<const PluggedDevice> devices, const PlayerWishes& wishes,
                         const PlayerIds& current) {
    using Fits = std::function<bool(const PluggedDevice&, const WantedDevice&, uint32_t current)>;
    const auto is_wanted_kind = [](const PluggedDevice& device, const WantedDevice& wanted) {
        return !wanted.guid.empty() && device.guid == wanted.guid;
    };
    const Fits reasons[] = {
        [](const auto& device, const auto& wanted, uint32_t) {
            return !wanted.path.empty() && device.path == wanted.path &&
                   (wanted.guid.empty() || device.guid == wanted.guid);
        },
        [&](const auto& device, const auto& wanted, uint32_t own) {
            return device.id == own && is_wanted_kind(device, wanted);
        },
        [&](const auto& device, const auto& wanted, uint32_t) { return is_wanted_kind(device, wanted); },
        [](const auto& device, const auto&, uint32_t own) { return device.id == own; },
        [](const auto&, const auto&, uint32_t) { return true; },
    };

    PlayerIds chosen{};
    for (const Fits& fits : reasons) {
        for (size_t player = 0; player < chosen.size(); ++player) {
            if (chosen[player] != 0) continue;
            const auto device = std::ranges::find_if(devices, [&](const PluggedDevice& free) {
                return !std::ranges::count(chosen, free.id) && fits(free, wishes[player], current[player]);
            });
            if (device != devices.end()) chosen[player] = device->id;
        }
    }
    return chosen;
}

PlayerIds choose_wheels(std::span<const PluggedDevice> wheels, std::span<const PluggedDevice> others,
                        const PlayerWishes& wishes, const PlayerIds& current) {
    const auto is_wheel = [&](uint32_t id) { return std::ranges::count(wheels, id, &PluggedDevice::id) > 0; };
    auto free_wheels = static_cast<int64_t>(wheels.size()) - std::ranges::count_if(current, is_wheel);
    PlayerIds kept = current;
    for (uint32_t& id : kept) {
        if (id == 0 || is_wheel(id) || free_wheels <= 0) continue;
        id = 0;
        --free_wheels;
    }
    std::vector<PluggedDevice> devices(wheels.begin(), wheels.end());
    devices.insert(devices.end(), others.begin(), others.end());
    return choose_devices(devices, wishes, kept);
}

std::string resolve_device_path(const std::string& path) {
    if (!path.starts_with('/')) return path;
    std::error_code gone;
    const std::filesystem::path resolved = std::filesystem::canonical(path, gone);
    return gone ? path : resolved.string();
}

}  // namespace ivra
