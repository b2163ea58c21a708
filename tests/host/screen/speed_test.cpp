/*
 * Feeds the frame counters, the choice of display wait and the window fitting with made-up times
 * and sizes, so that no test opens a window or really waits.
 */
#include "host/screen/speed.h"

#include <gtest/gtest.h>

#include "host/screen/vsync.h"
#include "host/screen/window.h"

namespace ivra {
namespace {

constexpr uint64_t millisecond = 1'000'000;

TEST(FrameRate, IsToldEachSecondUnlessTheGameStoodStill) {
    FrameRate rate;
    std::vector<double> rates;
    uint64_t time = 5'000 * millisecond;
    const auto run = [&](int frames, uint64_t step) {
        for (int i = 0; i < frames; ++i) {
            if (const auto measured = rate.count(time)) rates.push_back(*measured);
            time += step * millisecond;
        }
    };
    // These frames are 0 to 2000 ms after the first, so a full second ends twice.
    run(101, 20);
    EXPECT_EQ(rates, (std::vector<double>{50, 50}));
    time += 5'000 * millisecond;
    // The measurement starts again after the pause: these 50 frames span only 980 ms, and the next
    // one completes the second.
    run(50, 20);
    EXPECT_EQ(rates.size(), 2U);
    run(1, 20);
    EXPECT_EQ(rates.size(), 3U);
    EXPECT_EQ(rates.back(), 50);
}

TEST(SpeedLines, TellSixtyFramesAndTheLongestOfThem) {
    SpeedLines speed;
    testing::internal::CaptureStderr();
    uint64_t time = millisecond;
    for (uint32_t frame = 1; frame <= 180; ++frame)
        speed.count(frame, time += (frame == 90 ? 41 : 20) * millisecond);
    // Frames 61 to 120 take 59 * 20 + 41 = 1221 ms, and 60 / 1.221 s = 49.1. The first 60 frames
    // bring no line.
    EXPECT_EQ(testing::internal::GetCapturedStderr(),
              "SPEED frame=120 fps=49.1 longest=41.0\nSPEED frame=180 fps=50.0 longest=20.0\n");
}

TEST(Vsync, WaitsOnlyForADisplayThatIsFastEnough) {
    const DisplayWait none, always = {true, true}, on_time = {true, false};
    // An unknown rate counts as fast enough.
    const struct {
        Vsync vsync;
        std::optional<float> rate;
        DisplayWait wait;
    } cases[] = {
        {Vsync::Off, 60.0F, none},         {Vsync::On, 59.94F, always},       {Vsync::On, 59.90F, none},
        {Vsync::On, std::nullopt, always}, {Vsync::Adaptive, 50.0F, on_time},
    };
    for (const auto& c : cases) EXPECT_EQ(display_wait(c.vsync, c.rate), c.wait) << c.rate.value_or(0);
}

TEST(WindowSize, KeepsItsShapeOnASmallDisplay) {
    const WindowSize free = {1904, 1001};
    // The height is the limit: 1001 * 1920 / 1440 = 1334.67, rounded down.
    EXPECT_EQ(fitted_size({1920, 1440}, free), (WindowSize{1334, 1001}));
    EXPECT_EQ(fitted_size({640, 480}, free), (WindowSize{640, 480}));
    EXPECT_EQ(fitted_size({3808, 480}, free), (WindowSize{1904, 240}));
    // Products such as 2400000 * 1904 do not fit in 32 bits.
    EXPECT_EQ(fitted_size({640 * 5000, 480 * 5000}, free), (WindowSize{1334, 1001}));
}

}  // namespace
}  // namespace ivra
