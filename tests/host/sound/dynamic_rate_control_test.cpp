#include "host/sound/dynamic_rate_control.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

namespace ivra {
namespace {

// A game and a sound device, each with its own clock.
struct Play {
    double frames_a_second;
    double device_rate = 44100;  // in Hz, measured with the game's clock
    double seconds = 600;
    double device_block = 1024;  // pairs of samples that the device takes at once
    double settled_after = 1;    // seconds
    // Every 15 s, the game slows down to this frame rate for 5 s. 0: the game is never slow.
    double slow_frames = 0;

    // The results. The time before `settled_after` does not count.
    uint32_t holes = 0, dropped = 0;
    double longest_delay = 0, shortest_delay = 1e9;  // ms of sound in the queue after a frame was added
    double fastest_change = 0;                       // the speed's largest change between two frames
};

void run(Play& play) {
    constexpr double rate = 44100, frame_pairs = 734.06;
    const double device_block = play.device_block;
    DynamicRateControl rate_control(rate);
    double queue = 0, made = 0, device_time = 0, speed = 1, due = 0;
    for (int frame = 0; due < play.seconds; ++frame) {
        const bool is_slow = play.slow_frames != 0 && std::fmod(due, 15) > 10;
        const double frame_time = 1 / (is_slow ? play.slow_frames : play.frames_a_second);
        // Frames come irregularly: each frame is late by up to half its length.
        const double time = due + frame * 7 % 16 / 32.0 * frame_time;
        if (frame != 0) due += frame_time;  // the first two frames are both due at 0 s
        const bool settled = time > play.settled_after;
        for (; device_time < time; device_time += device_block / play.device_rate) {
            play.holes += settled && queue < device_block * speed;
            queue = std::max(queue - device_block * speed, 0.0);
        }
        made += frame_pairs;
        const auto pairs = static_cast<uint32_t>(made);
        made -= pairs;
        const DynamicRateControl::Step step =
            rate_control.step(static_cast<uint32_t>(std::ceil(queue)), pairs, time);
        if (settled) play.fastest_change = std::max(play.fastest_change, std::abs(step.speed - speed));
        speed = step.speed;
        queue += step.silence + (step.dropped ? 0 : pairs);
        if (!settled) continue;
        play.dropped += step.dropped;
        play.holes += step.silence != 0;
        play.longest_delay = std::max(play.longest_delay, queue / rate * 1000);
        play.shortest_delay = std::min(play.shortest_delay, queue / rate * 1000);
    }
}

TEST(DynamicRateControl, PlaysEverySampleOnceThoughTheClocksDiffer) {
    for (const double frames_a_second : {59.94, 60.0, 60.08})
        for (const double device_rate : {44100.0, 44100 * 0.9995, 44100 * 1.0005}) {
            Play play{.frames_a_second = frames_a_second, .device_rate = device_rate};
            run(play);
            SCOPED_TRACE(testing::Message() << frames_a_second << " Hz, device " << device_rate);
            EXPECT_EQ(play.holes, 0U);
            EXPECT_EQ(play.dropped, 0U);
            EXPECT_GT(play.shortest_delay, 30);
            EXPECT_LT(play.longest_delay, 115);
            EXPECT_LT(play.fastest_change, 0.0005) << "audible";
        }
}

TEST(DynamicRateControl, DeviceThatTakesMuchAtOnceFindsIt) {
    for (const double device_block : {2048, 4096, 8192})
        for (const double device_rate : {44100.0, 44100 * 0.9995, 44100 * 1.0005}) {
            Play play{.frames_a_second = 60,
                      .device_rate = device_rate,
                      .device_block = device_block,
                      .settled_after = 6};
            run(play);
            SCOPED_TRACE(testing::Message() << device_block << " pairs at once, device " << device_rate);
            EXPECT_EQ(play.holes, 0U);
            EXPECT_EQ(play.dropped, 0U);
            EXPECT_LT(play.longest_delay, 115 + device_block * 1000 / 44100);
            EXPECT_LT(play.fastest_change, 0.0005) << "audible";
        }
}

TEST(DynamicRateControl, SlowGamesAndDevicesChangeThePitchInsteadOfCrackling) {
    for (Play play : {Play{.frames_a_second = 59}, Play{.frames_a_second = 50}, Play{.frames_a_second = 45},
                      Play{.frames_a_second = 60, .device_rate = 44100 * 0.95}}) {
        run(play);
        EXPECT_EQ(play.holes + play.dropped, 0U)
            << play.frames_a_second << " Hz, device " << play.device_rate;
    }
}

TEST(DynamicRateControl, ComputerThatIsTooSlowForSecondsCausesNoCrackling) {
    for (const double device_block : {1024, 4096})
        for (const double slow_frames : {57, 51, 45, 39}) {
            Play play{.frames_a_second = 60,
                      .device_block = device_block,
                      .settled_after = 6,
                      .slow_frames = slow_frames};
            run(play);
            EXPECT_EQ(play.holes, 0U) << slow_frames << " Hz, " << device_block << " pairs at once";
            EXPECT_EQ(play.dropped, 0U) << slow_frames << " Hz, " << device_block << " pairs at once";
        }
}

TEST(DynamicRateControl, SlowDeviceIsNeverFarBehind) {
    for (const double device_rate : {44100 * 0.95, 44100 * 0.5, 0.001}) {
        Play play{.frames_a_second = 60, .device_rate = device_rate, .seconds = 60};
        run(play);
        EXPECT_LE(play.longest_delay, DynamicRateControl::longest_delay + 5) << device_rate;
    }
}

TEST(DynamicRateControl, PausesChangeNoPitch) {
    DynamicRateControl rate_control(44100);
    rate_control.step(0, 735, 100);
    double now = 100;
    for (const double pause : {0.0, 60.0, 0.0, 1.0, 0.0, 0.5, 0.0}) {
        now += 1 / 60.0 + pause;
        EXPECT_NEAR(rate_control.step(3307 - 735, 735, now).speed, 1, 0.01);
    }
}

TEST(DynamicRateControl, FillsTheQueueWheneverItRanDry) {
    DynamicRateControl rate_control(44100);
    for (int time = 0; time < 2; ++time) {
        uint32_t waiting = 0;
        // Three frames come at once, as when a game starts. Only the first needs silence before it.
        for (const uint32_t silence : {3307U - 735, 0U, 0U}) {
            const DynamicRateControl::Step step = rate_control.step(waiting, 735, time);
            EXPECT_EQ(step.silence, silence);
            EXPECT_FALSE(step.dropped);
            waiting += silence + 735;
        }
    }
}

}  // namespace
}  // namespace ivra
