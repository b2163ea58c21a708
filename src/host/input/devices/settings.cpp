/*
 * Turns a choice in the menu into a list of setting changes, without applying them. Pads and
 * joysticks share take(), which gets the names of their settings and the matching fields through a
 * Line. It compares the chosen device with the players' settings as they were at construction, so
 * a new object is needed once the changes are applied. A change without a value drops a setting.
 */
#include "host/input/devices/settings.h"

#include <algorithm>

namespace ivra {

DeviceSettings::DeviceSettings(const Settings& settings, std::string_view game)
    : section_("players." + std::string(game)), players_(player_settings(settings, game)) {
    for (const auto& [key, line] : settings.section(section_)) {
        if (key == "gun1") gun_lines_[0] = line;
        if (key == "gun2") gun_lines_[1] = line;
    }
}

SettingChange DeviceSettings::change(const std::string& key, size_t player,
                                     std::optional<std::string> value) const {
    // Players count from 0 in the code and from 1 in the settings, so "gun" for player 0 becomes
    // "gun1".
    return {section_, key + std::to_string(player + 1), std::move(value)};
}

std::vector<SettingChange> DeviceSettings::take_pad(size_t player, const ListedDevice& pad,
                                                    std::span<const ListedDevice> all) const {
    return take({"p", &ChosenDevices::pad, &ChosenDevices::pad_path}, player, pad, all);
}

std::vector<SettingChange> DeviceSettings::take_joystick(size_t player, const ListedDevice& joystick,
                                                         std::span<const ListedDevice> all) const {
    return take({"joy", &ChosenDevices::joystick, &ChosenDevices::joystick_path}, player, joystick, all);
}

std::vector<SettingChange> DeviceSettings::take(const Line& line, size_t player, const ListedDevice& device,
                                                std::span<const ListedDevice> all) const {
    const PluggedDevice& taken = device.device;
    // This count includes the device itself, so 1 means that its GUID is enough to recognise it.
    const auto equal = std::ranges::count(
        all, taken.guid, [](const ListedDevice& one) -> const std::string& { return one.device.guid; });
    // Some makers give all their devices the same serial number.
    const auto of_that_name = std::ranges::count(
        all, taken.lasting_name,
        [](const ListedDevice& one) -> const std::string& { return one.device.lasting_name; });
    std::optional<std::string> path;
    // Of two equal pads with different serial names, each is saved by that name. If both have the
    // same name, only the port tells them apart. If the chosen text is empty, the next line uses
    // the plain path.
    if (equal > 1) path = of_that_name == 1 ? taken.lasting_name : lasting_device_path(taken.path);
    if (path && path->empty()) path = taken.path;
    const auto path_change = [&](size_t whose, std::optional<std::string> value) {
        SettingChange changed = change(line.key, whose, std::move(value));
        changed.key += "_path";
        return changed;
    };
    // The path is always part of the changes, even without a value, so that a path saved for an
    // earlier device does not remain.
    std::vector<SettingChange> changes = {change(line.key, player, taken.guid + " " + taken.name),
                                          path_change(player, path)};

    // This works only for two players, numbered 0 and 1.
    const size_t other = 1 - player;
    const bool is_others_port = is_at_path(taken, {.path = players_.devices[other].*line.path});
    const bool is_others_kind = players_.devices[other].*line.id == taken.guid;
    // With two equal pads, the other player keeps their own unless its saved path leads to the
    // taken one. With a single pad of this kind, they lose it whatever the path says. If only the
    // path matches, just the path is dropped.
    if (is_others_kind && (equal <= 1 || is_others_port)) changes.push_back(change(line.key, other, {}));
    if (is_others_port || (is_others_kind && equal <= 1)) changes.push_back(path_change(other, {}));
    return changes;
}

std::vector<SettingChange> DeviceSettings::take_gun(size_t player, const ListedGun& gun) const {
    std::vector<SettingChange> changes = {
        change("gun", player, gun.device.key_name + " " + gun.device.display_name)};
    if (gun.player == 1 - player) changes.push_back(remove_gun(1 - player));
    return changes;
}

SettingChange DeviceSettings::remove_gun(size_t player) const {
    return change("gun", player, {});
}

SettingChange DeviceSettings::play_with(size_t player, DeviceKind kind) const {
    // The order must match DeviceKind, whose value is the index.
    constexpr const char* kinds[] = {"keyboard", "pad", "joystick"};
    return change("device", player, kinds[static_cast<size_t>(kind)]);
}

std::vector<SettingChange> DeviceSettings::hide_cursor(bool hidden, bool usual) const {
    SettingChange line = {section_, "hide_cursor", {}};
    // Only a choice that differs from the game's usual behaviour is stored. If the cursor is
    // usually hidden, hiding it leaves no value, and showing it stores "off".
    if (hidden != usual) line.value = hidden ? "on" : "off";
    return {line, {section_, "light_gun_mode", {}}};  // the setting's older name
}

}  // namespace ivra
