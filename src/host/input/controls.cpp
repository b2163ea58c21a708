/*
 * Connects the player's devices with the cabinet in both directions. handle_event() passes events
 * to the keyboard, the other devices and the pointers, and returns a hotkey if one was pressed.
 * Once a frame, inputs() reads the collected states through the panel and then ends the frame for
 * all devices. feed_back() sends the board's forces to wheels, pads and guns, using the steering
 * position that inputs() stored. reload() applies changed settings without losing held controls if
 * the bindings stay the same.
 */
#include "host/input/controls.h"

#include <SDL3/SDL_timer.h>
#include <SDL3/SDL_video.h>

#include <algorithm>
#include <cstdio>
#include <utility>

namespace ivra {

namespace {

PlayerSettings settings_of(const Settings& settings, const Game& game) {
    return controllers_are_wanted() ? player_settings(settings, game.name) : PlayerSettings();
}

void tell_what_shakes(const Game& game) {
    const bool has_wheel = game.drive_board_first_output != 0;
    if (!game.optional_vibration && !has_wheel) return;
    std::printf("controls: the pad of player 1 shakes as the%s%s of the cabinet (experimental)\n",
                game.optional_vibration ? " vibration device" : "",
                !has_wheel                ? ""
                : game.optional_vibration ? " and the wheel"
                                          : " wheel");
}

}  // namespace

bool is_another_window_active() {
    int windows = 0;
    SDL_free(SDL_GetWindows(&windows));
    // Without any window, the lack of keyboard focus says nothing, so the answer is false.
    return windows > 0 && !SDL_GetKeyboardFocus();
}

Controls::Controls(Keyboard& keyboard, GamepadSystem& gamepads, const Game& game, const Settings& settings,
                   OpenWheelMotor open_motor, Pointers::FindDevices find_pointers)
    : keyboard_(keyboard),
      game_(game),
      settings_(settings),
      player_settings_(settings_of(settings, game)),
      hotkeys_(Hotkeys::load(settings)),
      devices_(gamepads, game, player_settings_, PadTunings(settings), std::move(open_motor)),
      pointers_(game, {player_settings_.devices[0].gun, player_settings_.devices[1].gun},
                output_routes(settings, game), std::move(find_pointers)),
      forces_(game) {
    load_bindings();
    // Focus events only report changes, so the state at the start has to be asked for.
    devices_.set_away(is_another_window_active());
    ignore_held();
    if (player_settings_.vibration) tell_what_shakes(game);
    // Prints the names of the guns in the log, because players need them for the settings.
    if (has_control(game, ControlRole::GunX) && controllers_are_wanted()) pointers_.devices();
}

void Controls::reload() {
    const PlayerSettings before = std::exchange(player_settings_, settings_of(settings_, game_));
    const auto& [first, second] = player_settings_.devices;
    devices_.take_settings(player_settings_, PadTunings(settings_));
    pointers_.take_settings({first.gun, second.gun}, output_routes(settings_, game_));
    hotkeys_ = Hotkeys::load(settings_);
    load_bindings();
    // feed_back() no longer reaches the motors once vibration is off, so they would keep their
    // last force.
    if (before.vibration && !player_settings_.vibration) rest_motors();
}

void Controls::load_bindings() {
    BindingTable table;
    // If the game is not being played, the table stays empty and the panel has no controls.
    if (game_.is_played) table = load_controls(game_.controls, settings_, game_.name);
    game_bindings_.clear();
    mouse_plays_ = is_played_by_mouse(table);
    for (const BoundControl& bound : table) {
        const GameControl& control = bound.control;
        for (const BindingList& bindings : bound.lists)
            game_bindings_.insert(bindings.begin(), bindings.end());
        if (control.kind == ControlKind::Analog && control.role == ControlRole::Steer &&
            control.player == 0) {
            steering_channel_ = control.channel;
            // Remembered for turn_wheel(), which must then push to the opposite side.
            is_steering_inverted_ = control.low == ControlLow::Right;
        }
    }
    // Must follow the loop, because it needs the complete set of the game's bindings.
    hotkeys_.leave_to_game(game_bindings_);
    // If the bindings are unchanged, the panel is kept, so that held controls stay held.
    const double steering_factor = player_settings_.steering_factor();
    if (panel_ && panel_->is_made_of(table, steering_factor)) return;
    // Copied first, because emplace() destroys the old panel before it builds the new one.
    const std::vector<Lever> levers = panel_ ? panel_->levers() : std::vector<Lever>();
    panel_.emplace(std::move(table), steering_factor, levers);
}

bool Controls::is_played_with(uint32_t key) const {
    return game_bindings_.contains({.kind = Binding::Kind::Key, .number = key});
}

// True if the game uses the combination of the hotkey button and this button.
bool Controls::is_played_with(const SDL_GamepadButtonEvent& button) const {
    const uint8_t held = held_button(button.which, hotkeys_.pad_button);
    return game_bindings_.contains({.kind = Binding::Kind::Pad, .number = button.button, .held = held});
}

std::optional<Hotkey> Controls::handle_event(const SDL_Event& event) {
    // Changes go into a copy, since the caller's event is constant.
    SDL_Event meant = event;
    if (event.type == SDL_EVENT_KEY_DOWN && is_played_with(event.key.key)) {
        // Ctrl+R must not reset the game for a player who fires with Ctrl and steers with R.
        for (const auto& [modifier, bit] : modifier_keys)
            if (is_played_with(modifier)) meant.key.mod &= static_cast<SDL_Keymod>(~bit);
    }
    const bool is_pressed = event.type == SDL_EVENT_KEY_DOWN && !event.key.repeat;
    const bool is_hotkey = is_pressed && hotkeys_.match({meant.key.key, meant.key.mod});
    keyboard_.ignore_presses(is_hotkey);  // Alt+Enter must not press a control that is bound to Enter
    const auto hotkey = handle_event(meant, hotkeys_);
    // Only this one event may be affected. Presses of other keys must reach the game again.
    keyboard_.ignore_presses(false);
    // The devices have already received the event, so the game still gets the button. Only the
    // hotkey is dropped.
    if (event.type == SDL_EVENT_GAMEPAD_BUTTON_DOWN && is_played_with(event.gbutton)) return {};
    return hotkey;
}

std::optional<Hotkey> Controls::handle_event(const SDL_Event& event, const Hotkeys& hotkeys) {
    pointers_.handle_event(event);
    switch (event.type) {
        case SDL_EVENT_KEY_DOWN:
        case SDL_EVENT_KEY_UP: return handle_key(event.key, hotkeys);
        case SDL_EVENT_WINDOW_FOCUS_LOST: devices_.set_away(true); return {};
        case SDL_EVENT_WINDOW_FOCUS_GAINED:
            devices_.set_away(false);
            // Ignoring waits until the next inputs(), so that it also covers presses that arrive
            // between the return of the focus and that call.
            ignores_held_ = true;
            return {};
        default: return devices_.handle_event(event, hotkeys);
    }
}

// Remembers which key code each physical key had when it was pressed. If the keyboard layout
// changes while the key is down, its release may carry another code, and the button would stay
// held.
std::optional<Hotkey> Controls::handle_key(const SDL_KeyboardEvent& key, const Hotkeys& hotkeys) {
    const auto pressed = down_keys_.find(key.scancode);
    // All keys without a known scancode share this one value, so it cannot tell them apart. They
    // use the code in the event.
    const bool is_known = key.scancode != SDL_SCANCODE_UNKNOWN && pressed != down_keys_.end();
    keyboard_.button_event(is_known ? pressed->second : key.key, key.down);
    if (!key.down && is_known) down_keys_.erase(pressed);
    // Repeats still reach the keyboard above, but holding a key must not trigger its hotkey again
    // and again.
    if (!key.down || key.repeat) return {};
    down_keys_.emplace(key.scancode, key.key);
    return hotkeys.match({key.key, key.mod});
}

CabinetInputs Controls::inputs() {
    // Must come before the devices are read, or the held buttons would still act in this frame.
    if (std::exchange(ignores_held_, false)) ignore_held();
    std::vector<const JoystickState*> joysticks;
    for (const auto& joystick : devices_.joysticks()) joysticks.push_back(&joystick->state());
    const Aims aims = pointers_.aims(shown_, is_cursor_hidden());
    const auto player = [&](size_t number) -> PlayerDevices {
        const Pad* const pad = devices_.pad(number);
        const Joystick* const joystick = devices_.joystick(number);
        return {.keyboard = keyboard_,
                .pad = pad ? &pad->state() : nullptr,
                .joystick = joystick ? &joystick->state() : nullptr,
                .plays_with_joystick = device_of(number) == DeviceKind::Joystick,
                .joysticks = joysticks,
                .aim = aims[number]};
    };
    const CabinetInputs inputs = panel_->read({player(0), player(1)});
    // Must follow read(). Otherwise, a button tapped between two frames would be forgotten before
    // the game sees it.
    end_frame();
    if (steering_channel_) steering_ = inputs.analog[*steering_channel_];
    return inputs;
}

void Controls::end_frame() {
    keyboard_.end_frame();
    devices_.end_frame();
    pointers_.end_frame();
}

void Controls::ignore_held() {
    keyboard_.ignore_held();
    devices_.ignore_held();
    pointers_.ignore_held();
}

bool Controls::is_cursor_hidden() const {
    // The player's setting wins. Without one, the cursor is hidden if the game is played with the
    // mouse.
    return controllers_are_wanted() && player_settings_.hide_cursor.value_or(mouse_plays_);
}

DeviceKind Controls::device_of(size_t player) const {
    return device_in_hand(player_settings_.devices[player], devices_.pad(player), devices_.joystick(player),
                          has_control(game_, ControlRole::Steer));
}

void Controls::feed_back(const Board& board, std::span<const int16_t> shaking_sound) {
    // Comes before the check of the vibration setting, so that setting does not stop the guns
    // here.
    pointers_.shake_guns(board.outputs());
    if (!player_settings_.vibration) return;
    const CabinetForces::Felt felt = forces_.of(board, shaking_sound, steering_);
    turn_wheel(felt.wheel);
    for (const auto& pad : devices_.pads()) {
        // Starts at zero for each pad, so a pad that no player is using now is told to stop
        // shaking.
        Rumble rumble;
        for (size_t player = 0; player < felt.shaking.size(); ++player) {
            const bool is_felt = devices_.pad(player) == pad.get() && device_of(player) == DeviceKind::Pad;
            if (is_felt) rumble = scaled(felt.shaking[player]);
        }
        pad->shake(rumble, SDL_GetTicks());
    }
}

void Controls::turn_wheel(std::optional<int> force) {
    Joystick* const wheel = devices_.joystick(0);
    if (!wheel || !force) return;
    // The player is using another device, so the wheel must not keep pulling with its last force.
    if (device_of(0) != DeviceKind::Joystick) return wheel->rest();
    const double side = is_steering_inverted_ ? -1 : 1;
    // The result is a share of full strength. With a force of 63 and a setting of 50 percent, it
    // is 0.5, or -0.5 if the steering is inverted. `side` is a double, so nothing is rounded to
    // whole numbers.
    wheel->turn(side * *force / CabinetForces::full_force * player_settings_.wheel_force / 100);
}

Rumble Controls::scaled(const Rumble& rumble) const {
    const auto part = [&](uint32_t level) {
        const auto percent = static_cast<uint32_t>(player_settings_.vibration_force);
        // Settings above 100 percent can exceed the range. A level of 0xc000 at 150 percent would
        // be 73728 and is cut to 0xffff.
        return static_cast<uint16_t>(std::min<uint32_t>(level * percent / 100, 0xffff));
    };
    return {part(rumble.low), part(rumble.high)};
}

void Controls::rest() {
    // Ends the frame without reading it, so taps that the game has not seen yet are dropped.
    end_frame();
    pointers_.rest();
    rest_motors();
}

void Controls::rest_motors() {
    if (Joystick* const wheel = devices_.joystick(0)) wheel->rest();
    for (const auto& pad : devices_.pads()) pad->shake({}, SDL_GetTicks());
}

}  // namespace ivra
