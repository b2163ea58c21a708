/*
 * Keeps a list of the mice and light guns seen so far, and finds the ones that players chose. A
 * rescan matches the plugged-in mice with known devices, adds the rest, and then names all devices
 * again, because a new device can change the name of another. Choices are compared with both the
 * port name and the model name of a device, so they don't depend on which of the two is its
 * current key name. For the menu, choices that match no known device are rebuilt from their lines
 * in the settings.
 */
#include "host/input/pointing/pointer_devices.h"

#include <algorithm>
#include <cstdio>
#include <utility>

#include "base/text.h"
#include "host/input/devices/name.h"

namespace ivra {

namespace {

// The prefix of key names that identify a device by its port.
constexpr std::string_view port_start = "path:";

// Returns an empty text if either ID is 0. Callers take this to mean that the device has no IDs.
std::string ids_text(const char* format, const PluggedMouse& mouse) {
    if (mouse.vendor == 0 || mouse.product == 0) return {};
    return format_text(format, mouse.vendor, mouse.product);
}

std::string display_name_of(const PluggedMouse& mouse) {
    const std::string name = device_name(mouse.name.c_str());
    return (name.empty() ? "Pointer" : name) + ids_text(" [%04X:%04X]", mouse);
}

bool is_same_model(const PluggedMouse& one, const PluggedMouse& other) {
    return one.vendor == other.vendor && one.product == other.product && one.name == other.name;
}

// Without a port, the node has to identify the place. The model is compared as well, because
// another device may now be plugged in at the same place.
bool is_same_device(const PluggedMouse& one, const PluggedMouse& other) {
    const bool is_same_place = one.port.empty() ? one.node == other.node : one.port == other.port;
    return is_same_place && is_same_model(one, other);
}

// Cuts off the beginning of a long port name, because ports differ at the end.
std::string path_key_name(const std::string& port) {
    constexpr size_t longest = 56;
    // A port name of 70 characters loses its first 14.
    return std::string(port_start) + port.substr(port.size() - std::min(port.size(), longest));
}

// Describes a device that has not been plugged in since Ivra started. The description comes from the device's
// line in the settings.
PointerDevice unseen_device(const std::string& line) {
    // The key name ends at the first blank. A line without a blank serves as both key name and
    // display name.
    const size_t blank = line.find(' ');
    PointerDevice device = {.key_name = line.substr(0, blank),
                            .display_name = blank == line.npos ? line : line.substr(blank + 1),
                            .present = false,
                            .mouse = {}};
    device.mouse.is_absolute = true;
    if (device.key_name.starts_with(port_start))
        device.mouse.port = device.key_name.substr(port_start.size());
    // Without " [", this is the length of the name, so sscanf() below starts at the terminating
    // null and finds nothing.
    const size_t ids = std::min(device.display_name.rfind(" ["), device.display_name.size());
    uint32_t vendor = 0, product = 0;
    if (std::sscanf(device.key_name.c_str(), "vidpid:%4x:%4x", &vendor, &product) == 2 ||
        std::sscanf(device.display_name.c_str() + ids, " [%4x:%4x]", &vendor, &product) == 2) {
        // Each ID was read from at most four characters, so its hex digits fit into 16 bits.
        device.mouse.vendor = static_cast<uint16_t>(vendor);
        device.mouse.product = static_cast<uint16_t>(product);
    }
    return device;
}

}  // namespace

std::string PointerDevice::model_name() const {
    if (const std::string ids = ids_text("vidpid:%04x:%04x", mouse); !ids.empty()) return ids;
    // The name must not contain blanks, because a blank ends the key name in a line of the
    // settings.
    std::string name = "name:" + display_name;
    std::ranges::replace(name, ' ', '_');
    return name;
}

std::string PointerDevice::port_name() const {
    return mouse.port.empty() ? "" : path_key_name(mouse.port);
}

PointerDevices::PointerDevices(std::unique_ptr<SystemDevices> system) : system_(std::move(system)) {
    rescan();
}

// The version only changes here, so the first scan in the constructor leaves it at 0.
bool PointerDevices::refresh() {
    if (!system_->have_changed()) return false;
    rescan();
    ++version_;
    return true;
}

void PointerDevices::rescan() {
    std::vector<PluggedMouse> plugged = system_->mice();
    for (PointerDevice& device : devices_) {
        // Each match is removed from `plugged`, so two devices can't claim the same mouse, and
        // only unmatched mice are left for the second loop.
        const auto same = std::ranges::find_if(
            plugged, [&](const PluggedMouse& mouse) { return is_same_device(mouse, device.mouse); });
        const bool was_present = std::exchange(device.present, same != plugged.end());
        if (was_present && !device.present)
            std::printf("pointer: %s unplugged\n", device.display_name.c_str());
        // Forgetting the name makes name_devices() report a device that has come back, even if its
        // name is the same as before.
        if (!was_present) device.key_name.clear();
        if (!device.present) continue;
        device.mouse = *same;  // its node may have changed
        plugged.erase(same);
    }
    for (const PluggedMouse& mouse : plugged) {
        // This may be a known device that was unplugged and is now at another port.
        auto device = std::ranges::find_if(devices_, [&](const PointerDevice& known) {
            // The first loop has already marked missing devices, so this also finds a device that
            // changed ports between two scans.
            return !known.present && is_same_model(known.mouse, mouse);
        });
        // A new device goes to the end. A known one is overwritten in place, which keeps the list
        // in the order of first sight.
        if (device == devices_.end()) device = devices_.insert(device, PointerDevice());
        *device = {.key_name = {}, .display_name = display_name_of(mouse), .present = true, .mouse = mouse};
    }
    name_devices();
}

void PointerDevices::name_devices() {
    for (PointerDevice& device : devices_) {
        const std::string model = device.model_name(), port = device.port_name();
        // Unplugged devices count, too. Two guns of one model are therefore both named by port, if
        // known, even while one of them is unplugged.
        const bool is_only_one = std::ranges::count(devices_, model, &PointerDevice::model_name) == 1;
        const bool has_ids = device.mouse.vendor != 0 && device.mouse.product != 0;
        // The model is preferred because it stays the same at another port. Without IDs, the port
        // is used if there is one.
        const std::string& name = port.empty() || (is_only_one && has_ids) ? model : port;
        const bool is_new = std::exchange(device.key_name, name) != name;
        if (device.present && is_new)
            std::printf("pointer: %s = %s (%s)\n", device.display_name.c_str(),
                        (port.empty() ? device.mouse.node : device.mouse.port).c_str(), name.c_str());
    }
}

// The pointers lead into `devices_`, so they are only valid until the next refresh(), which may
// move or overwrite the devices.
std::array<const PointerDevice*, 2> PointerDevices::chosen(const GunNames& names) const {
    std::array<const PointerDevice*, 2> own{};
    const auto give = [&](bool present, std::string (PointerDevice::*name_of)() const) {
        for (size_t player = 0; player < own.size(); ++player) {
            if (own[player] || names[player].empty()) continue;
            const auto device = std::ranges::find_if(devices_, [&](const PointerDevice& free) {
                return free.present == present && !std::ranges::count(own, &free) &&
                       (free.*name_of)() == names[player];
            });
            if (device != devices_.end()) own[player] = &*device;
        }
    };
    // Makes four passes: plugged-in devices by port, then by model, then unplugged ones in the
    // same way. If player 1 names a model and player 2 names the port of one such gun, player 2
    // gets that gun first, and player 1 gets another of the model.
    for (const bool present : {true, false}) {
        give(present, &PointerDevice::port_name);
        give(present, &PointerDevice::model_name);
    }
    return own;
}

std::vector<ListedGun> PointerDevices::listed(const GunNames& lines) const {
    GunNames names;
    std::ranges::transform(lines, names.begin(),
                           [](const std::string& line) { return line.substr(0, line.find(' ')); });
    const std::array<const PointerDevice*, 2> own = chosen(names);
    std::vector<ListedGun> guns;
    const auto add = [&](const PointerDevice& device, std::optional<size_t> player) {
        // Counts the entries so far with the same display name. The third such device has two
        // earlier ones, so it gets the number 3.
        const auto earlier = std::ranges::count(guns, device.display_name, [](const ListedGun& gun) {
            return std::string_view(gun.device.display_name);
        });
        guns.push_back({device, with_number(device.display_name, earlier + 1), player});
    };
    for (const PointerDevice& device : devices_) {
        std::optional<size_t> player;
        if (&device == own[0]) player = 0;
        if (&device == own[1]) player = 1;
        add(device, player);
    }
    for (size_t player = 0; player < own.size(); ++player)
        if (!own[player] && !names[player].empty()) add(unseen_device(lines[player]), player);
    return guns;
}

}  // namespace ivra
