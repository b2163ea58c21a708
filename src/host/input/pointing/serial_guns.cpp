/*
 * Passes the game's motor outputs on to XGunner guns as short serial commands. take_routes() picks
 * the outputs that drive a gun, connect() opens a port for each player's gun that has such an
 * output, and shake() sends the commands for the outputs that are on. connect() has to follow
 * take_routes(), because the routes decide which guns are opened at all.
 */
#include "host/input/pointing/serial_guns.h"

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <utility>

#include "host/input/pointing/light_guns.h"
#include "machine/board.h"
#include "platform/serial_ports.h"

namespace ivra {

using Target = OutputRoute::Target;

// --- One gun

SerialGun::SerialGun(Descriptor port) : port_(std::move(port)) {
    serial_send(port_, "S6");
}

SerialGun::~SerialGun() {
    // Members are destroyed after this body, so the port is still open for this last command.
    serial_send(port_, "E");
}

bool SerialGun::is_plugged() const {
    return serial_is_plugged(port_);
}

void SerialGun::shake() const {
    serial_send(port_, "F1");
}

void SerialGun::recoil() const {
    serial_send(port_, "F0");
}

// --- Both players' guns

void SerialGuns::take_routes(const std::vector<GameOutput>& outputs, const OutputRoutes& routes) {
    motors_.clear();
    for (const GameOutput& output : outputs) {
        const auto route = routes.find(output.id);
        // Only rumble outputs with a route can drive a gun. Lamps or other roles are skipped even
        // if the settings contain a route for them.
        if (output.role != OutputRole::Rumble || route == routes.end()) continue;
        if (route->second.target != Target::None) motors_.push_back({output.number, route->second});
    }
}

void SerialGuns::connect(const Numbers& numbers, const std::vector<PluggedSerialPort>& ports) {
    for (uint8_t player = 0; player < players_.size(); ++player) {
        const bool is_driven =
            std::ranges::count(motors_, player, [](const Motor& m) { return m.route.gun; });
        // A gun that no motor drives is treated as if the player had none, so its port is closed
        // or never opened.
        const std::optional<uint16_t> number = is_driven ? numbers[player] : std::nullopt;
        auto& [known_number, gun] = players_[player];
        // Stores the new number and compares the old one with it. An unchanged number means that
        // an error was already reported, so later attempts fail silently.
        const bool is_known = std::exchange(known_number, number) == number;
        if (is_known && gun && gun->is_plugged()) continue;
        // Ends control of the old gun and closes its port before a port is opened, which may be
        // the same one.
        gun.reset();
        if (!number) continue;

        const auto port = std::ranges::find_if(ports, [&](const PluggedSerialPort& candidate) {
            // The product ID is the gun's number, so P2 is the port with product 2.
            return candidate.vendor == xgunner_vendor && candidate.product == *number;
        });
        if (port == ports.end()) {
            if (!is_known)
                std::fprintf(stderr,
                             "ERROR: gun: no serial port for the XGunner P%u: no vibration or recoil\n",
                             *number);
            continue;
        }
        if (Descriptor opened = serial_open(port->node)) {
            std::printf("gun: XGunner P%u on %s, vibration and recoil driven by the game\n", *number,
                        port->node.c_str());
            gun.emplace(std::move(opened));
        } else if (!is_known) {
            std::fprintf(stderr,
                         "ERROR: gun: %s cannot be opened (%d): no vibration or recoil for the XGunner P%u\n",
                         port->node.c_str(), errno, *number);
        }
    }
}

void SerialGuns::shake(std::span<const uint8_t> outputs) const {
    for (size_t player = 0; player < players_.size(); ++player) {
        const std::optional<SerialGun>& gun = players_[player].gun;
        if (!gun) continue;
        // Both commands can go out in the same frame, and they are repeated in each frame while
        // the output is on.
        if (is_told(player, Target::Motor, outputs)) gun->shake();
        if (is_told(player, Target::Recoil, outputs)) gun->recoil();
    }
}

bool SerialGuns::is_told(size_t player, Target target, std::span<const uint8_t> outputs) const {
    // Several motors may drive the same gun. One that is on is enough, and the command is still
    // sent only once per call.
    return std::ranges::any_of(motors_, [&](const Motor& motor) {
        return motor.route == OutputRoute{target, static_cast<uint8_t>(player)} &&
               output_on(outputs, motor.output);
    });
}

}  // namespace ivra
