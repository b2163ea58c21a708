/*
 * Keeps a list of the pointing devices seen so far, gives each a name for the settings, and finds
 * the devices that two players chose by such names. look_around() matches the system's current
 * mice with the list, and then name_devices() renames all entries, because a new device can change
 * what an older one is called. Unplugged devices keep their entries, so they still count when
 * names are given.
 */
#include "host/input/pointer_devices.h"

#include <algorithm>
#include <cstdio>
#include <utility>

#include "base/text.h"
#include "host/input/device_name.h"

namespace ivra {

namespace {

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

bool is_same_device(const PluggedMouse& one, const PluggedMouse& other) {
    // Two identical mice differ only in their port. The node is compared only if the first mouse's
    // port is unknown, so a mouse with a port is still recognised after its node changes.
    const bool is_same_place = one.port.empty() ? one.node == other.node : one.port == other.port;
    return is_same_place && is_same_model(one, other);
}

// The end of a port's name, which tells it from others.
std::string path_key_name(const std::string& port) {
    constexpr size_t longest = 56;
    // A port of 60 characters loses its first 4; one of up to 56 is kept whole.
    return "path:" + port.substr(port.size() - std::min(port.size(), longest));
}

}  // namespace

std::string PointerDevice::model_name() const {
    // Vendor 0x12AB and product 0x34 give "vidpid:12ab:0034". If either is 0, the display name is
    // used, so "Light Gun" becomes "name:Light_Gun".
    if (const std::string ids = ids_text("vidpid:%04x:%04x", mouse); !ids.empty()) return ids;
    std::string name = "name:" + display_name;
    std::ranges::replace(name, ' ', '_');
    return name;
}

std::string PointerDevice::port_name() const {
    return mouse.port.empty() ? "" : path_key_name(mouse.port);
}

PointerDevices::PointerDevices(std::unique_ptr<SystemDevices> system) : system_(std::move(system)) {
    look_around();
}

bool PointerDevices::refresh() {
    if (!system_->have_changed()) return false;
    look_around();
    return true;
}

void PointerDevices::look_around() {
    std::vector<PluggedMouse> plugged = system_->mice();
    for (PointerDevice& device : devices_) {
        const auto same = std::ranges::find_if(
            plugged, [&](const PluggedMouse& mouse) { return is_same_device(mouse, device.mouse); });
        const bool was_present = std::exchange(device.present, same != plugged.end());
        if (was_present && !device.present)
            std::printf("pointer: %s unplugged\n", device.display_name.c_str());
        // With the name cleared, name_devices() takes a returning device for a new one and prints
        // its line again.
        if (!was_present) device.key_name.clear();
        if (!device.present) continue;
        device.mouse = *same;  // whose node may be another
        // Each mouse can match just one entry. Those left after this loop are new, or have changed
        // ports.
        plugged.erase(same);
    }
    for (const PluggedMouse& mouse : plugged) {
        // One that is gone may have come back at another port.
        auto device = std::ranges::find_if(devices_, [&](const PointerDevice& known) {
            return !known.present && is_same_model(known.mouse, mouse);
        });
        if (device == devices_.end()) device = devices_.insert(device, PointerDevice());
        *device = {.key_name = {}, .display_name = display_name_of(mouse), .present = true, .mouse = mouse};
    }
    name_devices();
}

void PointerDevices::name_devices() {
    for (PointerDevice& device : devices_) {
        const std::string model = device.model_name(), port = device.port_name();
        // Unplugged entries count too. If one of two identical guns with known ports is removed,
        // the other therefore keeps its port name.
        const bool is_only_one = std::ranges::count(devices_, model, &PointerDevice::model_name) == 1;
        const bool has_ids = device.mouse.vendor != 0 && device.mouse.product != 0;
        const std::string& name = port.empty() || (is_only_one && has_ids) ? model : port;
        const bool is_new = std::exchange(device.key_name, name) != name;
        if (device.present && is_new)
            std::printf("pointer: %s = %s (%s)\n", device.display_name.c_str(),
                        (port.empty() ? device.mouse.node : device.mouse.port).c_str(), name.c_str());
    }
}

// The pointers lead into devices_, so a later refresh() that adds a device can invalidate them.
std::array<const PointerDevice*, 2> PointerDevices::chosen(const std::array<std::string, 2>& names) const {
    std::array<const PointerDevice*, 2> own{};
    // Port names are matched for both players before any model name. If player 0 names a model and
    // player 1 names the port of the first of two such guns, player 1 gets that gun and player 0
    // the second.
    for (const auto name_of : {&PointerDevice::port_name, &PointerDevice::model_name}) {
        for (size_t player = 0; player < own.size(); ++player) {
            if (own[player] || names[player].empty()) continue;
            const auto device = std::ranges::find_if(devices_, [&](const PointerDevice& free) {
                return free.present && !std::ranges::count(own, &free) && (free.*name_of)() == names[player];
            });
            if (device != devices_.end()) own[player] = &*device;
        }
    }
    return own;
}

}  // namespace ivra
