/*
 * Works out which devices each player of the edited game has, and keeps the answer until something
 * changes. look() compares a fresh snapshot from seen_now() with the last one, and reads the
 * settings and device lists again only if they differ. On every call it also renews the lent guns,
 * the joystick states, the players' device pointers and their aims. have_changed() makes the same
 * comparison without storing anything, and devices() hands out the state that look() collected.
 */
#include "host/ui/controls/edited_players.h"

#include <algorithm>
#include <utility>

#include "host/input/devices/settings.h"

namespace ivra {

namespace {

// The position in the list is the player's number, counted from 0. An id that is not in the list
// belongs to no player.
std::optional<size_t> player_of(const PlayerIds& ids, uint32_t id) {
    const auto found = std::ranges::find(ids, id);
    return found == ids.end() ? std::nullopt : std::optional(static_cast<size_t>(found - ids.begin()));
}

template <class Device>
const Device* find_device(const std::vector<std::unique_ptr<Device>>& devices,
                          const std::vector<ListedDevice>& listed, size_t player) {
    // The list knows the player and the device's id, but not the device object, so the object is
    // then found by that id. The result is null if either search fails, and it is not owned by the
    // caller.
    const auto own = std::ranges::find(listed, player, &ListedDevice::player);
    if (own == listed.end()) return nullptr;
    const auto found =
        std::ranges::find(devices, own->device.id, [](const auto& device) { return device->device().id; });
    return found == devices.end() ? nullptr : found->get();
}

}  // namespace

std::vector<Binding::Kind> EditedPlayer::kinds() const {
    using Kind = Binding::Kind;
    // A pad or joystick in hand comes first, even if the player also has a gun.
    if (plays_with == DeviceKind::Pad) return {Kind::Pad};
    if (plays_with == DeviceKind::Joystick) return {Kind::Joystick};
    // A light gun may report its buttons as any of these.
    if (gun) return {Kind::Key, Kind::Mouse, Kind::Joystick, Kind::Pad};
    return has_mouse ? std::vector{Kind::Key, Kind::Mouse} : std::vector{Kind::Key};
}

bool EditedPlayers::has_control(ControlRole role, std::optional<size_t> player) const {
    // The namespace is needed, because the member function hides the free function of the same
    // name.
    return ivra::has_control(game_.game(), role, player);
}

void EditedPlayers::look() {
    if (Seen now = seen_now(); now != seen_) {
        // This has to come first, because the settings and the lists below are read for
        // seen_.game.
        seen_ = std::move(now);
        settings_ = player_settings(choices_.settings(), seen_.game);
        has_two_ = !seen_.game.empty() && has_second_player(game_.game());
        list_devices();
        if (!game_.runs()) give_devices();
    }
    GunNames guns;
    std::ranges::transform(settings_.devices, guns.begin(), &ChosenDevices::gun);
    const bool lends = !game_.runs() && controllers_are_wanted();
    // This runs on every call, because whether the game runs is not part of the snapshot. An empty
    // value ends the lending.
    controls_.pointers().lend(lends ? std::optional(guns) : std::nullopt);
    joystick_states_.clear();
    for (const auto& joystick : controls_.devices().joysticks())
        joystick_states_.push_back(&joystick->state());
    // Read after lend(), which can change the pointers that the aims come from.
    const Aims aims = aims_now();
    for (size_t player = 0; player < players_.size(); ++player) {
        take_up(player);
        players_[player].aim = aims[player];
    }
}

bool EditedPlayers::have_changed() {
    const Aims aims = aims_now();
    return seen_now() != seen_ || aims[0] != players_[0].aim || aims[1] != players_[1].aim;
}

Aims EditedPlayers::aims_now() {
    // While the window's size is unknown, a mouse that is used as a gun would end up in the corner.
    if (width_ <= 0) return {};
    const PictureGeometry::Area window = {0, 0, width_, height_};
    // The whole window serves as both picture and display, so the aims refer to the window.
    return controls_.pointers().aims_at_rest(
        {.window_width = width_, .window_height = height_, .picture = window, .display = window});
}

EditedPlayers::Seen EditedPlayers::seen_now() {
    const Devices& devices = controls_.devices();
    Seen seen = {game_.game().name, choices_.version(), 0, {}};
    // Without a gun control in the game, the version stays 0, so changes to guns do not count.
    if (has_control(ControlRole::GunX)) seen.guns = controls_.pointers().devices().version();
    for (const auto& pad : devices.pads()) seen.devices.push_back(pad->device().id);
    for (const auto& joystick : devices.joysticks()) seen.devices.push_back(joystick->device().id);
    // Two entries for each player, with 0 for no device, also reveal a swap. With pads 7 and 9 and
    // no joysticks, the list goes from 7, 9, 7, 0, 9, 0 to 7, 9, 9, 0, 7, 0.
    for (size_t player = 0; player < players_.size(); ++player) {
        seen.devices.push_back(devices.pad(player) ? devices.pad(player)->device().id : 0);
        seen.devices.push_back(devices.joystick(player) ? devices.joystick(player)->device().id : 0);
    }
    return seen;
}

void EditedPlayers::list_devices() {
    pads_ = listed_pads(controls_.devices());
    joysticks_ = listed_joysticks(controls_.devices());
    guns_.clear();
    if (has_control(ControlRole::GunX))
        guns_ = DeviceSettings(choices_.settings(), seen_.game).guns(controls_.pointers().devices());
}

// Replaces the players in the lists with those that the game would have at its next start, so it
// needs list_devices() first.
void EditedPlayers::give_devices() {
    const PlayerIds pads = controls_.devices().pads_in(game_.game(), settings_);
    const PlayerIds joysticks = controls_.devices().joysticks_in(game_.game(), settings_);
    for (ListedDevice& pad : pads_) pad.player = player_of(pads, pad.device.id);
    for (ListedDevice& joystick : joysticks_) joystick.player = player_of(joysticks, joystick.device.id);
}

void EditedPlayers::take_up(size_t number) {
    EditedPlayer& player = players_[number];
    const Devices& devices = controls_.devices();
    player.pad = find_device(devices.pads(), pads_, number);
    player.pad_kind = player.pad ? pad_kind(*player.pad) : 0;
    player.joystick = find_device(devices.joysticks(), joysticks_, number);
    const ChosenDevices& chosen = settings_.devices[number];
    // Needs the pad and joystick found above.
    player.plays_with = device_in_hand(chosen, player.pad, player.joystick, has_control(ControlRole::Steer));
    const auto gun = std::ranges::find(guns_, number, &ListedGun::player);
    player.gun = gun == guns_.end() ? std::nullopt : std::optional(gun->device);
    player.has_mouse = number == 0 || player.gun;
}

// The pointers lead into the device objects, so call look() after an event before using this
// again.
PlayerDevices EditedPlayers::devices(size_t player) const {
    const EditedPlayer& own = players_[player];
    return {.keyboard = keyboard_,
            .pad = own.pad ? &own.pad->state() : nullptr,
            .joystick = own.joystick ? &own.joystick->state() : nullptr,
            .plays_with_joystick = own.plays_with == DeviceKind::Joystick,
            .joysticks = joystick_states_,
            .aim = own.aim};
}

}  // namespace ivra
