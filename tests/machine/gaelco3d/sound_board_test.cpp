/*
 * Runs the sound board alone and looks at the samples it hands over at the end of a frame. The
 * tests cover the way from the serial port's buffer to the four channels, the independence of the
 * sound from how the running time is divided, and the loading of the program from the ROM. In each
 * of them, run_until takes an absolute time that goes on counting across frames.
 */
#include "machine/gaelco3d/sound_board.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "base/state.h"
#include "machine/gaelco3d/test_game.h"

namespace ivra::gaelco3d {
namespace {

using Samples = std::vector<int16_t>;

// A ROM whose program starts the port and sleeps.
struct Rom {
    std::vector<uint8_t> bytes = std::vector<uint8_t>(64);

    Rom() {
        const uint32_t start_port = 0x3C000B, sleep = 0x028000, again = 0x18001F;  // tx1 = 0; idle; jump 1
        size_t at = 0;
        for (const uint32_t word : {start_port, sleep, again})
            for (const int shift : {16, 8, 0}) {
                // The ROM is used at every second byte, highest part first. A word fills bytes 0,
                // 2 and 4, and the next one starts at byte 8. Byte 6 stays 0, a length for which
                // eight words are loaded, just the 64 bytes of this ROM.
                bytes[at] = static_cast<uint8_t>(word >> shift);
                at += shift == 0 ? 4 : 2;
            }
    }
};

TEST(Gaelco3dSound, SendsItsBufferToFourChannels) {
    struct Case {
        bool has_woofer;
        Samples main, second;
    };
    // The buffer holds 10 to 80, four channels at a time. Without a woofer, the main pair is the
    // fourth and the first value, 40 and 10. With one, the fourth goes to both main sides and the
    // third is added to both second sides, as in 10 + 30.
    for (const auto& [has_woofer, main, second] :
         {Case{false, {40, 10, 80, 50}, {20, 30, 60, 70}},
          {true, {40, 40, 80, 80}, {10 + 30, 20 + 30, 50 + 70, 60 + 70}}}) {
        // The second address is not a multiple of the buffer's length, and the result must be the
        // same.
        for (const int32_t start : {0x3800, 0x3881}) {
            const Rom rom;
            AccessLog log(false);
            SoundBoard sound({.rom = rom.bytes, .has_woofer = has_woofer}, log);
            Adsp2115& core = sound.core();
            core.control[31] = 1 << 11;
            core.control[15] = 2 | 1 << 7 | 2 << 9;  // the port reads its buffer through I2 and M1
            core.control[17] = 5;
            core.regs.i[2] = start + 1;
            core.regs.l[2] = 8;
            core.regs.m[1] = 1;
            for (int i = 0; i < 8; ++i)
                core.data[static_cast<size_t>(start - 0x3800 + i)] = static_cast<uint16_t>(10 * (i + 1));

            // Eight words of 16 bits are 128 bits, and a clock divider of 5 makes each bit last 2
            // * (5 + 1) = 12 cycles: 128 * 12 = 1536.
            constexpr uint64_t period = 1536;
            sound.begin_frame(false);
            sound.run_until(period - 1);
            sound.end_frame();
            EXPECT_EQ(sound.main_samples(), Samples());
            sound.run_until(period + 1);
            sound.end_frame();
            EXPECT_EQ(sound.main_samples(), main);
            EXPECT_EQ(sound.second_samples(), second);
            sound.begin_frame(true);
            sound.run_until(3 * period + 1);
            sound.end_frame();
            // Two more buffers have been sent, with four main samples each. Silence keeps their
            // number and sets them to 0.
            EXPECT_EQ(sound.main_samples(), Samples(8)) << "silent";
        }
    }
}

// One board runs in long stretches and skips its idle loop. The other board runs in many small slices and
// skips nothing. Both must produce the same sound.
TEST(Gaelco3dSound, IsTheSameInOneStretchAndInManySlices) {
    const Game game = test_game("proving");
    const auto rom = game_section_data(game, "adsp");
    AccessLog log(false);
    SoundBoard whole({.rom = rom}, log), sliced({.rom = rom, .skips_idle_loops = false}, log);
    uint64_t time = 0;
    for (const uint8_t command : {0, 15, 3, 8}) {
        const uint64_t end = time + 400'000;
        whole.begin_frame(false);
        sliced.begin_frame(false);
        whole.write_command(command);
        sliced.write_command(command);
        whole.run_until(end);
        // The step runs through 1, 3, 9, 27 and so on, and never becomes 0, because 3 and 4001
        // have no common factor. The loop therefore always ends.
        for (uint64_t step = 1; time < end; step = step * 3 % 4001) {
            time = std::min(end, time + step);
            sliced.run_until(time);
            if (step % 5 == 0) sliced.catch_up();
        }
        whole.end_frame();
        sliced.end_frame();
        EXPECT_FALSE(whole.main_samples().empty());
        EXPECT_EQ(whole.main_samples(), sliced.main_samples());
        EXPECT_EQ(whole.second_samples(), sliced.second_samples());
        EXPECT_EQ(whole.read_status(), command);
        EXPECT_EQ(state_of(whole.core()), state_of(sliced.core()));
    }
}

// A byte in the ROM contains the program's length. The ROM may be too short for a program of this length.
TEST(Gaelco3dSound, LoadsAsMuchOfTheProgramAsTheRomSays) {
    struct Case {
        uint8_t length;
        size_t bytes, words;
    };
    AccessLog log(false);
    // A length of 3 means (3 + 1) * 8 = 32 words. For 0x80 that would be 1032, but the program
    // memory ends at 0x400. In 100 bytes, the thirteenth word starts at byte 96 and is loaded
    // incomplete.
    for (const auto& [length, bytes, words] :
         {Case{3, 0x8000, 32}, {0x80, 0x8000, 0x400}, {0xFF, 100, 13}, {0, 0, 0}, {1, 3, 1}}) {
        // No byte is 0, so every loaded word can be told from empty memory.
        std::vector<uint8_t> rom(bytes, 0x11);
        if (bytes > 6) rom[6] = length;
        SoundBoard sound({.rom = rom}, log);
        const auto& program = sound.core().program;
        EXPECT_EQ(std::ranges::count_if(program, [](uint32_t word) { return word != 0; }), words);
        sound.run_until(1000);
        sound.catch_up();
    }
}

}  // namespace
}  // namespace ivra::gaelco3d
