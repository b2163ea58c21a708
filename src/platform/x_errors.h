// Handles errors from the X server and lost connections. By default, Xlib ends the program in both cases.
#pragma once

#include <functional>

namespace ivra {

// Ignores errors about windows that no longer exist. They occur when SDL asks about the frame around a window
// after the window manager has removed that frame. If the connection to the X server is lost, the program
// ends at once, without waiting for the drivers to clean up.
void take_x_errors();

// If the connection to the X server is lost, calls a function before the program ends. This can happen at any
// moment and on any thread, for example when the computer is switched off. The function must not use X.
class BeforeServerLoss {
public:
    explicit BeforeServerLoss(std::function<void()> function);
    ~BeforeServerLoss();
    BeforeServerLoss(const BeforeServerLoss&) = delete;
    BeforeServerLoss& operator=(const BeforeServerLoss&) = delete;
};

}  // namespace ivra
