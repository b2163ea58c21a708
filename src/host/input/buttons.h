// The buttons of a device. They are held for a frame, and ignored after a menu, as keys are.
#pragma once

#include <cstdint>
#include <set>

#include "host/input/keyboard.h"

namespace ivra {

class Buttons {
public:
    void button_event(uint32_t button, bool down) {
        if (down)
            down_.insert(button);
        else
            down_.erase(button);
        latch_.key_event(button, down);
    }
    bool is_held(uint32_t button) const { return latch_.is_held(button); }
    bool is_down(uint32_t button) const { return down_.contains(button); }  // ignored or not
    void end_frame() { latch_.end_frame(); }
    void ignore_held() { latch_.ignore_held(); }

private:
    Keyboard latch_;  // its keys are the buttons' numbers
    std::set<uint32_t> down_;
};

}  // namespace ivra
