// All pads and joysticks that are plugged in, and who plays with which. They come and go at any time; SDL
// tells of those that are there already as if they were just plugged in.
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
    // Only a game that is steered gives wheels to its players, and before all other joysticks.
    Devices(GamepadSystem& system, const Game& game, const PlayerSettings& settings, PadTunings tunings,
            OpenWheelMotor open_motor);

    // The hotkey that a pad asks for so.
    std::optional<Hotkey> handle_event(const SDL_Event& event, const Hotkeys& hotkeys);
    void end_frame();
    void ignore_held();
    void set_away(bool away);  // while another window is active, they can only be let go

    // A player's own; null: none.
    Pad* pad(size_t player) const { return find(pads_, pad_ids_[player]); }
    Joystick* joystick(size_t player) const { return find(joysticks_, joystick_ids_[player]); }

    const std::vector<std::unique_ptr<Pad>>& pads() const { return pads_; }
    const std::vector<std::unique_ptr<Joystick>>& joysticks() const { return joysticks_; }

    // Who would play another game with which of them.
    PlayerIds pads_in(const Game& game, const PlayerSettings& settings) const;
    PlayerIds joysticks_in(const Game& game, const PlayerSettings& settings) const;

    // What the settings say now.
    void take_settings(const PlayerSettings& settings, PadTunings tunings);
    // A player has just chosen a pad or a joystick: the next settings count, even if they say what they said.
    void expect_choice(DeviceKind kind) { new_choice_ = kind; }

private:
    template <class Device>
    static Device* find(const std::vector<std::unique_ptr<Device>>& devices, uint32_t id) {
        for (const auto& device : devices) {
            if (device->device().id == id) return device.get();
        }
        return nullptr;
    }
    // These are false when nothing changed.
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
    const AssignmentRule when_chosen_;   // also as another game begins
    const AssignmentRule when_plugged_;  // as one comes or goes
    const OpenWheelMotor open_motor_;

    std::vector<std::unique_ptr<Pad>> pads_;  // these as they were plugged in
    std::vector<std::unique_ptr<Joystick>> joysticks_;
    PlayerIds pad_ids_{};
    PlayerIds joystick_ids_{};
    WantedDevices wanted_pads_;
    WantedDevices wanted_joysticks_;
    std::optional<DeviceKind> new_choice_;
    bool is_away_ = false;
};

// What a player plays with who has these devices.
DeviceKind device_in_hand(const ChosenDevices& chosen, bool has_pad, bool has_joystick, bool is_steered);

}  // namespace ivra
