// Simulated mice and light guns. Tests can plug them in, unplug them and send their events.
#pragma once

#include <fcntl.h>
#include <gtest/gtest.h>
#include <linux/input.h>
#include <poll.h>

#include <map>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "platform/system_devices.h"

namespace ivra {

class VirtualGuns {
public:
    void plug(const std::string& node, const std::string& port, uint16_t product = 0x16a) {
        mice.push_back({.node = node,
                        .port = port,
                        .name = "Gun",
                        .vendor = 0xb9a,
                        .product = product,
                        .is_absolute = true});
        changed = true;
        status[node].axes = {{{0, 0, 1000}, {0, 0, 1000}}};
    }
    void unplug(const std::string& node) {
        std::erase_if(mice, [&](const PluggedMouse& mouse) { return mouse.node == node; });
        changed = true;
        sending.erase(node);
    }
    bool is_open(const std::string& node) {
        pollfd pipe = {.fd = sending[node].number(), .events = 0, .revents = 0};
        return pipe.fd >= 0 && ::poll(&pipe, 1, 0) == 0;  // poll() returns 1 if the reading end is closed
    }
    void send(const std::string& node, uint16_t type, uint16_t code, int32_t value) {
        input_event event{};
        event.type = type;
        event.code = code;
        event.value = value;
        ASSERT_TRUE(sending[node].write({reinterpret_cast<const char*>(&event), sizeof event})) << node;
    }
    void point(const std::string& node, int x, int y) {  // in thousandths of the display
        send(node, EV_ABS, ABS_X, x);
        send(node, EV_ABS, ABS_Y, y);
        send(node, EV_SYN, SYN_REPORT, 0);
    }

    // Pass the result to Pointers or Controls, so that they find the simulated devices. Keep this object
    // alive for as long as they exist.
    auto finder() {
        return [this] { return std::make_unique<Devices>(*this); };
    }

    std::vector<PluggedMouse> mice;
    std::vector<PluggedSerialPort> serial_ports;
    bool changed = false;
    std::map<std::string, Descriptor> sending;       // by node
    std::map<std::string, RawMouse::Status> status;  // by node
    bool moves_pointer = true;                       // the last value that any gun passed to move_pointer()

private:
    class Devices : public SystemDevices {
    public:
        explicit Devices(VirtualGuns& guns) : guns_(guns) {}

        bool have_changed() override { return std::exchange(guns_.changed, false); }
        std::vector<PluggedMouse> mice() const override { return guns_.mice; }
        std::vector<PluggedSerialPort> serial_ports() const override { return guns_.serial_ports; }
        std::unique_ptr<RawMouse> open(const PluggedMouse& mouse) const override {
            Pipe pipe = make_pipe();
            ::fcntl(pipe.read_end.number(), F_SETFL, O_NONBLOCK);
            guns_.sending[mouse.node] = std::move(pipe.write_end);
            return std::make_unique<RawMouse>(
                std::move(pipe.read_end),
                RawMouse::System{
                    .status = [&guns = guns_, node = mouse.node] { return guns.status[node]; },
                    .move_pointer = [&guns = guns_](bool moves) { guns.moves_pointer = moves; }});
        }

    private:
        VirtualGuns& guns_;
    };
};

}  // namespace ivra
