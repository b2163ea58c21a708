/*
 * Runs the sound board alone, without SH-4s, and checks its samples, timers, memory window, clock
 * and saved state. Most tests load a small ARM7 program with start() or start_tones(), let time
 * pass with run(), then look at the samples or at memory. start() takes a list of writes that the
 * program carries out in order before it waits in a loop. Samples pile up over several runs until
 * begin_frame() empties the list.
 */
#include "machine/hikaru/sound_board.h"

#include <gtest/gtest.h>

#include <complex>
#include <random>

#include "base/state.h"
#include "machine/hikaru/sound_program.h"

namespace ivra::hikaru {
namespace {

using namespace sound_program;

// run() takes its time in cycles of this clock, so `second / 1000` is a millisecond.
constexpr uint32_t clock_rate = 200'000'000, second = clock_rate;

// The board works directly in `wave_ram`, so the vector must be declared first and must keep its
// buffer.
struct Board {
    std::vector<uint8_t> wave_ram = std::vector<uint8_t>(SoundBoard::ram_bytes);
    SoundBoard board{clock_rate, wave_ram};
};

// The amplitude of a frequency on the left (0) or right (1) side.
double tone(const std::vector<int16_t>& samples, size_t side, double frequency) {
    // Multiplies the samples by a rotating pointer, so that only the wanted frequency adds up,
    // whatever its phase. A sine of amplitude A sums to A * count / 2, which the factor 2 / count
    // turns back into A. There must be at least one sample.
    std::complex<double> sum;
    const size_t count = samples.size() / 2;
    for (size_t i = 0; i < count; ++i) {
        const double angle = 2 * std::numbers::pi * frequency * double(i) / Aica::sample_rate;
        sum += std::polar(double(samples[i * 2 + side]), angle);
    }
    return std::abs(sum) * 2 / double(count);
}

TEST(SoundBoard, PlaysATone) {
    Board b;
    start_tones(b.board);
    // The first tenth of a second is thrown away, so that the start of the tones doesn't count.
    b.board.run(second / 10);
    b.board.begin_frame();
    b.board.run(uint64_t{second} * 2);
    const std::vector<int16_t>& samples = b.board.samples();
    // Two seconds are long enough to detect a frequency that is 0.1 % off.
    for (const size_t side : {0, 1}) {
        // An error of 0.1 % at 440 Hz is 0.88 of a cycle after two seconds. Most of the sum would
        // cancel out, far beyond the tolerance of 200.
        EXPECT_NEAR(tone(samples, side, side == 0 ? 440 : 880), 20000, 200);
        EXPECT_LT(tone(samples, side, side == 0 ? 880 : 440), 2);
    }
}

TEST(SoundBoard, MakesExactlyTheSamplesOfItsTime) {
    Board b;
    start(b.board, {});
    std::minstd_rand random;
    for (uint32_t left = second; left != 0;) {
        // A sample takes about 4535.15 cycles, so nearly every slice ends within one, and its rest
        // must carry over. The slices add up to exactly one second. A slice can also be 0. The
        // generator has its default seed, so each run of the test uses the same slices.
        const uint32_t slice = std::min(left, static_cast<uint32_t>(random() % 20000));
        b.board.run(slice);
        left -= slice;
    }
    EXPECT_EQ(b.board.samples().size(), 2u * Aica::sample_rate);
    // The program waits in a branch to itself, which takes 3 cycles.
    EXPECT_NEAR(double(b.board.arm().instructions), 512.0 * Aica::sample_rate / 3, 20);

    b.board.begin_frame();
    // The second before this ended exactly on a sample, so nothing is left over. Two thirds of a
    // sample with run() and two thirds with run_silent() give none, as they aren't added together.
    // The second run() brings its own total to four thirds: one sample, which is two values.
    constexpr uint32_t most_of_a_sample = clock_rate / Aica::sample_rate * 2 / 3;
    b.board.run(most_of_a_sample);
    b.board.run_silent(most_of_a_sample);
    EXPECT_EQ(b.board.samples().size(), 0u) << "what is left of each counts for itself";
    b.board.run(most_of_a_sample);
    EXPECT_EQ(b.board.samples().size(), 2u);
}

TEST(SoundBoard, TimersInterruptTheProgram) {
    Board b;
    // From 0, the timer overflows after 256 samples. At 44100 Hz, that makes 172 whole periods in
    // a second.
    start(b.board, {{arm_registers + aica::timer_a, 0x0000}, {arm_registers + aica::scieb, 0x40}});
    b.board.run(second);
    EXPECT_EQ(b.board.read(ram + interrupts, 4), Aica::sample_rate / 256);
}

TEST(SoundBoard, MainBoardHearsTheOptionalOneAtOnce) {
    Board main, option;
    start_tones(option.board);
    main.board.write(registers + aica::master, 4, 0x000F);
    main.board.write(registers + aica::output_levels + 0x40, 4, 0x0F1F);  // the external left input
    main.board.write(registers + aica::output_levels + 0x44, 4, 0x0F0F);
    // The optional board must run first in each slice, since the main board mixes in the samples
    // of the same millisecond. It gets the whole list so far, not just the new part.
    for (int slice = 0; slice < 100; ++slice) {
        option.board.run(second / 1000);
        main.board.run(second / 1000, option.board.samples());
    }
    EXPECT_EQ(main.board.samples(), option.board.samples());
    // Without this, two silent boards would pass as well.
    EXPECT_GT(std::ranges::max(main.board.samples()), 19000);
}

TEST(SoundBoard, Arm7ThatHoldsItselfStopsThere) {
    Board b;
    const auto marker = [&] { return b.board.read(registers + 0x3300, 2); };
    start(b.board, {{arm_registers + aica::arm_reset, 1}, {arm_registers + 0x3300, 0x1234}});
    b.board.run(second / 100);
    EXPECT_EQ(marker(), 0u);
    // Changes the value of the list's first write from 1 to 0. Otherwise the restarted program
    // would hold the ARM7 again before it reaches the marker.
    b.board.write(ram + list + 4, 4, 0);
    b.board.run(second / 100);
    EXPECT_EQ(marker(), 0u);
    b.board.write(registers + aica::arm_reset, 4, 0);
    b.board.run(second / 100);
    EXPECT_EQ(marker(), 0x1234u) << "it starts anew";
}

TEST(SoundBoard, ProgramsChooseTheSizeOfTheWaveRam) {
    // Without bit 0x200, the wave RAM is 2 MB and repeats: 0x200400 - 0x200000 = 0x400. With it,
    // the RAM is 8 MB, and 0x800000 - 0x1FFFF0 = 0x600010 bytes remain at the end.
    for (const uint32_t size : {0x000u, 0x200u}) {
        Board b;
        start(b.board, {{arm_registers + aica::master, size}, {0x200400, 0x12345678}});
        b.board.run(second / 100);
        EXPECT_EQ(load_le<uint32_t>(&b.wave_ram[size ? 0x200400 : 0x400]), 0x12345678u);
        EXPECT_EQ(b.board.read(ram + 0x200400, 4), 0x12345678u);
        const std::span<uint8_t> end = b.board.ram_from(ram + 0x1FFFF0);
        EXPECT_EQ(end.data(), &b.wave_ram[0x1FFFF0]);
        EXPECT_EQ(end.size(), size ? 0x600010u : 0x10u);
    }
}

TEST(SoundBoard, WindowOfTheMainBoard) {
    Board b;
    SoundBoard& board = b.board;
    // These 8 bytes start at the last byte of the 2 MB. The lowest, 88, goes there, and the other
    // seven continue at 0, so 11 ends up at 6.
    EXPECT_TRUE(board.write(ram + 0x1FFFFF, 8, 0x1122334455667788));
    EXPECT_EQ(b.wave_ram[0x1FFFFF], 0x88);
    EXPECT_EQ(b.wave_ram[6], 0x11);
    EXPECT_EQ(board.read(ram + 0x1FFFFF, 8), 0x1122334455667788u);
    for (const uint32_t offset : {0u, registers - 4, registers + 0x8000, 0x710010u, ram - 4}) {
        EXPECT_FALSE(board.read(offset, 4)) << std::hex << offset;
        EXPECT_FALSE(board.write(offset, 4, 0)) << std::hex << offset;
    }
    EXPECT_TRUE(board.ram_from(registers).empty());

    // The interrupt needs the same bit in both registers: enabled in one, pending in the other.
    EXPECT_FALSE(board.interrupt());
    board.write(registers + aica::mcieb, 4, aica::software_interrupt);
    board.write(registers + aica::mcipd, 4, aica::software_interrupt);
    EXPECT_TRUE(board.interrupt());
}

TEST(SoundBoard, ClockIsSetBehindItsLock) {
    Board b;
    constexpr uint32_t high = 0x710000, low = 0x710004, lock = 0x710008;
    b.board.set_clock(0x11112222);
    struct Case {
        uint32_t offset, value, clock;
        bool changes;
    };
    // The cases build on each other. Writing 1 to the lock lets both halves through, and writing
    // the high half locks them again, so the low half must be set first. take_clock_change() also
    // clears the change, so the refused write at the end reports none.
    for (const Case& c : {Case{high, 0xAAAA, 0x11112222, false}, Case{lock, 1, 0x11112222, false},
                          Case{low, 0x4444, 0x11114444, true}, Case{high, 0x3333, 0x33334444, true},
                          Case{low, 0xBBBB, 0x33334444, false}}) {
        b.board.write(c.offset, 4, c.value);
        EXPECT_EQ(b.board.clock(), c.clock);
        EXPECT_EQ(b.board.take_clock_change(), c.changes);
    }
    EXPECT_EQ(b.board.read(high, 4), 0x3333u);
    EXPECT_EQ(b.board.read(low, 4), 0x4444u);
    b.board.run(second);
    // The clock counts seconds.
    EXPECT_EQ(b.board.clock(), 0x33334445u);
}

TEST(SoundBoard, GoesOnFromAState) {
    Board b, other;
    start_tones(b.board);
    // A seventh of a second, rounded down to whole cycles, ends just short of sample 6300. The
    // state must keep this fraction, or the two boards would drift apart.
    b.board.run(second / 7);
    const std::vector<uint8_t> state = state_of(b.board);
    EXPECT_EQ(state.size(), 37664u);
    // The state doesn't contain the wave RAM, so it is copied separately. Both vectors have the
    // same size, so the copy goes into the buffer that the other board already uses.
    other.wave_ram = b.wave_ram;
    ASSERT_TRUE(restore_state(other.board, state));
    for (Board* one : {&b, &other}) {
        one->board.begin_frame();
        one->board.run(second / 7);
    }
    EXPECT_EQ(b.board.samples(), other.board.samples());
    EXPECT_EQ(state_of(b.board), state_of(other.board));

    // A damaged byte 7 would make the next run take hours. A damaged byte 11 would stop the ARM7 for over a
    // minute. Such states must be refused.
    for (const size_t at : {7, 11}) {
        std::vector<uint8_t> damaged = state;
        damaged[at] = 0x7F;
        EXPECT_FALSE(restore_state(other.board, damaged));
    }
}

}  // namespace
}  // namespace ivra::hikaru
