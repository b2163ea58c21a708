/*
 * Keeps the open pads and joysticks and gives each of two players at most one of each kind. SDL's
 * events enter through handle_event(), which passes axis, button and hat changes to the device
 * with that id. When a device is added or removed, the choice is made again for both players. A
 * choice combines the stored wishes with the current ids and replaces pad_ids_ or joystick_ids_.
 * The constructor must store the wishes before it opens devices, since each added device triggers
 * a choice at once.
 */
#include "host/input/devices.h"

#include <SDL3/SDL_error.h>
#include <SDL3/SDL_hints.h>
#include <SDL3/SDL_init.h>
#include <SDL3/SDL_stdinc.h>

#include <algorithm>
#include <cstdio>
#include <utility>

#include "base/environment.h"

namespace ivra {

namespace {

// The paths as they are at this start of the system.
PlayerWishes resolved(PlayerWishes wishes) {
    // Works on a copy, so the stored wishes keep their links. Links are resolved anew at each
    // choice, as the device behind one may have been plugged in since the last choice.
    for (WantedDevice& wanted : wishes) wanted.path = resolve_device_path(wanted.path);
    return wishes;
}

// Stores the wish and withdraws the other player's claim to the same device, so that the two do
// not compete for it. `1 - player` needs a player of 0 or 1. An id of 0 or an empty path claims
// nothing. The other player's GUID stays as it is.
void give(PlayerWishes& wishes, size_t player, const WantedDevice& device) {
    WantedDevice& others = wishes[1 - player];
    if (device.id != 0 && others.id == device.id) others.id = 0;
    // Both sides are resolved, because one wish may hold a link and the other the path that it
    // leads to.
    if (!others.path.empty() && resolve_device_path(others.path) == resolve_device_path(device.path))
        others.path.clear();
    wishes[player] = device;
}

// The caller of SDL's list functions owns the list and must release it with SDL_free(). A null
// list gives an empty vector.
std::vector<SDL_JoystickID> device_ids(SDL_JoystickID* (*list)(int*)) {
    int count = 0;
    const std::unique_ptr<SDL_JoystickID, decltype(&SDL_free)> ids(list(&count), SDL_free);
    return ids ? std::vector(ids.get(), ids.get() + count) : std::vector<SDL_JoystickID>();
}

void tell_choice(const char* kind, const PluggedDevice& device, size_t player) {
    std::printf("%s: '%s' (%s) for player %zu\n", kind, device.name.c_str(), device.path.c_str(), player + 1);
}

}  // namespace

bool controllers_are_wanted() {
    return env_text("IVRA_CONTROLLERS") != "none";
}

GamepadSystem::GamepadSystem() {
    if (!controllers_are_wanted()) return;
    // This must come before SDL_InitSubSystem(), because SDL reads the hint when it starts its
    // joystick drivers.
    SDL_SetHint("SDL_JOYSTICK_HIDAPI_LG4FF", "0");  // else SDL drives these wheels itself, without force
    runs_ = SDL_InitSubSystem(SDL_INIT_GAMEPAD);
    if (!runs_) std::fprintf(stderr, "ERROR: no gamepads: %s\n", SDL_GetError());
}

GamepadSystem::~GamepadSystem() {
    // SDL counts how often a subsystem is started, so a failed or skipped start must not be
    // followed by a quit.
    if (runs_) SDL_QuitSubSystem(SDL_INIT_GAMEPAD);
}

Devices::Devices(const PlayerSettings& settings, PadTunings tunings, bool is_steered,
                 OpenWheelMotor open_motor)
    : tunings_(std::move(tunings)), is_steered_(is_steered), open_motor_(std::move(open_motor)) {
    for (size_t player = 0; player < settings.devices.size(); ++player) {
        const ChosenDevices& chosen = settings.devices[player];
        pad_wishes_[player] = {.guid = chosen.pad, .path = chosen.pad_path};
        joystick_wishes_[player] = {.guid = chosen.joystick, .path = chosen.joystick_path};
    }
    for (const SDL_JoystickID id : device_ids(SDL_GetGamepads)) add_pad(id);
    for (const SDL_JoystickID id : device_ids(SDL_GetJoysticks)) add_joystick(id);
}

// Only a pad's button can return a hotkey. Events from unknown ids are dropped, because find()
// gives null for them.
std::optional<Hotkey> Devices::handle_event(const SDL_Event& event, const Hotkeys& hotkeys) {
    switch (event.type) {
        case SDL_EVENT_GAMEPAD_ADDED: add_pad(event.gdevice.which); break;
        case SDL_EVENT_GAMEPAD_REMOVED:
            if (remove("pad", pads_, event.gdevice.which)) choose_pads();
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

        case SDL_EVENT_JOYSTICK_ADDED: add_joystick(event.jdevice.which); break;
        case SDL_EVENT_JOYSTICK_REMOVED:
            if (remove("joystick", joysticks_, event.jdevice.which)) choose_joysticks();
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

void Devices::add_pad(SDL_JoystickID id) {
    // SDL also sends "added" events for devices that were present at its start, so the constructor
    // may have opened this one already.
    if (find(pads_, id)) return;
    auto pad = Pad::open(id, tunings_);
    if (!pad) return;
    // choose_pads() considers only the pads in this list, so the new pad must be in it first.
    pads_.push_back(std::move(pad));
    choose_pads();
    if (!std::ranges::count(pad_ids_, id))
        std::printf("pad: '%s' waits, both players have one\n", pads_.back()->device().name.c_str());
}

void Devices::add_joystick(SDL_JoystickID id) {
    // SDL lists every gamepad as a joystick, too. Without this check, one device would be in both
    // lists.
    if (SDL_IsGamepad(id) || find(joysticks_, id)) return;
    auto joystick = Joystick::open(id, open_motor_);
    if (!joystick) return;
    joysticks_.push_back(std::move(joystick));
    choose_joysticks();
}

template <class Device>
bool Devices::remove(const char* kind, std::vector<std::unique_ptr<Device>>& devices, SDL_JoystickID id) {
    const Device* const device = find(devices, id);
    if (!device) return false;
    // The name must be printed before the erase, which destroys the device and leaves `device`
    // dangling.
    std::printf("%s: '%s' unplugged\n", kind, device->device().name.c_str());
    std::erase_if(devices, [&](const auto& plugged) { return plugged.get() == device; });
    return true;
}

void Devices::choose_pads() {
    std::vector<PluggedDevice> plugged;
    for (const auto& pad : pads_) plugged.push_back(pad->device());
    // The new ids are computed before the exchange stores them, so the choice still sees who has
    // which pad now.
    const PlayerIds before =
        std::exchange(pad_ids_, choose_devices(plugged, resolved(pad_wishes_), pad_ids_));
    for (size_t player = 0; player < before.size(); ++player) {
        const Pad* const own = pad(player);
        if (own && pad_ids_[player] != before[player]) tell_choice("pad", own->device(), player);
    }
}

void Devices::choose_joysticks() {
    std::vector<PluggedDevice> wheels;
    std::vector<PluggedDevice> others;
    // Wheels are kept apart because a game without steering is offered only the others.
    for (const auto& joystick : joysticks_)
        (joystick->is_wheel() ? wheels : others).push_back(joystick->device());
    const PlayerWishes wishes = resolved(joystick_wishes_);
    const PlayerIds before =
        std::exchange(joystick_ids_, is_steered_ ? choose_wheels(wheels, others, wishes, joystick_ids_)
                                                 : choose_devices(others, wishes, joystick_ids_));
    for (size_t player = 0; player < before.size(); ++player) {
        if (joystick_ids_[player] == before[player]) continue;
        // The joystick may still be plugged in and now belong to the other player or to nobody. If
        // ids 5 and 7 swap players, both are let go. If it was unplugged, find() gives null.
        if (Joystick* const lost = find(joysticks_, before[player])) lost->let_go();
        if (const Joystick* const own = joystick(player)) tell_choice("joystick", own->device(), player);
    }
}

void Devices::give_pad(size_t player, const WantedDevice& pad) {
    give(pad_wishes_, player, pad);
    choose_pads();
}

void Devices::give_joystick(size_t player, const WantedDevice& joystick) {
    give(joystick_wishes_, player, joystick);
    choose_joysticks();
}

}  // namespace ivra
