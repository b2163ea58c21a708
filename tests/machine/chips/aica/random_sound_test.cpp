// Plays the same random sounds and effects on Aica and PlainAica, and compares the results. Aica uses its
// fast code for some sounds, and its slower code for others.
#include <gtest/gtest.h>

#include <algorithm>
#include <random>

#include "base/state.h"
#include "machine/chips/aica/aica.h"
#include "machine/chips/aica/plain_aica.h"

namespace ivra {
namespace {

// Drives Aica and PlainAica through the same register writes, so that one difference in output,
// monitors or RAM fails the test. What a pair plays follows from its seed: channels get noise
// settings only when the seed is a multiple of 4, on all 64 channels for seeds such as 8 and on
// the first two for seeds such as 4.
class Pair {
public:
    Pair(uint32_t seed, bool fast)
        : random_(seed),
          noisy_channels_(seed % 4 != 0   ? 0
                          : seed % 8 == 0 ? 64
                                          : 2),
          ram_(random_ram()),
          plain_(ram_),
          aica_(ram_) {
        aica_.set_fast(fast);
        set(0x2800, below(4) == 0 ? 0x820F : 0x000C);
        set(0x2804, below(0x8000));
        for (uint32_t i = 0; i < 18; ++i) set(0x2000 + i * 4, below(0x1000));
        for (uint32_t i = 0; i < 128; ++i) set(0x3000 + i * 4, below(0x10000));
        for (uint32_t i = 0; i < 64; ++i) set(0x3200 + i * 4, below(0x10000));
        // With odd seeds, four registers in a row out of every twenty become 0 and the others are
        // random. With even seeds this block keeps its initial contents until plays_equally
        // changes single registers of it.
        for (uint32_t i = 0; i < 512 && seed % 2 == 1; ++i)
            set(0x3400 + i * 4, i / 4 % 5 == 0 ? 0 : below(0x10000));
        // set_channel never sets bit 15 of register 0, so the write behind this loop sets it once,
        // after all 64 channels have their values.
        for (uint32_t n = 0; n < 64; ++n) set_channel(n);
        set(0, plain_.reg(0) | 0x8000u);
    }

    // Plays samples while registers change at random. False if Aica and PlainAica differ, or if the sound was
    // too quiet for a useful comparison.
    bool plays_equally(uint32_t samples) {
        for (uint32_t i = 0; i < samples; ++i) {
            const auto left = static_cast<int16_t>(below(0x10000)),
                       right = static_cast<int16_t>(below(0x10000));
            const aica::Stereo real = aica_.sample({left, right});
            if (plain_.sample(left, right) != std::array{real.left, real.right}) return false;
            loudest_ = std::max(loudest_, std::abs(real.left));
            const uint32_t n = below(64);
            if (!monitors_agree(n)) return false;
            // Over 3000 samples, this changes a channel about 60 times. The new key bit comes
            // without bit 15, which the next line sets separately and for the same channel.
            if (below(50) == 0) set_channel(n);
            if (below(50) == 0) set(n * 0x80, plain_.reg(n * 0x80) | 0x8000u);
            if (below(500) == 0) set(0x3400 + below(512) * 4, below(0x10000));
        }
        return loudest_ > 1000 && plain_.ram == ram_;
    }

    // Saves the state, plays something else, and loads the state again.
    bool saved_and_loaded() {
        const std::vector<uint8_t> state = state_of(aica_);
        // Only aica_ is disturbed here, while plain_ stays where it was. If the saved state lacked
        // something, the next call of plays_equally could show it as a difference.
        for (uint32_t offset = 0; offset < 0x4000; offset += 4)
            if (offset < 0x2800 || offset >= 0x3000) aica_.write(offset, 2, below(0x10000));
        aica_.sample();
        // The extra sample may have changed the RAM, so it is copied back from plain_, whose RAM
        // was equal when plays_equally succeeded.
        ram_ = plain_.ram;
        return restore_state(aica_, state);
    }

private:
    // Returns 0 to limit - 1. The limit must not be 0.
    uint32_t below(uint32_t limit) { return static_cast<uint32_t>(random_()) % limit; }
    std::vector<uint8_t> random_ram() {
        std::vector<uint8_t> ram(Aica::ram_bytes);
        for (uint8_t& byte : ram)
            byte = static_cast<uint8_t>(below(256) & 0x77);  // all samples and ADPCM differences are positive
        return ram;
    }
    void set(uint32_t offset, uint32_t value) {
        aica_.write(offset, 2, value);
        plain_.write(offset, static_cast<uint16_t>(value));
    }
    void set_channel(uint32_t n) {
        const auto put = [&](uint32_t offset, uint32_t value) { set(n * 0x80 + offset, value); };
        const uint32_t length = below(200) + 1;
        const bool open = below(5) == 0;
        put(0x04, below(0x10000));
        // The loop usually starts inside the sound, but one time in ten it may lie behind the end,
        // such as at 299 with a length of 200.
        put(0x08, below(10) == 0 ? below(300) : below(length));
        put(0x0C, length);
        put(0x10, (below(0x10000) & 0xFFE0) | (20 + below(12)));
        put(0x14, below(0x8000) & (below(3) == 0 ? 0x7FFF : 0x3FFF));
        // The upper field is a signed octave of four bits. Mostly it is 14, 15, 0 or 1, which
        // means -2 to 1.
        put(0x18, (below(5) == 0 ? below(16) : (below(4) + 14) % 16) << 11 | below(0x400));
        // The slow oscillator's wave is 0, 1 or 2. On noisy channels, it can also be 3, which is noise.
        const bool noisy = n < noisy_channels_;
        const uint32_t wave = noisy ? 4 : 3;
        // The mask 0xFCE7 clears both wave fields before random waves go in. Otherwise, leftover
        // bits could turn a wave into 3 on a channel that must not be noisy.
        put(0x1C, (below(0x10000) & 0xFCE7 & (below(2) == 0 ? 0xFF00 : 0xFFFF)) | below(wave) << 8 |
                      below(wave) << 3);
        put(0x20, below(0x100));
        put(0x24, below(0x1000));
        put(0x28, below(60) << 8 | (open ? 4 : below(0x100) & (below(3) == 0 ? 0xFF : 0x9F)));
        for (uint32_t i = 0; i < 5; ++i) put(0x2C + i * 4, open ? 0x1FF8 + below(8) : below(0x2000));
        put(0x40, below(0x2000));
        put(0x44, below(0x2000));
        const uint32_t noise = noisy && below(4) == 0 ? 0x400 : 0;
        put(0x00,
            (below(6) != 0 ? 0x4000 : 0) | (below(4) != 0 ? 0x200 : 0) | noise | below(4) << 7 | below(0x80));
    }
    // Builds the expected monitor value from the fields of plain_: the loop end flag in bit 15,
    // the envelope stage from bit 13 and the envelope's value below.
    bool monitors_agree(uint32_t n) {
        const bool of_filter = below(2) == 0;
        set(0x280C, n << 8 | (of_filter ? 0x4000 : 0));
        PlainAica::Channel& c = plain_.channels[n];
        const uint32_t stage = of_filter ? c.filter_stage : c.level_stage;
        const uint32_t monitor =
            uint32_t{c.loop_end_reached} << 15 | stage << 13 | (of_filter ? c.cutoff : c.attenuation);
        // Does for plain_ what reading 0x2810 does in Aica, where the read clears the flag.
        c.loop_end_reached = false;
        return aica_.read(0x2810, 2) == monitor && aica_.read(0x2814, 2) == (c.position & 0xFFFF);
    }

    // The order of these members matters: ram_ is filled from random_, and both chips are then
    // built from ram_.
    std::mt19937 random_;
    uint32_t noisy_channels_;
    std::vector<uint8_t> ram_;
    PlainAica plain_;
    Aica aica_;
    // Kept between calls, so a short second run also passes if the first one was loud enough.
    int loudest_ = 0;
};

TEST(AicaRandomSound, IsTheSameInEveryWay) {
    // 24 seeds combine each remainder of 8, which selects noise and effects, with each remainder
    // of 3, which selects the fast code.
    for (uint32_t seed = 0; seed < 24; ++seed) {
        Pair pair(seed, seed % 3 != 0);
        ASSERT_TRUE(pair.plays_equally(3000)) << seed;
        ASSERT_TRUE(pair.saved_and_loaded()) << seed;
        ASSERT_TRUE(pair.plays_equally(500)) << seed;
    }
}

}  // namespace
}  // namespace ivra
