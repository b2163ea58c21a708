// Makes XGunner light guns shake and recoil, by sending commands to their serial ports. The player chooses
// which of the cabinet's motors drive a gun.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "library/game.h"
#include "options/known_settings.h"
#include "platform/system_devices.h"

namespace ivra {

class SerialGun {
public:
    explicit SerialGun(Descriptor port);
    ~SerialGun();  // ends Ivra's control of the gun
    SerialGun(const SerialGun&) = delete;
    SerialGun& operator=(const SerialGun&) = delete;

    bool is_plugged() const;
    void shake() const;
    void recoil() const;

private:
    const Descriptor port_;
};

class SerialGuns {
public:
    using Numbers = std::array<std::optional<uint16_t>, 2>;  // the number of each player's XGunner

    SerialGuns(const std::vector<GameOutput>& outputs, const OutputRoutes& routes) {
        take_routes(outputs, routes);
    }
    void take_routes(const std::vector<GameOutput>& outputs, const OutputRoutes& routes);

    // Call this whenever devices were plugged in or unplugged, or the settings for guns have changed.
    void connect(const Numbers& numbers, const std::vector<PluggedSerialPort>& ports);

    // Call this after each frame, with Board::outputs().
    void shake(std::span<const uint8_t> outputs) const;

private:
    struct Motor {
        uint32_t output = 0;
        OutputRoute route;
    };
    struct Player {
        std::optional<uint16_t> number;  // the number of the gun that the last connect() looked for
        std::optional<SerialGun> gun;
    };

    bool is_told(size_t player, OutputRoute::Target target, std::span<const uint8_t> outputs) const;

    std::vector<Motor> motors_;
    std::array<Player, 2> players_;
};

}  // namespace ivra
