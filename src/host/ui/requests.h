// What whoever owns the menu, a running game or the library, is asked for: one at a time, by Menus::next().
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "options/known_settings.h"

namespace ivra {

struct Request {
    enum class What : uint8_t {
        Frame,        // nothing else is left: the next frame, or a rest
        TakeChoices,  // the player has changed settings
        MenuClosed,
        Step,  // `step`: what keys and pads ask of whatever fills the window

        // --- As an item of the bar, or with its hotkey
        OpenGame,  // asks for its archive, and becomes PlayGame
        PlayGame,  // `text`, from the folder `folder`
        CloseGame,
        Reset,  // switches the cabinet off and on
        SaveState,
        LoadState,
        MoveCard,
        HoldCard,  // `text`: the name of the card that the player takes in hand; empty: none
        Pause,
        HideCursor,  // or shows it
        FullScreen,
        Settings,  // opens the settings window
        About,     // the same at its last page
        Quit
    };
    What what;
    std::string text = {};
    std::string folder = {};
    MenuStep step = {};

    bool operator==(const Request&) const = default;
};
using Requests = std::vector<Request>;

}  // namespace ivra
