// Sends sound through SDL to a fake device, which runs on the test's own clock.
#include "host/sound/sound_stream.h"

#include <gtest/gtest.h>

#include <array>
#include <cmath>
#include <complex>
#include <numbers>
#include <vector>

#include "machine/hikaru/sound_program.h"

namespace ivra {
namespace {

// At 60.08 frames a second this makes about 44102 pairs a second, but at 59.94 only about 44000.
// The stream is opened for 44100, so it has to even out the difference.
constexpr double frame_pairs = 734.06;  // pairs of samples in a frame of the Hikaru

class Device {
public:
    static constexpr int rate = 48000;

    SoundStream open() {
        const SDL_AudioSpec from{SDL_AUDIO_S16LE, 2, 44100}, to{SDL_AUDIO_S16LE, 2, rate};
        stream_ = SDL_CreateAudioStream(&from, &to);
        // The stream reads this device's clock through the captured `this`, in nanoseconds. So the
        // device must stay where it is and outlive the stream, which is why the tests declare it
        // first.
        return {stream_, 2, 44100, [this] { return static_cast<uint64_t>(now_ * 1e9); }};
    }
    void run_until(double seconds) {
        constexpr int block = 1024;
        now_ = seconds;
        // A block lasts 21.3 ms and a frame about 16.7 ms, so some calls fetch nothing. At 60
        // frames a second, the fourth frame's block moves `time_` to 85.3 ms, and the call for
        // 83.3 ms finds nothing due.
        for (; time_ < seconds; time_ += double{block} / rate) {
            // The new samples start as zeros. If the stream has too little sound for a block, the
            // zeros remain and the tests see them as a hole.
            heard_.resize(heard_.size() + 2 * block);
            SDL_GetAudioStreamData(stream_, &*heard_.end() - 2 * block, 2 * block * sizeof(int16_t));
        }
    }
    // Returns a channel's samples, without the first second.
    std::vector<double> heard(size_t side) const {
        std::vector<double> samples;
        for (size_t i = 2 * rate + side; i < heard_.size(); i += 2) samples.push_back(heard_[i]);
        return samples;
    }

private:
    SDL_AudioStream* stream_ = nullptr;
    std::vector<int16_t> heard_;
    double time_ = 0;  // time of the next block
    double now_ = 0;
};

TEST(SoundStream, ToneHasNoHoleAndNoStepInTenMinutes) {
    for (const double frames_a_second : {59.94, 60.0, 60.08}) {
        Device device;
        SoundStream stream = device.open();
        std::vector<int16_t> samples;
        double made = 0, angle = 0;
        for (int frame = 0; frame < 600 * frames_a_second; ++frame) {
            device.run_until(frame / frames_a_second);
            samples.clear();
            // `made` carries the fraction of a pair into the next frame, so frames have 734 or 735
            // pairs. `angle` also runs on, so the tone that goes in has no step between frames.
            for (made += frame_pairs; made >= 1; made -= 1, angle += 2 * std::numbers::pi * 440 / 44100)
                samples.insert(samples.end(),
                               {static_cast<int16_t>(std::lround(20000 * std::sin(angle))), 0});
            stream.play(samples);
        }
        // In a sine, the sum of a sample's two neighbours is the sample times a constant. Holes and steps
        // break this rule.
        const double bend = std::pow(2 * std::numbers::pi * 440 / Device::rate, 2);
        const std::vector<double> heard = device.heard(0);
        double worst = 0;
        for (size_t i = 1; i + 1 < heard.size(); ++i)
            worst = std::max(worst, std::abs(heard[i - 1] - (2 - bend) * heard[i] + heard[i + 1]));
        // Rounding each sample by half a unit moves the sum by about 2, well below this limit. A
        // drop from the peak to silence would give thousands.
        EXPECT_LT(worst, 10) << frames_a_second;
    }
}

double frequency(const std::vector<double>& samples, double rate) {
    std::vector<size_t> rises;
    for (size_t i = 1; i < samples.size(); ++i)
        if (samples[i - 1] < 0 && samples[i] >= 0) rises.push_back(i);
    if (rises.size() < 2) return 0;
    // N rises enclose N - 1 periods. Rises at 100, 200 and 300 with a rate of 44100 give 44100 * 2
    // / 200 = 441 Hz.
    return rate * static_cast<double>(rises.size() - 1) / static_cast<double>(rises.back() - rises[0]);
}

// The level in dB, of the whole sound or of one frequency.
double level(const std::vector<double>& samples) {
    double sum = 0;
    for (const double sample : samples) sum += sample * sample;
    return 10 * std::log10(sum / static_cast<double>(samples.size()) + 1e-9);
}
double level_at(const std::vector<double>& samples, double frequency, double rate) {
    std::complex<double> sum;
    for (size_t i = 0; i < samples.size(); ++i)
        sum += std::polar(samples[i], 2 * std::numbers::pi * frequency * static_cast<double>(i) / rate);
    // For a sine of amplitude A, the sum's size is about A * N / 2. The factor turns this into A /
    // sqrt(2), so the result compares directly with level().
    return 20 * std::log10(std::abs(sum) * std::numbers::sqrt2 / static_cast<double>(samples.size()) + 1e-9);
}

TEST(SoundStream, SoundBoardIsHeardAsItPlays) {
    constexpr uint32_t clock = 200'000'000, frames = 240;
    std::vector<uint8_t> ram(hikaru::SoundBoard::ram_bytes);
    hikaru::SoundBoard board(clock, ram);
    hikaru::sound_program::start_tones(board);
    Device device;
    SoundStream stream = device.open();
    std::array<std::vector<double>, 2> made;
    for (uint32_t frame = 0; frame < frames; ++frame) {
        device.run_until(frame / 60.0);
        board.begin_frame();
        board.run(static_cast<uint64_t>(clock * frame_pairs / 44100));
        stream.play(board.samples());
        for (size_t i = 0; frame >= 10 && i < board.samples().size(); ++i)
            made[i % 2].push_back(board.samples()[i]);
    }
    for (const size_t side : {0, 1}) {
        const double tone = side == 0 ? 440 : 880, other = side == 0 ? 880 : 440;
        const std::vector<double> heard = device.heard(side);
        EXPECT_NEAR(frequency(made[side], 44100), tone, tone * 0.001);
        // At 60 frames a second the board makes 0.13% fewer pairs than 44100. The wider tolerance
        // leaves room for a stream that stretches the sound to fill this gap.
        EXPECT_NEAR(frequency(heard, Device::rate), tone, tone * 0.005);
        EXPECT_NEAR(level(heard), level(made[side]), 0.5);
        EXPECT_LT(level_at(made[side], other, 44100), level(made[side]) - 60) << "the other side's tone";
        EXPECT_LT(level_at(heard, other, Device::rate), level(heard) - 60);
    }
}

}  // namespace
}  // namespace ivra
