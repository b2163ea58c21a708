// Changes the player's hotkeys. After start_capture(), the next key or pad button that the player presses
// becomes the hotkey.
//
//     editor.start_capture({Hotkey::Pause, HotkeyPlace::FirstKey});
//     while (editor.asked()) editor.handle_event(event);
//
// Each change is saved at once. A key belongs to only one hotkey.
#pragma once

#include <SDL3/SDL_events.h>

#include <cstdint>
#include <optional>

#include "host/ui/navigation.h"
#include "options/choices.h"
#include "options/hotkeys.h"

namespace ivra {

enum class HotkeyPlace : uint8_t { FirstKey, SecondKey, Pad };

class HotkeyEditor {
public:
    explicit HotkeyEditor(Choices& choices) : choices_(choices) {}

    const Hotkeys& hotkeys();  // the player's current hotkeys

    struct Asked {
        Hotkey hotkey;
        HotkeyPlace place;
        bool operator==(const Asked&) const = default;
    };
    void start_capture(const Asked& asked);
    const std::optional<Asked>& asked() const { return asked_; }
    void stop_asking();
    void forget();  // cancels the capture and clears last_move()
    // Handles key and pad events after start_capture(). False if the event is not for the editor.
    bool handle_event(const SDL_Event& event);

    void set_defaults();
    void set_pad_button(uint8_t button);  // changes the button that the player holds for hotkeys

    // A key or pad button that the last change moved from one hotkey to another.
    struct Move {
        Hotkey from, to;
        HotkeyKey key;               // the key that was moved, if any
        std::optional<uint8_t> pad;  // the pad button that was moved, if any
    };
    const std::optional<Move>& last_move() const { return move_; }

private:
    void take_key(const SDL_KeyboardEvent& event);
    void take_escape(const SDL_KeyboardEvent& event);
    void take_pad(const SDL_Event& event);
    std::optional<uint8_t> pad_hotkey(const SDL_Event& event);
    void give_key(HotkeyKey key);
    void give_pad(std::optional<uint8_t> pad);
    void keep(const Hotkeys& changed);

    Choices& choices_;
    Hotkeys hotkeys_;
    uint32_t version_ = 0;
    std::optional<Asked> asked_;
    std::optional<Move> move_;

    std::optional<Navigation> navigation_;     // finds the pad buttons for "back" and "clear"
    std::optional<SDL_KeyboardEvent> escape_;  // Escape, while it is held
    SDL_JoystickID held_on_ = 0;               // the pad whose hotkey button is held
    bool is_held_alone_ = false;
};

}  // namespace ivra
