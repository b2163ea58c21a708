// The keys that are down, as a frame of a game sees them: one that was pressed and let go between two frames
// is down for one of them.
#pragma once

#include <cstdint>
#include <vector>

namespace ivra {

// Keys are SDL's keycodes.
class Keyboard {
public:
    void key_event(uint32_t key, bool down);
    bool is_held(uint32_t key) const;
    void end_frame();  // the frame's controls were read

    // Keys that are down now do nothing until they were let go, as after a menu that they steered.
    void ignore_held();

private:
    using Keys = std::vector<uint32_t>;  // each once

    Keys held_;
    Keys pressed_;   // in this frame
    Keys released_;  // after they were pressed in this frame
    Keys ignored_;
};

}  // namespace ivra
