/*
 * Opens the plugged-in pads and joysticks, shares them out between two players, and routes SDL's
 * events to them. The constructor opens all devices first and shares them out once. Later,
 * plugging, unplugging and changed settings lead to a new choice, under a rule that fits the
 * occasion. The result goes to pad_ids_ or joystick_ids_, and remember() records it in the
 * GamepadSystem, where the next choice looks up what each player had last. The system object holds
 * this record, so it carries over to the next Devices object built on the same system.
 */
#include "host/input/devices/devices.h"

#include <SDL3/SDL_stdinc.h>

#include <algorithm>
#include <cstdio>
#include <utility>

#include "platform/c_pointer.h"

namespace ivra {

namespace {

// The inner braces fill WantedDevice by position, so the GUID must come before the path.
WantedDevices wanted_pads(const PlayerSettings& settings) {
    const auto& [first, second] = settings.devices;
    return {{{first.pad, first.pad_path}, {second.pad, second.pad_path}}};
}
WantedDevices wanted_joysticks(const PlayerSettings& settings) {
    const auto& [first, second] = settings.devices;
    return {{{first.joystick, first.joystick_path}, {second.joystick, second.joystick_path}}};
}

// Sorting by port makes the order independent of when each device was plugged in, so the same
// devices in the same ports are opened in the same order. A null list from SDL gives an empty
// result.
std::vector<uint32_t> device_ids(SDL_JoystickID* (*list)(int*)) {
    int count = 0;
    const CPointer<SDL_JoystickID[], SDL_free> ids(list(&count));
    std::vector<PluggedDevice> devices;
    for (int i = 0; ids && i < count; ++i) devices.push_back(plugged_device(ids[i], nullptr));
    return in_order_of_ports(devices);
}

// With a second player, player 1 can take over a lone device only if player 1 had one, too.
// Without a second player, a lone device goes to player 1 in any case.
AssignmentRule rule_when_chosen(const Game& game) {
    return has_second_player(game) ? AssignmentRule::Reassign : AssignmentRule::PreferPlayer1;
}

void tell_choice(const char* kind, const PluggedDevice& device, size_t player) {
    std::printf("%s: '%s' (%s) for player %zu\n", kind, device.name.c_str(), device.path.c_str(), player + 1);
}

}  // namespace

// when_plugged_ is initialised from when_chosen_, so when_chosen_ must be declared first in the
// class. In a game for one player both are PreferPlayer1. Otherwise, plugging uses KeepDevices and
// choosing uses Reassign.
Devices::Devices(GamepadSystem& system, const Game& game, const PlayerSettings& settings, PadTunings tunings,
                 OpenWheelMotor open_motor)
    : system_(system),
      tunings_(std::move(tunings)),
      is_steered_(has_control(game, ControlRole::Steer)),
      when_chosen_(rule_when_chosen(game)),
      when_plugged_(has_second_player(game) ? AssignmentRule::KeepDevices : when_chosen_),
      open_motor_(std::move(open_motor)) {
    // add_pad() and add_joystick() only open devices here. The choice waits until all are known,
    // so a device opened early gains no advantage.
    for (const SDL_JoystickID id : device_ids(SDL_GetGamepads)) add_pad(id);
    for (const SDL_JoystickID id : device_ids(SDL_GetJoysticks)) add_joystick(id);
    wanted_pads_ = wanted_pads(settings);
    wanted_joysticks_ = wanted_joysticks(settings);
    // After a reset, and in the library, the players keep their devices.
    const bool is_another_game = std::exchange(system.game, game.name) != game.name && game.is_played;
    const AssignmentRule rule = is_another_game ? when_chosen_ : when_plugged_;
    choose_pads(rule);
    choose_joysticks(rule);
    // This must follow choose_pads(), which decides which pads are left over.
    for (const auto& pad : pads_) tell_if_waiting(*pad);
}

std::optional<Hotkey> Devices::handle_event(const SDL_Event& event, const Hotkeys& hotkeys) {
    switch (event.type) {
        case SDL_EVENT_GAMEPAD_ADDED:
            // False for a pad that is already open, such as one that the constructor found and SDL
            // then reports as added. The players' devices then stay as they are.
            if (!add_pad(event.gdevice.which)) break;
            choose_pads(when_plugged_);
            tell_if_waiting(*pads_.back());
            break;
        case SDL_EVENT_GAMEPAD_REMOVED:
            // A new choice lets a waiting pad take the place of the lost one.
            if (remove("pad", pads_, event.gdevice.which)) choose_pads(when_plugged_);
            break;
        case SDL_EVENT_GAMEPAD_AXIS_MOTION:
            if (Pad* const pad = find(pads_, event.gaxis.which))
                pad->axis_event(event.gaxis.axis, event.gaxis.value);
            break;
        case SDL_EVENT_GAMEPAD_BUTTON_DOWN:
        case SDL_EVENT_GAMEPAD_BUTTON_UP:
            if (Pad* const pad = find(pads_, event.gbutton.which))
                return pad->button_event(event.gbutton.button, event.gbutton.down, hotkeys);
            break;

        case SDL_EVENT_JOYSTICK_ADDED:
            if (add_joystick(event.jdevice.which)) choose_joysticks(when_plugged_);
            break;
        case SDL_EVENT_JOYSTICK_REMOVED:
            if (remove("joystick", joysticks_, event.jdevice.which)) choose_joysticks(when_plugged_);
            break;
        case SDL_EVENT_JOYSTICK_AXIS_MOTION:
            if (Joystick* const joystick = find(joysticks_, event.jaxis.which))
                joystick->axis_event(event.jaxis.axis, event.jaxis.value);
            break;
        case SDL_EVENT_JOYSTICK_BUTTON_DOWN:
        case SDL_EVENT_JOYSTICK_BUTTON_UP:
            if (Joystick* const joystick = find(joysticks_, event.jbutton.which))
                joystick->button_event(event.jbutton.button, event.jbutton.down);
            break;
        case SDL_EVENT_JOYSTICK_HAT_MOTION:
            if (Joystick* const joystick = find(joysticks_, event.jhat.which))
                joystick->hat_event(event.jhat.hat, event.jhat.value);
            break;
        default: break;
    }
    return {};
}

void Devices::end_frame() {
    for (const auto& pad : pads_) pad->end_frame();
    for (const auto& joystick : joysticks_) joystick->end_frame();
}

void Devices::ignore_held() {
    for (const auto& pad : pads_) pad->ignore_held();
    for (const auto& joystick : joysticks_) joystick->ignore_held();
}

void Devices::set_away(bool away) {
    // Kept for devices that are plugged in later: add_pad() and add_joystick() pass it on to them.
    is_away_ = away;
    for (const auto& pad : pads_) pad->set_away(away);
    for (const auto& joystick : joysticks_) joystick->set_away(away);
}

bool Devices::add_pad(SDL_JoystickID id) {
    auto pad = find(pads_, id) ? nullptr : Pad::open(id, tunings_);
    if (!pad) return false;
    pad->set_away(is_away_);
    pads_.push_back(std::move(pad));
    return true;
}

bool Devices::add_joystick(SDL_JoystickID id) {
    // SDL lists gamepads as joysticks, too, and these are handled as pads.
    if (SDL_IsGamepad(id) || find(joysticks_, id)) return false;
    // The axis rests are stored in the system under the device's id, so they outlast this object.
    auto joystick = Joystick::open(id, system_.axis_rests[id], open_motor_);
    if (!joystick) return false;
    joystick->set_away(is_away_);
    joysticks_.push_back(std::move(joystick));
    return true;
}

void Devices::tell_if_waiting(const Pad& pad) const {
    if (!std::ranges::count(pad_ids_, pad.device().id))
        std::printf("pad: '%s' waits, both players have one\n", pad.device().name.c_str());
}

template <class Device>
bool Devices::remove(const char* kind, std::vector<std::unique_ptr<Device>>& devices, SDL_JoystickID id) {
    const Device* const device = find(devices, id);
    if (!device) return false;
    std::printf("%s: '%s' unplugged\n", kind, device->device().name.c_str());
    std::erase_if(devices, [&](const auto& plugged) { return plugged.get() == device; });
    return true;
}

// Changes nothing, so pads_in() can use it to ask about another game. The players' last pads come
// from system_.pads, not from pad_ids_.
PlayerIds Devices::fitting_pads(const WantedDevices& wanted_devices, AssignmentRule rule) const {
    std::vector<PluggedDevice> plugged;
    for (const auto& pad : pads_) plugged.push_back(pad->device());
    return choose_devices(plugged, wanted_devices, system_.pads, rule);
}

PlayerIds Devices::fitting_joysticks(const WantedDevices& wanted_devices, bool is_steered,
                                     AssignmentRule rule) const {
    std::vector<PluggedDevice> wheels;
    std::vector<PluggedDevice> others;
    for (const auto& joystick : joysticks_)
        (joystick->is_wheel() ? wheels : others).push_back(joystick->device());
    // Without steering, wheels are left out altogether, so no player gets one even if nothing else
    // is plugged in.
    return is_steered ? choose_wheels(wheels, others, wanted_devices, system_.joysticks, rule)
                      : choose_devices(others, wanted_devices, system_.joysticks, rule);
}

// Answers which pads the players would get if this game were chosen, without handing any over.
PlayerIds Devices::pads_in(const Game& game, const PlayerSettings& settings) const {
    return fitting_pads(wanted_pads(settings), rule_when_chosen(game));
}

PlayerIds Devices::joysticks_in(const Game& game, const PlayerSettings& settings) const {
    return fitting_joysticks(wanted_joysticks(settings), has_control(game, ControlRole::Steer),
                             rule_when_chosen(game));
}

// Stores each player's current device in `own`. If `rule` is KeepDevices, an unplugged device stays in `own`,
// so that the player gets it back later.
template <class Device>
void Devices::remember(LastDevices& own, const std::vector<std::unique_ptr<Device>>& devices,
                       const PlayerIds& ids, const WantedDevices& wanted_devices, AssignmentRule rule) {
    // True if player 2 had the only device and has switched it off, and the settings choose no device. The
    // entry then stays, so that player 2 gets the device back, even in another game for two players.
    const bool is_off =
        own[0].id == 0 && ids[0] == 0 && !find(devices, own[1].id) && wanted_devices == WantedDevices();
    // Example with KeepDevices: player 1's pad has id 3 and is unplugged, with no other to replace
    // it. The entry stays. When the pad returns to its port as id 8, its GUID and lasting name
    // still match, so player 1 gets it back and the entry is updated to id 8.
    const bool may_come_back = rule == AssignmentRule::KeepDevices || is_off;
    for (size_t player = 0; player < own.size(); ++player) {
        if (const Device* const device = find(devices, ids[player]))
            own[player] = device->device();
        else if (!may_come_back)
            own[player] = {};
    }
}

void Devices::choose_pads(AssignmentRule rule) {
    // The choice reads system_.pads, so it must come before remember() overwrites those entries.
    const PlayerIds before = std::exchange(pad_ids_, fitting_pads(wanted_pads_, rule));
    remember(system_.pads, pads_, pad_ids_, wanted_pads_, rule);
    for (size_t player = 0; player < before.size(); ++player) {
        const Pad* const own = pad(player);
        if (own && pad_ids_[player] != before[player]) tell_choice("pad", own->device(), player);
    }
}

void Devices::choose_joysticks(AssignmentRule rule) {
    const PlayerIds before =
        std::exchange(joystick_ids_, fitting_joysticks(wanted_joysticks_, is_steered_, rule));
    remember(system_.joysticks, joysticks_, joystick_ids_, wanted_joysticks_, rule);
    for (size_t player = 0; player < before.size(); ++player) {
        if (joystick_ids_[player] == before[player]) continue;
        // Null if the joystick was unplugged. Otherwise it is still open and must be let go, even
        // if the other player has it now.
        if (Joystick* const lost = find(joysticks_, before[player])) lost->let_go();
        if (const Joystick* const found = joystick(player)) tell_choice("joystick", found->device(), player);
    }
}

void Devices::take_settings(const PlayerSettings& settings, PadTunings tunings) {
    tunings_ = std::move(tunings);
    // Pads that are already open need the new tunings now. Later ones receive them in add_pad().
    for (const auto& pad : pads_) pad->tune(tunings_);
    const WantedDevices pads = wanted_pads(settings), joysticks = wanted_joysticks(settings);
    // Taking the value out makes it count once. It forces a new choice even if the settings are
    // unchanged, for example when a player picks the same device again.
    const std::optional<DeviceKind> chosen = std::exchange(new_choice_, {});
    // The exchange must stand on the left of ||, so that the new wishes are stored in every case.
    // If neither condition holds, the players keep their pads, whatever else has changed in the
    // settings.
    if (std::exchange(wanted_pads_, pads) != pads || chosen == DeviceKind::Pad) choose_pads(when_chosen_);
    if (std::exchange(wanted_joysticks_, joysticks) != joysticks || chosen == DeviceKind::Joystick)
        choose_joysticks(when_chosen_);
}

DeviceKind device_in_hand(const ChosenDevices& chosen, const Pad* pad, const Joystick* joystick,
                          bool is_steered) {
    // A chosen light gun counts as Keyboard, even if the player's chosen kind is a pad or
    // joystick.
    const bool is_keyboard = chosen.kind == DeviceKind::Keyboard || !chosen.gun.empty();
    if (is_keyboard || (!pad && !joystick)) return DeviceKind::Keyboard;
    // What is plugged in outweighs the chosen kind: with Joystick chosen but only a pad present,
    // the result is Pad.
    if (!pad || !joystick) return pad ? DeviceKind::Pad : DeviceKind::Joystick;
    // Both pointers are valid from here on. Possible pedals do not count as suitable for steering,
    // so the pad is preferred to them unless the player has chosen a kind.
    const bool suits_joystick = is_steered && !joystick->may_be_pedals();
    return chosen.kind.value_or(suits_joystick ? DeviceKind::Joystick : DeviceKind::Pad);
}

}  // namespace ivra
