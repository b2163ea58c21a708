// Keeps a game at its board's speed, by calculating when each frame is due. All times are in nanoseconds.
#pragma once

#include <cstdint>

namespace ivra {

class Pacing {
public:
    // True if the next frame is already due at `now`. Call this when the current frame is ready.
    bool is_late(int64_t now, int64_t period) const { return now - due_ > period; }

    // Returns how long to wait before the next frame. Call this after each frame, with that frame's period.
    // If the game is more than two frames late, it does not try to catch up.
    int64_t wait_for_next(int64_t now, int64_t period);

private:
    int64_t due_ = 0;  // when the current frame was due to start
};

}  // namespace ivra
