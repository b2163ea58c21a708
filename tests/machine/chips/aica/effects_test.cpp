#include <gtest/gtest.h>

#include <initializer_list>

#include "machine/chips/aica/sounding_aica.h"

namespace ivra {
namespace {

// A step of an effect program has four 16-bit words. The tests write these words as one 64-bit number, by
// adding up some of the constants below. For example, `read + whole` is a step that reads an integer from the
// wave RAM.
constexpr uint64_t word1 = uint64_t{1} << 16, word2 = uint64_t{1} << 32, word3 = uint64_t{1} << 48;
constexpr uint64_t input(uint64_t number) {
    return (0x8000 | number << 7) * word1;
}
constexpr uint64_t by_coefficient = 0x2000 * word1;
constexpr uint64_t nothing_added = 2 * word2, acc_added = 1 * word2, doubled = 0x10 * word2;
constexpr uint64_t to_output = 0x1000 * word2;
constexpr uint64_t read = 0x2000 * word2, written = 0x4000 * word2, whole = 0x8000 * word3;
constexpr uint64_t to_mems = 0x40 * word1;
constexpr uint64_t channels_send = 32, from_memory = 0;

// Channel 0 is only heard through the effects. The first output of the effects goes to the left side.
struct Effects : SoundingAica {
    Effects(std::initializer_list<uint64_t> program) {
        set(0x20, 0x00F0);
        set(0x24, 0);
        set(aica::output_levels, 0x0F1F);
        uint32_t step = 0;
        for (const uint64_t words : program) {
            for (uint32_t i = 0; i < 4; ++i)
                set(aica::program + step * 16 + i * 4, static_cast<uint32_t>(words >> i * 16 & 0xFFFF));
            set(aica::coefficients + step++ * 4, 0x4000);  // a factor of 0.5
        }
    }
};

TEST(AicaEffects, ProgramHalvesWhatTheChannelsSend) {
    for (const bool fast : {true, false}) {
        Effects aica({input(channels_send) + by_coefficient + nothing_added, to_output});
        aica.chip.set_fast(fast);
        aica.next_left(100);  // enough for the program to be translated
        aica.put(0, {1000, -2000, 30000, 0});
        aica.play(SoundingAica::pcm16, 4, 0);
        EXPECT_EQ(aica.next_left(4), (std::vector{500, -1000, 15000, 0}));
    }
}

TEST(AicaEffects, EchoComesBackFromTheWaveRam) {
    // Step 1 writes to the ring buffer. Three samples later, step 3 reads the value.
    Effects aica({input(channels_send) + by_coefficient + nothing_added,  // step 0
                  written + whole,                                        // step 1
                  0,                                                      // step 2
                  read + whole + 0x200 * word3,                           // step 3
                  0,                                                      // step 4
                  to_mems,                                                // step 5
                  input(from_memory) + by_coefficient + nothing_added,    // step 6
                  to_output});
    aica.set(aica::ring_buffer, 0x0100);
    aica.set(aica::memory_offsets + 4, 3);
    aica.put(0, {4000, 0, 0, 0, 0, 0, 0, 0});
    aica.play(SoundingAica::pcm16, 8);
    EXPECT_EQ(aica.next_left(6), (std::vector{0, 0, 0, 1000, 0, 0}));
}

// The program adds up the loudest sample 127 times and doubles the sum. With only 24 bits, the sum would wrap
// around to a negative number.
TEST(AicaEffects, FullAccumulatorStaysPositive) {
    for (const bool fast : {true, false}) {
        Effects aica({});
        for (uint32_t step = 0; step < 127; ++step) {
            aica.set(aica::program + step * 16 + 4, 0xA000 | 32 << 7);
            aica.set(aica::program + step * 16 + 8, step == 0 ? 2 : 1);
            aica.set(aica::coefficients + step * 4, 0x7FFF);
        }
        aica.set(aica::program + 127 * 16 + 8, 0x1010);
        aica.chip.set_fast(fast);
        aica.next_left(100);  // enough for the program to be translated
        aica.put(0, std::vector<int16_t>(10, 32767));
        aica.play(SoundingAica::pcm16, 10);
        EXPECT_EQ(aica.next_left(1).front(), 32767);
    }
}

TEST(AicaEffects, FloatingNumbersOfTheWaveRam) {
    struct Case {
        int32_t number;
        uint32_t packed;
        int32_t back;
    };
    for (const Case& c :
         {Case{0x400000, 0x0000, 0x400000}, Case{0x7FFFFF, 0x07FF, 0x7FF800}, Case{0xFFF, 0x5FFF, 0xFFF},
          Case{0x123, 0x6123, 0x123}, Case{0, 0x6000, 0}, Case{-1, 0xE7FF, -1},
          Case{-0x800000, 0x8000, -0x800000}, Case{-0x400001, 0x87FF, -0x400800}}) {
        EXPECT_EQ(aica::pack(c.number), c.packed) << c.number;
        EXPECT_EQ(aica::unpack(c.packed), c.back) << c.number;
    }
}

TEST(AicaEffects, WorkingRegisters) {
    struct Case {
        uint32_t offset, written, read;
    };
    SoundingAica aica;
    for (const Case& c : {
             Case{0x4008, 0x1234, 0x0034},                                // TEMP 1, low and high
             Case{0x400C, 0xABCD, 0xABCD}, Case{0x44F8, 0x0056, 0x0056},  // MEMS 31
             Case{0x44FC, 0x8001, 0x8001}, Case{0x4504, 0x1111, 0x0000},  // MIXS is read-only
             Case{0x45BC, 0xFEDC, 0xFEDC},                                // EFREG 15
             Case{0x45C0, 0x1111, 0x0000},                                // EXTS is read-only
         }) {
        aica.set(c.offset, c.written);
        EXPECT_EQ(aica.get(c.offset), c.read) << std::hex << c.offset;
    }
    aica.chip.sample({0x1234, -2});
    EXPECT_EQ(aica.get(0x45C0), 0x1234u);
    EXPECT_EQ(aica.get(0x45C4), 0xFFFEu);
}

}  // namespace
}  // namespace ivra
