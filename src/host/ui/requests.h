// What the player asks of a running game or the library. Menus::next() returns one request at a time.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "options/known_settings.h"

namespace ivra {

struct Request {
    enum class What : uint8_t {
        Frame,        // all input is handled: run the game's next frame, or call Menus::rest()
        TakeChoices,  // the player has changed settings
        MenuClosed,
        Step,  // the player navigates in the library; `step` is a step such as MenuStep::Down

        // --- From the bar's items and the hotkeys
        OpenGame,  // asks for a game's archive; PlayGame follows if the player picks one
        PlayGame,  // the game `text`, from the folder `folder`
        CloseGame,
        Reset,  // switches the cabinet off and on
        SaveState,
        LoadState,
        MoveCard,  // inserts or removes the card
        HoldCard,  // the player chooses a card; `text` is its name, or empty for no card
        Pause,
        HideCursor,  // hides the cursor, or shows it again
        FullScreen,
        Settings,  // opens the settings window
        About,     // opens the settings window at its last page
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
