// What the menu asks of others, because only the run of a game or Ivra's start can do it. Whoever owns the
// menu carries the requests out, in their order, after the frame in which they were made.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

namespace ivra {

struct Request {
    enum class What : uint8_t {
        OpenGame,   // asks for its archive
        CloseGame,  // back to the library
        Reset,      // switches the cabinet off and on
        SaveState,
        LoadState,
        MoveCard,  // as the card key does
        HoldCard,  // `text`: the name of the card that the player takes in hand; empty: none
        Pause,     // as the pause key does
        Settings,  // opens the settings window, as the menu key does
        About,     // the same at its last page
        Quit
    };
    What what;
    std::string text = {};

    bool operator==(const Request&) const = default;
};
using Requests = std::vector<Request>;

}  // namespace ivra
