// How fast the frames come. All times are in nanoseconds, from the same clock.
#pragma once

#include <cstdint>
#include <optional>

namespace ivra {

// Measures the frame rate, once a second.
class FrameRate {
public:
    // Call this once a frame. Returns the rate once a second, unless the game stood still.
    std::optional<double> count(uint64_t now);
    void restart() { *this = {}; }

private:
    uint64_t start_ = 0;  // 0 until the first frame
    uint32_t frames_ = 0;
};

// Prints the frame rate over 60 frames, and the time that the longest of them took.
class SpeedLines {
public:
    void count(uint32_t frame, uint64_t now);  // prints a line every 60 frames
    void restart() { *this = {}; }

private:
    uint64_t start_ = 0, last_ = 0, longest_ = 0;
};

}  // namespace ivra
