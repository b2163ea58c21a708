// A device's buttons as a game's frames see them. A button that was pressed and released between two frames
// counts as held in the next one. Keys, hats and gun triggers count as buttons, too.
#pragma once

#include <cstdint>
#include <vector>

namespace ivra {

class Buttons {
public:
    void button_event(uint32_t button, bool down);
    bool is_held(uint32_t button) const;
    bool is_down(uint32_t button) const;  // pressed at this moment, even if ignored
    void end_frame();                     // call this after the frame's controls were read

    // Buttons pressed while `ignored` is set are ignored until released, for example while another window is
    // active. Buttons already held stay held.
    void ignore_presses(bool ignored) { ignores_presses_ = ignored; }

    // Buttons held now are ignored until released, for example those still held when a menu closes.
    void ignore_held();

private:
    using Numbers = std::vector<uint32_t>;  // without duplicates

    Numbers held_;
    Numbers pressed_;   // in this frame
    Numbers released_;  // pressed and released in this frame
    Numbers ignored_;
    bool ignores_presses_ = false;
};

}  // namespace ivra
