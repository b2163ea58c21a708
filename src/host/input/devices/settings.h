// Works out how the settings change when a player chooses a device. If the other player had the device, they
// lose it.
#pragma once

#include <span>
#include <string>
#include <vector>

#include "base/settings.h"
#include "host/input/devices/list.h"
#include "host/input/pointing/pointer_devices.h"
#include "options/known_settings.h"

namespace ivra {

class DeviceSettings {
public:
    // The changes go into the section "players.GAME", where GAME is `game`.
    DeviceSettings(const Settings& settings, std::string_view game);

    // `all` contains all plugged-in pads, or all plugged-in joysticks. Identical devices are told apart by
    // their serial numbers or ports.
    std::vector<SettingChange> take_pad(size_t player, const ListedDevice& pad,
                                        std::span<const ListedDevice> all) const;
    std::vector<SettingChange> take_joystick(size_t player, const ListedDevice& joystick,
                                             std::span<const ListedDevice> all) const;
    // All light guns, each with the player who has it in this game.
    std::vector<ListedGun> guns(const PointerDevices& devices) const { return devices.listed(gun_lines_); }
    std::vector<SettingChange> take_gun(size_t player, const ListedGun& gun) const;
    SettingChange remove_gun(size_t player) const;
    SettingChange play_with(size_t player, DeviceKind kind) const;
    // `usual` is true if the game hides the cursor by default. This depends on the game's bindings.
    std::vector<SettingChange> hide_cursor(bool hidden, bool usual) const;

private:
    struct Line {
        const char* key;  // the setting's name without the player's number
        std::string ChosenDevices::*id;
        std::string ChosenDevices::*path;
    };
    std::vector<SettingChange> take(const Line& line, size_t player, const ListedDevice& device,
                                    std::span<const ListedDevice> all) const;
    SettingChange change(const std::string& key, size_t player, std::optional<std::string> value) const;

    const std::string section_;
    const PlayerSettings players_;  // the players' settings before the change
    GunNames gun_lines_;
};

}  // namespace ivra
