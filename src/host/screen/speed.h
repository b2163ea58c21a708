// Measures how fast frames are shown. All times are in nanoseconds, from the same clock.
#pragma once

#include <cstdint>
#include <optional>

namespace ivra {

// Measures the frame rate, once a second.
class FrameRate {
public:
    // Call this once per frame. Returns the frame rate once a second. Empty for all other frames, and after a
    // pause.
    std::optional<double> count(uint64_t now);
    void restart() { *this = {}; }

private:
    uint64_t start_ = 0;  // 0 until the first frame
    uint32_t frames_ = 0;
};

// Prints a line for every 60 frames, with their frame rate and the longest time between two frames.
class SpeedLines {
public:
    void count(uint32_t frame, uint64_t now);  // call this once per frame
    void restart() { *this = {}; }

private:
    uint64_t start_ = 0, last_ = 0, longest_ = 0;
};

}  // namespace ivra
