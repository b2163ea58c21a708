// The player's side of a game's cabinet. What is done with keys, pads, joysticks, wheels, mice and light guns
// becomes the controls of the machine's next frame; what the machine does comes back as force and rumble.
//
//     Controls controls(keyboard, game, settings);
//     while (...) {
//         while (SDL_PollEvent(&event)) controls.handle_event(event);
//         controls.aim(...);
//         board.run_frame({controls.inputs(), ...});
//         controls.feed_back(board, shaking_sound.of(board));
//     }
//
// It lives as long as the game runs. Devices come and go meanwhile.
#pragma once

#include <SDL3/SDL_events.h>

#include <cstdint>
#include <optional>
#include <span>

#include "base/settings.h"
#include "host/input/aim.h"
#include "host/input/keyboard.h"
#include "library/game.h"
#include "machine/board.h"
#include "machine/frame_inputs.h"
#include "options/hotkeys.h"

namespace ivra {

class Controls {
public:
    Controls(Keyboard& keyboard, const Game& game, const Settings& settings);
    ~Controls();
    Controls(const Controls&) = delete;
    Controls& operator=(const Controls&) = delete;

    void handle_event(const SDL_Event& event);

    // Where the players point from now on.
    void aim(const Aims& aims);

    // Of the next frame. What was pressed since the last one counts, even if it was let go.
    CabinetInputs inputs();

    // After each frame, with the sound that shakes the cabinet's seat: interleaved stereo.
    void feed_back(const Board& board, std::span<const int16_t> shaking_sound);

    // While the game stands still: wheel and pads are let go, and what is pressed meanwhile is forgotten.
    void rest();

    // What is held now counts only after it was let go, as after a menu that it steered.
    void ignore_held();

    // The modifiers that a pressed key may ask for a hotkey with. Those that play the game themselves do not
    // count for keys that do.
    uint16_t hotkey_modifiers(const SDL_KeyboardEvent& key) const;

    // The hotkey that a pad asked for since the last call.
    std::optional<Hotkey> take_pad_hotkey();
};

}  // namespace ivra
