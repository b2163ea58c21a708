// Handles errors from the X server, and its loss. By default, Xlib ends the program in both cases.
#pragma once

#include <functional>

namespace ivra {

// From now on, errors about windows that no longer exist are ignored. They occur when SDL asks about a frame
// that the window manager has already removed. If the X server is lost, the program ends at once, without
// waiting for the drivers to clean up.
void take_x_errors();

// Calls a function if the X server is lost, just before the program ends. This happens, for example, when the
// computer is switched off. The call can come at any moment and on any thread. The function must not use X.
class BeforeServerLoss {
public:
    explicit BeforeServerLoss(std::function<void()> function);
    ~BeforeServerLoss();
    BeforeServerLoss(const BeforeServerLoss&) = delete;
    BeforeServerLoss& operator=(const BeforeServerLoss&) = delete;
};

}  // namespace ivra
