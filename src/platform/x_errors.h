// Errors from the X server, and the loss of the server. Xlib would end the program for any of them.
#pragma once

#include <functional>

namespace ivra {

// From now on, errors about windows that no longer exist are ignored. They occur when SDL asks about a frame
// that the window manager has already removed. If the X server is lost, the program ends without the drivers'
// clean-up, which could delay it.
void take_x_errors();

// If the X server is lost, for example when the computer is switched off, this calls the function once before
// the program ends. The call can come at any moment and on any thread. The function must not call X.
class BeforeServerLoss {
public:
    explicit BeforeServerLoss(std::function<void()> function);
    ~BeforeServerLoss();
    BeforeServerLoss(const BeforeServerLoss&) = delete;
    BeforeServerLoss& operator=(const BeforeServerLoss&) = delete;
};

}  // namespace ivra
