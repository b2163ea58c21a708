// The mice, light guns and serial ports that are plugged in, from the system's list of devices.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "platform/raw_mouse.h"

namespace ivra {

struct PluggedMouse {
    std::string node;  // the device file; may change when the mouse is plugged in again
    // A name for the port that the mouse is plugged into. It stays the same after a restart. May be empty.
    std::string port;
    std::string name;
    uint16_t vendor = 0, product = 0;  // USB ids; 0: unknown
    bool is_absolute = false;          // reports where it points, as light guns do
    bool is_readable = true;           // false if the player lacks permission to read the device
};

struct PluggedSerialPort {
    std::string node;
    uint16_t vendor = 0, product = 0;
};

class SystemDevices {
public:
    virtual ~SystemDevices() = default;

    virtual bool have_changed() = 0;  // true if a device was plugged in or unplugged since the last call
    virtual std::vector<PluggedMouse> mice() const = 0;
    virtual std::vector<PluggedSerialPort> serial_ports() const = 0;
    virtual std::unique_ptr<RawMouse> open(const PluggedMouse& mouse) const = 0;  // null on failure
};

std::unique_ptr<SystemDevices> system_devices();

}  // namespace ivra
