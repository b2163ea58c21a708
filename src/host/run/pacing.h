// When the frames of a game are due, so that it keeps its board's speed. Times are nanoseconds of one clock.
#pragma once

#include <cstdint>

namespace ivra {

class Pacing {
public:
    // Whether a frame that is ready now was due more than its own time ago.
    bool is_late(int64_t now, int64_t period) const { return now - due_ > period; }

    // Called after each frame with the time that it stood for. How long to wait for the next one. What a
    // stall of more than two frames took is not made up for.
    int64_t wait_for_next(int64_t now, int64_t period);

private:
    int64_t due_ = 0;  // the frame under way
};

}  // namespace ivra
