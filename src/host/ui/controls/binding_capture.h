// Asks the player to press or move something, and binds it to a control.
//
//     capture.start_capture({steer, gas}, now);  // asks for steering, then for the gas
//     while (capture.asked()) {
//         capture.handle_event(event);
//         ...
//         capture.look(now);  // once per frame
//     }
//
// If the player binds a key or button to steering, the capture also asks for the opposite direction. The
// player can cancel with Escape or the pad's hotkey button. The capture also ends if the menu switches to
// another game, player or device.
#pragma once

#include <SDL3/SDL_events.h>

#include <algorithm>
#include <cstdint>
#include <deque>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <utility>
#include <vector>

#include "host/ui/controls/binding_editor.h"
#include "host/ui/controls/edited_players.h"

namespace ivra {

class BindingCapture {
public:
    using Places = std::vector<BindingPlace>;

    BindingCapture(BindingEditor& editor, EditedPlayers& players, EditedGame& game, Choices& choices,
                   Controls& controls)
        : editor_(editor), players_(players), game_(game), choices_(choices), controls_(controls) {}

    // A second call for the same control cancels the capture. If all controls are being captured, the second
    // call only skips this control. `now` is in ns.
    void start_capture(const Places& places, uint64_t now);
    void start_capture_of_all(const Places& places, uint64_t now);
    void stop();
    const std::optional<BindingPlace>& asked() const { return asked_; }
    // The last key that could not be bound because it is a hotkey; 0 if there is none.
    uint32_t refused_key() const { return refused_key_; }

    // Call this for every event. Returns false if the event is for the menu.
    bool handle_event(const SDL_Event& event);
    // Binds a mouse button. Call this only for a click that hit nothing in the menu.
    void take_click(uint8_t button, uint64_t now);
    void look(uint64_t now);

    // --- For "Map all", which asks for every control, each for a limited time
    bool asks_for_all() const { return !all_.empty(); }
    size_t number() const { return number_; }  // index of the current control
    size_t count() const { return all_.size(); }
    uint64_t time_left(uint64_t now) const;
    // The player can skip the control by holding a pad button. This value rises from 0 to 1 while the button
    // is held.
    double skip_held(uint64_t now) const;
    void skip(uint64_t now);

private:
    struct HeldPress {  // a held pad button that also presses items in the menu
        SDL_JoystickID pad;
        uint8_t button;
        uint64_t since;
        bool has_skipped = false;
    };
    struct Owner {
        std::string game;
        size_t player;
        DeviceKind device;
        bool operator==(const Owner&) const = default;
    };
    struct Push {  // an axis that is pushed to one side
        SDL_JoystickID device;
        size_t axis;
        bool is_negative;
        Push other_way() const { return {device, axis, !is_negative}; }
        auto operator<=>(const Push&) const = default;
    };
    struct Axis {
        int place;  // how far the axis was pushed when it last moved
        // The axis's smallest distance from its rest position since the last push. The next push must go
        // clearly beyond this distance.
        int smallest_distance;
    };
    enum class Step : uint8_t { None, Move, Push };  // how an axis has moved

    const GameControl& control() { return editor_.table()[asked_->control].control; }
    Owner owner();
    void begin(const Places& places, uint64_t now);
    void note_axes();
    void go_on(uint64_t now);
    void give_time(uint64_t moved) { moved_ = std::max(moved_, moved); }

    bool is_last_answer_again(const SDL_Event& event);
    bool is_pressed_again(const Binding& binding, uint64_t now) const;
    bool take_key(const SDL_KeyboardEvent& event);
    void release_modifier(const SDL_KeyboardEvent& event);
    bool take_motion(const SDL_MouseMotionEvent& event);
    void take_pad_axis(const SDL_GamepadAxisEvent& event);
    void take_pad_button(const SDL_GamepadButtonEvent& event);
    void take_hotkey_button(const SDL_GamepadButtonEvent& event);
    void take_joystick(const SDL_Event& event);
    Step follow(SDL_JoystickID device, size_t axis, int push, uint64_t now);
    bool is_answer(const Joystick& joystick, size_t axis, uint64_t now);
    bool wants_whole_axis();

    void take_axis(const Binding& binding, const Push& push, uint64_t now);
    void take_switch(Binding binding, uint64_t now);
    void bind(const Binding& binding, uint64_t now);
    void keep_joystick(const Binding& binding);

    BindingEditor& editor_;
    EditedPlayers& players_;
    EditedGame& game_;
    Choices& choices_;
    Controls& controls_;

    std::optional<BindingPlace> asked_;
    std::deque<BindingPlace> next_;
    Owner owner_;  // valid while `asked_` is set
    Places all_;
    size_t number_ = 0;
    uint64_t began_ = 0;  // when the current control was asked for
    uint64_t moved_ = 0;  // when the player last moved or pressed something; at first the same as `began_`

    std::map<std::pair<SDL_JoystickID, size_t>, Axis> axes_;
    std::set<Push> taken_pushes_;                     // pushes that must not bind another control
    std::optional<std::pair<float, float>> pointer_;  // mouse position from which a movement is measured
    std::optional<uint32_t> swept_;                   // the mouse axis that was bound to the previous control
    std::optional<HeldPress> held_press_;
    std::optional<SDL_KeyboardEvent> held_modifier_;  // a modifier that was pressed without any other key
    // The last key or button that was bound to a control, and when it was last held.
    std::optional<std::pair<Binding, uint64_t>> last_switch_;
    bool is_slanted_ = false;                 // a joystick's D-pad is held diagonally
    SDL_JoystickID hotkey_button_alone_ = 0;  // the pad on which only the hotkey button is held; 0: none
    uint32_t refused_key_ = 0;
};

}  // namespace ivra
