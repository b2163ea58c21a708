/*
 * Plays short sounds on single channels of the AICA and compares the output with numbers worked
 * out by hand, or with what ffmpeg decodes. A test puts samples into the wave RAM, sets registers,
 * starts channel 0 and then takes samples from the left side. The chip keeps its state from one
 * sample to the next, so the order of these calls and the number of samples taken decide what is
 * expected. The monitor register shows the envelope and whether the end of the sound was reached.
 */
#include <gtest/gtest.h>

#include <array>
#include <cmath>
#include <cstdlib>
#include <numbers>

#include "base/shell.h"
#include "machine/chips/aica/sounding_aica.h"

namespace ivra {
namespace {

TEST(AicaChannels, VolumesAndPanning) {
    struct Case {
        const char* what;
        uint32_t reg, value;
        int left, right;
    };
    for (const Case& c : {
             // Two steps halve the volume and a single step leaves three quarters: 32767 * 3 / 4
             // is 24575. The low five bits of 0x24 lower one side, and 0x0F or 0x1F silences it.
             // The upper byte of 0x28 counts in units of 4, where 64 halves the volume: 0x10 gives
             // 64, 0xEF gives 956, which is just audible, and 0xF0 gives 960, which is silent.
             Case{"as it is", 0x24, 0x0F00, 32767, 32767},
             Case{"a step less", 0x24, 0x0E00, 24575, 24575},
             Case{"two steps less", 0x24, 0x0D00, 16383, 16383},
             Case{"off", 0x24, 0x0000, 0, 0},
             Case{"to the right", 0x24, 0x0F02, 16383, 32767},
             Case{"to the left", 0x24, 0x0F12, 32767, 16383},
             Case{"right alone", 0x24, 0x0F0F, 0, 32767},
             Case{"left alone", 0x24, 0x0F1F, 32767, 0},
             Case{"half as loud", 0x28, 0x1020, 16383, 16383},
             Case{"hardly heard", 0x28, 0xEF20, 1, 1},
             Case{"not heard", 0x28, 0xF020, 0, 0},
             Case{"master a step less", aica::master, 0x000E, 24575, 24575},
             Case{"master two steps less", aica::master, 0x000D, 16383, 16383},
         }) {
        SoundingAica aica;
        aica.put(0, std::vector<int16_t>(100, 32767));
        aica.play(SoundingAica::pcm16, 100, 0);
        aica.next_left(1000);  // by then the envelope has reached full volume
        aica.set(c.reg, c.value);
        const aica::Stereo sample = aica.chip.sample();
        EXPECT_EQ(sample.left, c.left) << c.what;
        EXPECT_EQ(sample.right, c.right) << c.what;
    }
    // Register 0x24 silences the right side, but bit 15 of the master register switches panning
    // off, so the right side still gets the full 1000.
    SoundingAica mono;
    mono.put(0, {1000, 1000});
    mono.play(SoundingAica::pcm16, 2, 0);
    mono.set(0x24, 0x0F1F);
    mono.set(aica::master, 0x800F);
    EXPECT_EQ(mono.chip.sample().right, 1000);
}

TEST(AicaChannels, PitchLoopsAndEnds) {
    struct Case {
        uint32_t pitch, loop_start;
        std::vector<int> samples;
        bool end_reached;
    };
    constexpr uint32_t none = SoundingAica::no_loop;
    // The pitch has a signed octave in bits 11 to 14. 0x7800 is octave -1: the channel moves half
    // a sample at a time, and 150 lies between 100 and 200. With a loop, the 350 after 400 lies
    // between the last sample and the loop start. 0x0800 is octave 1 and skips every second
    // sample.
    for (const Case& c : {
             Case{0x0000, none, {100, 200, 300, 400, 0, 0}, true},
             Case{0x0000, 2, {100, 200, 300, 400, 300, 400}, true},
             Case{0x7800, 2, {100, 150, 200, 250, 300, 350, 400, 350, 300}, true},
             Case{0x7800, none, {100, 150, 200}, false},
             Case{0x0800, 0, {100, 300, 100, 300}, true},
         }) {
        SoundingAica aica;
        aica.put(0, {100, 200, 300, 400});
        aica.set(0x18, c.pitch);
        aica.play(SoundingAica::pcm16, 4, c.loop_start);
        EXPECT_EQ(aica.next_left(static_cast<uint32_t>(c.samples.size())), c.samples) << c.pitch;
        aica.chip.read(aica::monitor, 1);  // reading the lower byte leaves the flag set
        // The first full read returns the flag and clears it, so the second one must find 0.
        EXPECT_EQ(aica.get(aica::monitor) >> 15, c.end_reached);
        EXPECT_EQ(aica.get(aica::monitor) >> 15, 0u);
    }
}

TEST(AicaChannels, KeysAndEnvelopes) {
    SoundingAica aica;
    aica.put(0, {100, 200, 300, 400});
    aica.play(SoundingAica::pcm16, 4, 0);
    aica.next_left(2);
    aica.play(SoundingAica::pcm16, 4, 0);
    EXPECT_EQ(aica.next_left(1).front(), 300) << "a sounding channel is not started again";
    // Bit 15 carries out the key change, and the missing bit 14 makes it a release.
    aica.set(0x00, 0x8200);
    EXPECT_EQ(aica.next_left(1).front(), 400) << "a released one fades";
    // Unlike a sounding channel, a released one does start again, from the first sample and with
    // the attenuation back at 640.
    aica.play(SoundingAica::pcm16, 4, 0);
    EXPECT_EQ(aica.get(aica::monitor) & 0x7FFF, 640u);
    EXPECT_EQ(aica.next_left(1).front(), 100);

    // At rate 60, the envelope changes the attenuation every second sample. In the attack, the attenuation
    // starts at 640 and is halved each time, down to 0. In the release, it grows by 8 each time.
    aica.next_left(40);
    EXPECT_EQ(aica.get(aica::monitor) & 0x7FFF, 0x2000u) << "first decay, full volume";
    aica.set(0x00, 0x8200);
    // 238 samples give 119 changes of 8, which is 952. The next change makes 960, past the last
    // audible value of 959, and the channel stops.
    aica.next_left(238);
    EXPECT_EQ(aica.get(aica::monitor) & 0x7FFF, 0x6000u + 952);
    aica.next_left(2);
    EXPECT_EQ(aica.get(aica::monitor) & 0x7FFF, 0x6000u + 0x1FFF) << "silent";
}

// Root mean square of the samples, which must not be empty. A sine with an amplitude of 10000
// gives 10000 / sqrt(2), or 7071.
double level(const std::vector<int>& samples) {
    double sum = 0;
    for (const int sample : samples) sum += double(sample) * sample;
    return std::sqrt(sum / double(samples.size()));
}

TEST(AicaChannels, FilterLetsLowTonesPass) {
    const auto filtered = [](uint32_t period, uint32_t cutoff) {
        SoundingAica aica;
        std::vector<int16_t> wave;
        for (uint32_t i = 0; i < period; ++i)
            wave.push_back(static_cast<int16_t>(10000 * std::sin(2 * std::numbers::pi * i / period)));
        aica.put(0, wave);
        aica.set(0x28, 0x0044);
        // All five cutoff registers get the same value, so the filter envelope has nowhere to
        // move.
        for (uint32_t reg = 0x2C; reg < 0x40; reg += 4) aica.set(reg, cutoff);
        aica.play(SoundingAica::pcm16, period, 0);
        // The filter needs time to settle before its output is measured over whole periods.
        aica.next_left(2000);
        return level(aica.next_left(period * 100));
    };
    EXPECT_NEAR(filtered(100, 0x1C00), 7071, 350);
    EXPECT_LT(filtered(4, 0x1400), 350);
    EXPECT_NEAR(filtered(4, 0x1FF8), 7071, 1) << "wide open, there is no filter";
}

// --- ADPCM

TEST(AicaAdpcm, DifferencesAreLimited) {
    SoundingAica aica;
    // Nibble 7 is the largest rise. The step starts at 127, so the first difference is 127 * 15 /
    // 8 = 238. The step then grows to 304, which adds 570 and gives 808. The two nibbles of 0xFF
    // fall by the limit of 32767 each.
    std::fill_n(aica.ram.begin(), 6, uint8_t{0x77});
    aica.ram[6] = 0xFF;
    aica.play(SoundingAica::adpcm, 14);
    EXPECT_EQ(aica.next_left(14), (std::vector{238, 808, 2174, 5451, 13311, 32162, 32767, 32767, 32767, 32767,
                                               32767, 32767, 0, -32767}));
}

TEST(AicaAdpcm, LoopsStartAgainButStreamsGoOn) {
    for (const bool stream : {false, true}) {
        SoundingAica aica;
        // Nibble 1 adds 127 * 3 / 8 = 47 each time, as the step stays at its minimum. After sample
        // 7, which is 376, the loop returns to 235, while the stream goes on to 423.
        std::fill_n(aica.ram.begin(), 4, uint8_t{0x11});
        aica.play(stream ? SoundingAica::adpcm_stream : SoundingAica::adpcm, 8, 4);
        const std::vector<int> samples = aica.next_left(12);
        EXPECT_EQ(samples[3], 188);
        EXPECT_EQ(samples[4], 235);
        EXPECT_EQ(samples[8], stream ? samples[7] + 47 : samples[4]);
    }
}

TEST(AicaAdpcm, DecodesWhatFfmpegDecodes) {
    if (!is_installed("ffmpeg")) GTEST_SKIP() << "ffmpeg is not installed";
    const TemporaryFolder folder;
    ASSERT_TRUE(
        run_in(folder,
               "ffmpeg -v error -y -f lavfi -i 'sine=440:d=0.5,aformat=s16:sample_rates=44100,volume=4,"
               "tremolo=9:0.9' -c:a adpcm_yamaha aica.wav"
               " && ffmpeg -v error -y -i aica.wav -f s16le aica.pcm"));
    const std::string wav = folder.read("aica.wav"), pcm = folder.read("aica.pcm");
    // Skips the chunk's name and its size, four bytes each.
    const size_t data = wav.find("data") + 8;
    ASSERT_GT(pcm.size(), 40000u);

    SoundingAica aica;
    std::copy(wav.begin() + static_cast<ptrdiff_t>(data), wav.end(), aica.ram.begin());
    // Half a second has about 22050 samples, so a length of 0xFFFF keeps the channel from ending
    // during the comparison.
    aica.play(SoundingAica::adpcm, 0xFFFF);
    for (size_t at = 0; at < pcm.size(); at += 2)
        ASSERT_EQ(aica.chip.sample().left, load_le<int16_t>(&pcm[at])) << at / 2;
}

}  // namespace
}  // namespace ivra
