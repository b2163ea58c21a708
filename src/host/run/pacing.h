// When the frames of a game are due, so that it keeps its board's speed. Times are nanoseconds of one clock.
#pragma once

#include <cstdint>

namespace ivra {

class Pacing {
public:
    // True if the next frame is already due at `now`. Call this when the current frame is ready.
    bool is_late(int64_t now, int64_t period) const { return now - due_ > period; }

    // How long to wait before the next frame. Call this after each frame, with that frame's period. Time lost
    // in a stall of more than two frames is not made up for.
    int64_t wait_for_next(int64_t now, int64_t period);

private:
    int64_t due_ = 0;  // when the current frame was due to start
};

}  // namespace ivra
