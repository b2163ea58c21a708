/*
 * Compares mixed samples with exact values for several modes, then measures how much of a tone the
 * woofer's filter lets through.
 */
#include "host/sound/sound_mixer.h"

#include <gmock/gmock.h>

#include <cmath>
#include <numbers>

namespace ivra {
namespace {

using testing::ElementsAreArray;

TEST(SoundMixer, EachModePlaysItsSpeakers) {
    // The fifth sample has no partner and is not played.
    const std::vector<int16_t> main = {100, -200, 30000, -30000, 7}, optional = {1000, 2000, 30000, -30000};
    // The level is in decibels and counts only in Mix: -6 dB is a factor of 0.501, so 100 + 501 =
    // 601. Sums are clipped to 16 bits, and silence follows an optional sound that is too short.
    const struct {
        SoundMode mode;
        double level;
        std::vector<int16_t> optional, heard;
    } cases[] = {
        {SoundMode::Main, 0, optional, {100, -200, 30000, -30000}},
        {SoundMode::Optional, -60, optional, {1000, 2000, 30000, -30000}},
        {SoundMode::Mix, 0, optional, {1100, 1800, 32767, -32768}},
        {SoundMode::Mix, -6, optional, {601, 802, 32767, -32768}},
        {SoundMode::Mix, 0, {1000, 2000}, {1100, 1800, 30000, -30000}},
        {SoundMode::Quad, -60, optional, {100, -200, 1000, 2000, 30000, -30000, 30000, -30000}},
    };
    for (const auto& [mode, level, second, heard] : cases) {
        SoundMixer mixer(mode, level);
        EXPECT_THAT(mixer.mix(main, second), ElementsAreArray(heard));
        EXPECT_EQ(mixer.mix(main, second).size(), 2 * mixer.channels());
    }
}

// The amplitude of a tone after the woofer's filter.
double height_of(double frequency, double cutoff, SoundMode mode) {
    std::vector<int16_t> tone;
    for (int i = 0; i < 44100; ++i) {
        const double angle = 2 * std::numbers::pi * frequency * i / 44100;
        // Only the left channel has the tone. A height of 1 on both sides thus shows that the
        // channels are added, not averaged.
        tone.insert(tone.end(), {static_cast<int16_t>(std::lround(10000 * std::sin(angle))), 0});
    }
    SoundMixer mixer(mode, 0);
    mixer.set_woofer({cutoff, 44100});
    const auto heard = mixer.mix(std::vector<int16_t>(tone.size()), tone);
    for (size_t i = 0; i < heard.size(); i += 2) EXPECT_EQ(heard[i], heard[i + 1]) << "not mono";
    // Skips the first half second, in which the filter settles.
    return *std::ranges::max_element(heard.subspan(44100)) / 10000.0;
}

TEST(SoundMixer, WooferHasOnlyLowNotesInTheMix) {
    EXPECT_NEAR(height_of(20, 120, SoundMode::Mix), 1, 0.01);
    EXPECT_NEAR(height_of(120, 120, SoundMode::Mix), 1 / std::numbers::sqrt2, 0.01);
    // At ten times the cutoff, about a hundredth remains, as after a second-order low-pass filter.
    EXPECT_LT(height_of(1200, 120, SoundMode::Mix), 0.011);
    EXPECT_NEAR(height_of(1200, 120, SoundMode::Optional), 1, 0.01);
    // A cutoff of 0 or of half the sample rate leaves the tone unfiltered.
    for (const double none : {0.0, 22050.0}) EXPECT_NEAR(height_of(1200, none, SoundMode::Mix), 1, 0.01);
}

}  // namespace
}  // namespace ivra
