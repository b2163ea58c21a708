/*
 * Both counters keep the start of their current interval, where 0 means that none has begun, and
 * report when an interval ends.
 */
#include "host/screen/speed.h"

#include <algorithm>
#include <cstdio>

namespace ivra {

static constexpr uint64_t second = 1'000'000'000;

std::optional<double> FrameRate::count(uint64_t now) {
    ++frames_;
    const uint64_t measured = now - start_;
    if (start_ != 0 && measured < second) return {};
    std::optional<double> rate;
    // The frame that starts an interval is not counted: 60 more calls within exactly 1 s give
    // 60.0. An interval of 2 s or more gives no rate.
    if (start_ != 0 && measured < 2 * second) rate = static_cast<double>(frames_) * second / measured;
    start_ = now;
    frames_ = 0;
    return rate;
}

void SpeedLines::count(uint32_t frame, uint64_t now) {
    if (last_ != 0) longest_ = std::max(longest_, now - last_);
    last_ = now;
    if (frame % 60 != 0) return;
    if (start_ != 0) {
        std::fprintf(stderr, "SPEED frame=%u fps=%.1f longest=%.1f\n", frame, 60.0 * second / (now - start_),
                     longest_ / 1e6);
    }
    start_ = now;
    // last_ stays, so the gap to the next frame still counts.
    longest_ = 0;
}

}  // namespace ivra
