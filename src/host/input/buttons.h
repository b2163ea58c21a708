// The buttons of a device that are down, as a frame of a game sees them: one that was pressed and let go
// between two frames is down for one of them. Keys, hats and triggers of guns are such buttons too.
#pragma once

#include <cstdint>
#include <vector>

namespace ivra {

class Buttons {
public:
    void button_event(uint32_t button, bool down);
    bool is_held(uint32_t button) const;
    bool is_down(uint32_t button) const;  // at this moment, ignored or not
    void end_frame();                     // the frame's controls were read

    // What is pressed meanwhile does nothing until it was let go, as while another window is active. What was
    // held stays.
    void ignore_presses(bool ignored) { ignores_presses_ = ignored; }

    // What is down now does nothing until it was let go, as after a menu that it steered.
    void ignore_held();

private:
    using Numbers = std::vector<uint32_t>;  // each once

    Numbers held_;
    Numbers pressed_;   // in this frame
    Numbers released_;  // after they were pressed in this frame
    Numbers ignored_;
    bool ignores_presses_ = false;
};

}  // namespace ivra
