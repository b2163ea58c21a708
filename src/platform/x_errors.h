// What the X server objects to, and its own end. Xlib ends the program for any of it.
#pragma once

#include <functional>

namespace ivra {

// SDL asks where the window manager's frames are, and those may just have gone: from here on the program
// outlives that. Without the server it ends, and nothing that a driver still wants to do then holds it up.
void take_x_errors();

// Each switch-off may end the server first. Then this function is called before the program ends: once, on
// any thread, in the middle of anything. It must not ask anything of X.
class BeforeServerLoss {
public:
    explicit BeforeServerLoss(std::function<void()> function);
    ~BeforeServerLoss();
    BeforeServerLoss(const BeforeServerLoss&) = delete;
    BeforeServerLoss& operator=(const BeforeServerLoss&) = delete;
};

}  // namespace ivra
