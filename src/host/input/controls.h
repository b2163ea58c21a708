// Connects the players' devices to the emulated cabinet. Keys, pads, joysticks, wheels, mice and light guns
// control the game. In return, the cabinet's motors turn the player's wheel, and shake pads and guns.
//
//     Controls controls(keyboard, gamepads, game, settings);
//     while (...) {
//         while (SDL_PollEvent(&event)) {
//             if (const auto hotkey = controls.handle_event(event)) ...
//         }
//         controls.set_picture(shown_picture(display));
//         board.run_frame({controls.inputs(), ...});
//         controls.feed_back(board, shaking_sound.of(board));
//     }
//
// A Controls object lives as long as the game runs. Devices can be plugged in and unplugged at any time.
#pragma once

#include <SDL3/SDL_events.h>

#include <array>
#include <cstdint>
#include <map>
#include <optional>
#include <set>
#include <span>

#include "base/settings.h"
#include "host/input/cabinet_forces.h"
#include "host/input/cabinet_panel.h"
#include "host/input/devices/devices.h"
#include "host/input/devices/wheel_force.h"
#include "host/input/keyboard.h"
#include "host/input/pointing/picture_geometry.h"
#include "host/input/pointing/pointers.h"
#include "library/game.h"
#include "machine/board.h"
#include "machine/frame_inputs.h"
#include "options/hotkeys.h"
#include "options/known_settings.h"

namespace ivra {

// True if Ivra has a window, but another program has the focus. The player may be using the pads in that
// program.
bool is_another_window_active();

class Controls {
public:
    // Keys and buttons already held are ignored until released.
    Controls(Keyboard& keyboard, GamepadSystem& gamepads, const Game& game, const Settings& settings,
             OpenWheelMotor open_motor = open_wheel_motor,
             Pointers::FindDevices find_pointers = system_devices);
    Controls(const Controls&) = delete;
    Controls& operator=(const Controls&) = delete;

    // Passes the event to its device. Returns the hotkey that the event triggers, unless the game uses the
    // same key or button.
    std::optional<Hotkey> handle_event(const SDL_Event& event);
    // Use this overload in a menu, where keys and buttons do not control the game.
    std::optional<Hotkey> handle_event(const SDL_Event& event, const Hotkeys& hotkeys);

    // The player's hotkeys, except those whose keys this game uses.
    const Hotkeys& hotkeys() const { return hotkeys_; }
    bool is_played_with(uint32_t key) const;

    // Where the window shows the picture that players point at.
    void set_picture(const PictureGeometry& shown) { shown_ = shown; }

    // The next frame's inputs. A key pressed since the last frame counts, even if already released.
    CabinetInputs inputs();

    // Call this after each frame. `shaking_sound` is the interleaved stereo sound that shakes the cabinet's
    // seat.
    void feed_back(const Board& board, std::span<const int16_t> shaking_sound);

    // Call this repeatedly while the game is paused. It stops the motors in the wheel and the pads, and
    // discards keys that are pressed and released during the pause.
    void rest();

    // Ignores all keys and buttons that are held now, until they are released. Call this when a menu closes,
    // for example.
    void ignore_held();

    // Reads bindings, hotkeys and the players' devices from the settings again.
    void reload();

    // True if the mouse cursor is hidden and the mouse aims in the game instead. If the player has not set
    // this, it depends on whether player 1's bindings use the mouse.
    bool is_cursor_hidden() const;
    bool mouse_plays() const { return mouse_plays_; }  // true if player 1's bindings use the mouse

    std::vector<Lever> levers() const { return panel_->levers(); }

    // The menu uses these to show and change the players' devices.
    DeviceKind device_of(size_t player) const;
    Devices& devices() { return devices_; }
    Pointers& pointers() { return pointers_; }

private:
    void load_bindings();
    void rest_motors();
    std::optional<Hotkey> handle_key(const SDL_KeyboardEvent& key, const Hotkeys& hotkeys);
    bool is_played_with(const SDL_GamepadButtonEvent& button) const;
    void end_frame();
    void turn_wheel(std::optional<int> force);
    Rumble scaled(const Rumble& rumble) const;

    Keyboard& keyboard_;
    const Game& game_;
    const Settings& settings_;
    PlayerSettings player_settings_;

    Hotkeys hotkeys_;
    bool mouse_plays_ = false;         // player 1's bindings use the mouse
    std::set<Binding> game_bindings_;  // the bindings of all the game's controls
    // Maps each held key to the keycode with which it was pressed. The keyboard layout may change before the
    // key is released.
    std::map<SDL_Scancode, uint32_t> down_keys_;
    bool ignores_held_ = false;  // true if inputs() must call ignore_held()

    Devices devices_;
    Pointers pointers_;
    PictureGeometry shown_;
    std::optional<CabinetPanel> panel_;

    // Player 1's wheel.
    std::optional<uint8_t> steering_channel_;
    bool is_steering_inverted_ = false;
    uint16_t steering_ = 0;
    CabinetForces forces_;
};

}  // namespace ivra
