// The players of the edited game, and their devices. If the game is running, these are the devices in use.
// Otherwise, they are the devices that the players would get at the game's next start.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "host/input/controls.h"
#include "host/input/devices/list.h"
#include "host/input/player_devices.h"
#include "host/input/pointing/pointer_devices.h"
#include "host/ui/edited_game.h"
#include "options/choices.h"
#include "options/known_settings.h"

namespace ivra {

struct EditedPlayer {
    DeviceKind plays_with = DeviceKind::Keyboard;
    const Pad* pad = nullptr;
    int pad_kind = 0;  // 0: no pad
    const Joystick* joystick = nullptr;
    std::optional<PointerDevice> gun;  // the player's own light gun or mouse
    // Always true for player 1, who has the system's mouse. True for player 2 only if `gun` is set.
    bool has_mouse = false;
    std::optional<Aim> aim;

    // The kinds of bindings that the player's device can have.
    std::vector<Binding::Kind> kinds() const;
};

class EditedPlayers {
public:
    EditedPlayers(EditedGame& game, const Choices& choices, Controls& controls, const Keyboard& keyboard)
        : game_(game), choices_(choices), controls_(controls), keyboard_(keyboard) {}

    // Updates the results of the functions below. Call this after every event, because a device may have been
    // unplugged. This also lets the players try out the light guns that they chose for the edited game, until
    // leave() is called.
    void look();
    void leave() { controls_.pointers().lend({}); }
    // True if look() would find a change. Check this even without an event, because a light gun can move or
    // be plugged in without one.
    bool have_changed();
    // The size of the window that the players point at.
    void set_window(float width, float height) { width_ = width, height_ = height; }

    const EditedPlayer& operator[](size_t player) const { return players_[player]; }
    const PlayerSettings& settings() const { return settings_; }
    PlayerDevices devices(size_t player) const;  // what the player is pressing and moving

    // All pads and joysticks that are plugged in. ListedDevice::player is the player who has the device in
    // the edited game.
    const std::vector<ListedDevice>& pads() const { return pads_; }
    const std::vector<ListedDevice>& joysticks() const { return joysticks_; }
    const std::vector<ListedGun>& guns() const { return guns_; }  // mice and light guns, even if unplugged

    bool has_control(ControlRole role, std::optional<size_t> player = {}) const;
    bool has_two() const { return has_two_; }  // true if the game has two players

private:
    struct Seen {  // what the results of look() depend on
        std::string game;
        uint32_t choices = 0, guns = 0;
        std::vector<uint32_t> devices;
        bool operator==(const Seen&) const = default;
    };
    Seen seen_now();
    Aims aims_now();
    void list_devices();
    void give_devices();
    void take_up(size_t player);

    EditedGame& game_;
    const Choices& choices_;
    Controls& controls_;
    const Keyboard& keyboard_;

    double width_ = 0, height_ = 0;
    Seen seen_;
    PlayerSettings settings_;
    bool has_two_ = false;
    std::vector<ListedDevice> pads_, joysticks_;
    std::vector<ListedGun> guns_;
    std::vector<const JoystickState*> joystick_states_;
    std::array<EditedPlayer, 2> players_;
};

}  // namespace ivra
