// Keeps track of a device's buttons for the game. A button that is pressed and released between two frames
// counts as held in the next frame, so that the game notices it. Keys, hats and gun triggers count as
// buttons, too.
#pragma once

#include <cstdint>
#include <vector>

namespace ivra {

class Buttons {
public:
    void button_event(uint32_t button, bool down);
    bool is_held(uint32_t button) const;
    bool is_down(uint32_t button) const;  // held at this moment, even if ignored
    void end_frame();                     // call this after reading the controls for a frame

    // While `ignored` is true, newly pressed buttons are ignored until they are released. Buttons already
    // held stay held.
    void ignore_presses(bool ignored) { ignores_presses_ = ignored; }

    // Ignores all buttons that are held now, until they are released. Call this when a menu closes, for
    // example.
    void ignore_held();

private:
    using Numbers = std::vector<uint32_t>;  // without duplicates

    Numbers held_;
    Numbers pressed_;   // pressed since the last end_frame()
    Numbers released_;  // pressed and released since the last end_frame()
    Numbers ignored_;
    bool ignores_presses_ = false;
};

}  // namespace ivra
