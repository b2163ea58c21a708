// Keeps track of the plugged-in pads and joysticks, and of the players who use them. Devices can be plugged
// in and unplugged at any time. SDL also sends a "device added" event for devices that were plugged in before
// Ivra started.
#pragma once

#include <SDL3/SDL_events.h>

#include <array>
#include <cstdint>
#include <memory>
#include <optional>
#include <vector>

#include "host/input/devices/choice.h"
#include "host/input/devices/gamepad_system.h"
#include "host/input/devices/joystick.h"
#include "host/input/devices/pad.h"
#include "host/input/devices/wheel_force.h"
#include "library/game.h"
#include "options/hotkeys.h"
#include "options/known_settings.h"

namespace ivra {

class Devices {
public:
    // In a game with a steering wheel, players get wheels rather than other joysticks. In all other games,
    // they get no wheels.
    Devices(GamepadSystem& system, const Game& game, const PlayerSettings& settings, PadTunings tunings,
            OpenWheelMotor open_motor);

    // Returns the hotkey that the event triggers on a pad, if any.
    std::optional<Hotkey> handle_event(const SDL_Event& event, const Hotkeys& hotkeys);
    void end_frame();
    void ignore_held();
    void set_away(bool away);  // while another window is active, players can only let go of what they hold

    // Null if the player has no such device.
    Pad* pad(size_t player) const { return find(pads_, pad_ids_[player]); }
    Joystick* joystick(size_t player) const { return find(joysticks_, joystick_ids_[player]); }

    const std::vector<std::unique_ptr<Pad>>& pads() const { return pads_; }
    const std::vector<std::unique_ptr<Joystick>>& joysticks() const { return joysticks_; }

    // The devices that the players would get in another game.
    PlayerIds pads_in(const Game& game, const PlayerSettings& settings) const;
    PlayerIds joysticks_in(const Game& game, const PlayerSettings& settings) const;

    // Applies changed settings.
    void take_settings(const PlayerSettings& settings, PadTunings tunings);
    // Call this when a player has just chosen a pad or joystick. The next take_settings() then assigns the
    // devices again, even if the settings are unchanged.
    void expect_choice(DeviceKind kind) { new_choice_ = kind; }

private:
    template <class Device>
    static Device* find(const std::vector<std::unique_ptr<Device>>& devices, uint32_t id) {
        for (const auto& device : devices) {
            if (device->device().id == id) return device.get();
        }
        return nullptr;
    }
    // These return false if nothing changed.
    bool add_pad(SDL_JoystickID id);
    bool add_joystick(SDL_JoystickID id);
    template <class Device>
    static bool remove(const char* kind, std::vector<std::unique_ptr<Device>>& devices, SDL_JoystickID id);
    PlayerIds fitting_pads(const WantedDevices& wanted_devices, AssignmentRule rule) const;
    PlayerIds fitting_joysticks(const WantedDevices& wanted_devices, bool is_steered,
                                AssignmentRule rule) const;
    void choose_pads(AssignmentRule rule);
    void choose_joysticks(AssignmentRule rule);
    template <class Device>
    static void remember(LastDevices& own, const std::vector<std::unique_ptr<Device>>& devices,
                         const PlayerIds& ids, const WantedDevices& wanted_devices, AssignmentRule rule);
    void tell_if_waiting(const Pad& pad) const;

    GamepadSystem& system_;
    PadTunings tunings_;
    const bool is_steered_;
    const AssignmentRule when_chosen_;   // used after a player has chosen a device or another game has begun
    const AssignmentRule when_plugged_;  // used when a device is plugged in or unplugged
    const OpenWheelMotor open_motor_;

    std::vector<std::unique_ptr<Pad>> pads_;  // in the order in which they were plugged in
    std::vector<std::unique_ptr<Joystick>> joysticks_;
    PlayerIds pad_ids_{};
    PlayerIds joystick_ids_{};
    WantedDevices wanted_pads_;
    WantedDevices wanted_joysticks_;
    std::optional<DeviceKind> new_choice_;
    bool is_away_ = false;
};

// Returns the kind of device that a player uses. This depends on the player's settings and on the devices
// that the player has.
DeviceKind device_in_hand(const ChosenDevices& chosen, const Pad* pad, const Joystick* joystick,
                          bool is_steered);

}  // namespace ivra
