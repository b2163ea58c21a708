#include "host/run/pacing.h"

#include <gtest/gtest.h>

namespace ivra {
namespace {

constexpr int64_t period = 16'666'666, start = 5'000'000'000, second = 1'000'000'000;

// Runs frames that each take `work` ns. Returns the time when the next frame starts.
int64_t run_frames(Pacing& pacing, int64_t now, int frames, int64_t work) {
    for (int i = 0; i < frames; ++i) {
        now += work;
        now += pacing.wait_for_next(now, period);
    }
    return now;
}

TEST(Pacing, KeepsTheBoardsSpeedWithoutDrift) {
    Pacing pacing;
    EXPECT_TRUE(pacing.is_late(start, period));
    int64_t now = run_frames(pacing, start, 1, 0);
    EXPECT_EQ(now, start);
    now = run_frames(pacing, now, 5, 20'000'000);  // five slow frames; the next frames make up for them
    now = run_frames(pacing, now, 595, 3'000'000);
    EXPECT_EQ(now, start + 600 * period);
    EXPECT_FALSE(pacing.is_late(now + 3'000'000, period));
}

TEST(Pacing, StallIsNotMadeUpFor) {
    Pacing pacing;
    const int64_t now = run_frames(pacing, start, 10, 3'000'000) + second;
    EXPECT_TRUE(pacing.is_late(now, period));
    EXPECT_EQ(run_frames(pacing, now, 1, 0), now);
    EXPECT_EQ(run_frames(pacing, now, 10, 3'000'000), now + 10 * period);
}

}  // namespace
}  // namespace ivra
