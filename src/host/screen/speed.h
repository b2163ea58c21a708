// How fast the frames come. Times are nanoseconds of one clock.
#pragma once

#include <cstdint>
#include <optional>

namespace ivra {

// Frames a second, anew each second.
class FrameRate {
public:
    // Called once a frame. The rate when it was just measured; a second in which the game stood still gives
    // none.
    std::optional<double> count(uint64_t now);
    void restart() { *this = {}; }

private:
    uint64_t start_ = 0;  // 0: not yet begun
    uint32_t frames_ = 0;
};

// The same over 60 frames, with the longest of them.
class SpeedLines {
public:
    void count(uint32_t frame, uint64_t now);  // prints a line every 60 frames
    void restart() { *this = {}; }

private:
    uint64_t start_ = 0, last_ = 0, longest_ = 0;
};

}  // namespace ivra
