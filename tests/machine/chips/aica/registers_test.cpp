/*
 * Checks the chip's registers by writing to them as a program would, then reading back registers,
 * interrupt lines and wave RAM. Most tests build a fresh SoundingAica and move time forward only
 * by taking samples, so timer results are exact sample counts. Within a test the steps build on
 * each other, and many expected values depend on the writes before them. The last tests cover what
 * a reset keeps and how a damaged saved state is refused.
 */
#include <gtest/gtest.h>

#include "base/log.h"
#include "base/state.h"
#include "machine/chips/aica/sounding_aica.h"

namespace ivra {
namespace {

using namespace aica;

TEST(AicaRegisters, EveryWidth) {
    struct Case {
        uint32_t offset, bytes, value, now;
    };
    SoundingAica aica;
    // The cases run in order on one chip. Writing the byte 0xAB turns 0x5678 into 0x56AB, and 0x01
    // at the odd offset then makes it 0x01AB. Writes to the upper half at 0x2892 change nothing.
    for (const Case& c :
         {Case{0x2890, 4, 0x12345678, 0x5678}, Case{0x2890, 1, 0xAB, 0x56AB}, Case{0x2891, 1, 0x01, 0x01AB},
          Case{0x2892, 1, 0xFF, 0x01AB}, Case{0x2892, 2, 0xFFFF, 0x01AB}, Case{0x2890, 2, 0x0300, 0x0300}}) {
        aica.chip.write(c.offset, c.bytes, c.value);
        EXPECT_EQ(aica.get(0x2890), c.now);
    }
    EXPECT_EQ(aica.chip.read(0x2891, 1), 0x03u);
    EXPECT_EQ(aica.chip.read(0x2892, 2), 0u);
    aica.set(0x3300, 0x1234);
    EXPECT_EQ(aica.get(0x3300), 0x1234u);
}

TEST(AicaRegisters, TimersCountAndInterrupt) {
    SoundingAica aica;
    aica.set(timer_a, 0x01FE);  // counts once every two samples
    aica.set(timer_b, 0x00FF);
    aica.set(timer_c, 0x07FF);  // counts once every 128 samples
    // Clears what is pending before it plays, so the result shows only interrupts from these
    // samples.
    const auto pending_after = [&](uint32_t samples) {
        aica.set(scire, all_interrupts);
        aica.next_left(samples);
        return aica.get(scipd);
    };
    // Timer B goes from 0xFF to 0 at the first sample. Timer A counts at samples 2 and 4, from
    // 0xFE over 0xFF to 0, so its interrupt comes at the fourth. Timer C needs 128 samples: 1 + 2
    // + 1 + 123 + 1.
    EXPECT_EQ(pending_after(1), 0x080u);
    EXPECT_EQ(pending_after(2), 0x000u);
    EXPECT_EQ(pending_after(1), 0x040u);
    EXPECT_EQ(aica.get(timer_a), 0x0100u);
    EXPECT_EQ(pending_after(123), 0x000u);
    EXPECT_EQ(pending_after(1), 0x100u);
    // Samples passed before without setting this bit in scipd. It appears once the host side has
    // enabled the interrupt.
    aica.set(mcieb, sample_interrupt);
    EXPECT_EQ(pending_after(1), 0x400u);
}

TEST(AicaRegisters, ArmInterruptHasALevelAndStaysUntilCleared) {
    struct Case {
        uint32_t source, level_register, level_bits, level;
    };
    // Each scilv register supplies one bit of the level, worth 1, 2 or 4. The last case leaves
    // timer_a's own bit 0x40 clear, so its level is 0.
    for (const Case& c : {Case{timer_b, scilv0, 0x80, 1}, Case{timer_c, scilv2, 0x80, 4},
                          Case{timer_a, scilv1, 0x40, 2}, Case{timer_a, scilv1, 0x80, 0}}) {
        SoundingAica aica;
        aica.set(c.level_register, 0xFF00 | c.level_bits);
        // The sample interrupt stays off, because it would come with every sample and hide the
        // timer's.
        aica.set(scieb, 0xFFFF & ~uint32_t{sample_interrupt});
        aica.set(c.source, 0xFF);
        EXPECT_FALSE(aica.chip.arm_interrupt());
        aica.chip.sample();
        EXPECT_TRUE(aica.chip.arm_interrupt());
        EXPECT_EQ(aica.get(interrupt_level), c.level);
        // Clearing the source isn't enough to end the ARM's interrupt. It stays until the write to
        // interrupt_clear.
        aica.set(scire, all_interrupts);
        EXPECT_TRUE(aica.chip.arm_interrupt());
        aica.set(interrupt_clear, 1);
        EXPECT_FALSE(aica.chip.arm_interrupt());
    }
}

TEST(AicaRegisters, SoftwareInterruptsReachBothSides) {
    SoundingAica aica;
    aica.set(mcieb, software_interrupt);
    // Of the 16 bits written, only the software interrupt takes effect. A write to mcipd reaches
    // the host alone, while the write to scipd below reaches both sides.
    aica.set(mcipd, 0xFFFF);
    EXPECT_TRUE(aica.chip.host_interrupt());
    EXPECT_EQ(aica.get(scipd), 0u);
    aica.set(mcire, software_interrupt);
    EXPECT_FALSE(aica.chip.host_interrupt());
    aica.set(scipd, 0xFFFF);
    EXPECT_TRUE(aica.chip.host_interrupt());
    EXPECT_EQ(aica.get(scipd), software_interrupt);
}

TEST(AicaRegisters, DmaMovesAndFills) {
    SoundingAica aica;
    const auto run = [&](uint32_t address, uint32_t offset, uint32_t control) {
        aica.set(scire, all_interrupts);
        // Address bits 16 to 22 go into bits 9 to 15 of this register. For 0x12340, it gets 0x0200
        // and dma_memory_low gets 0x2340.
        aica.set(dma_memory_high, address >> 7 & 0xFE00);
        aica.set(dma_memory_low, address & 0xFFFC);
        aica.set(dma_register, offset);
        aica.set(dma_control, control | 1);
        // The transfer is over when the write returns, so the start bit already reads as 0.
        EXPECT_EQ(aica.get(dma_control), control);
        EXPECT_EQ(aica.get(scipd), dma_interrupt);
    };
    aica.put(0x12340, {0x1111, -1, 0x2222, -1, 0x3333});
    // A control value of 4 moves two registers, and the third stays 0. The RAM address advances by
    // 4 for each register, which skips the -1 values.
    run(0x12340, coefficients, 4);
    EXPECT_EQ(aica.get(coefficients), 0x1111u);
    EXPECT_EQ(aica.get(coefficients + 4), 0x2222u);
    EXPECT_EQ(aica.get(coefficients + 8), 0u);
    // A transfer wraps at the end of the wave RAM, which has 2 or 8 MiB.
    for (const auto& [size, last] : {std::pair{0x0000u, 0x1FFFFCu}, {0x0200u, 0x7FFFFCu}}) {
        aica.set(master, size);
        run(last, coefficients, 0x8000 | 4);
        EXPECT_EQ(load_le<uint16_t>(&aica.ram[last]), 0x1111u);
        EXPECT_EQ(load_le<uint16_t>(&aica.ram[0]), 0x2222u);
        // Bit 15 of the register offset makes the transfer write zeros instead of copying. The
        // coefficients themselves survive, so the second round can use them again.
        run(last, 0x8000 | coefficients, 0x8000 | 4);
        EXPECT_EQ(load_le<uint16_t>(&aica.ram[0]), 0u);
    }
    run(0, 0x8000 | coefficients, 4);
    EXPECT_EQ(aica.get(coefficients), 0u);
    run(0, coefficients, 0);

    // A transfer that writes to dma_control does not start another transfer.
    aica.put(0x100, {0x0005, 0, 0x0007, 0});
    // The 5 written to dma_control contains the start bit. It reads back as 4, and the 7 still
    // arrives in the next register, timer_a.
    run(0x100, dma_control, 4);
    EXPECT_EQ(aica.get(timer_a), 0x0007u);
}

TEST(AicaRegisters, UnknownOnesAreReported64Times) {
    log_once_reset(true);
    SoundingAica aica;
    testing::internal::CaptureStderr();
    aica.chip.write(0x28C1, 1, 0xAB);
    EXPECT_EQ(aica.get(0x2D08), 0u);
    EXPECT_EQ(testing::internal::GetCapturedStderr(),
              "aica: unknown register W offset 28C1 size 1 value 000000AB\n"
              "aica: unknown register R offset 2D08 size 2 value 00000000\n");
    testing::internal::CaptureStderr();
    for (int i = 0; i < 100; ++i) aica.set(0x4600, 0);
    const std::string lines = testing::internal::GetCapturedStderr();
    // The two reports above count towards the limit of 64, although they were for other offsets,
    // so 62 are left.
    EXPECT_EQ(std::ranges::count(lines, '\n'), 62);
    log_once_reset(false);
}

TEST(AicaRegisters, ResetKeepsTheClockAlone) {
    SoundingAica aica;
    aica.chip.set_clock(0x7FFFFFFF);
    // Stops one sample before the clock advances. The single sample after the reset completes the
    // second, so the reset must also keep the count of samples within it.
    aica.next_left(Aica::sample_rate - 1);
    aica.set(arm_reset, 0);
    aica.set(master, 0x0200);
    EXPECT_EQ(aica.chip.ram_mask(), 0x7FFFFFu);
    EXPECT_FALSE(aica.chip.arm_held());
    aica.chip.reset();
    EXPECT_TRUE(aica.chip.arm_held());
    EXPECT_EQ(aica.chip.ram_mask(), 0x1FFFFFu);
    EXPECT_EQ(aica.get(master), 0u);
    EXPECT_EQ(aica.chip.clock(), 0x7FFFFFFFu);
    aica.chip.sample();
    EXPECT_EQ(aica.chip.clock(), 0x80000000u);
}

TEST(AicaState, WhatCannotBeIsRefused) {
    SoundingAica aica;
    aica.play(SoundingAica::pcm16, 100, 0);
    aica.next_left(10);
    const std::vector<uint8_t> state = state_of(aica.chip);
    // These are positions in the saved state, so they must move with any change to its layout.
    constexpr size_t countdowns = 0x8000, phases = 0x8000 + 36;
    for (const size_t at : {countdowns, phases + 3}) {
        std::vector<uint8_t> damaged = state;
        damaged[at] = 0xFF;
        EXPECT_FALSE(restore_state(aica.chip, damaged)) << at;
        // A refused state must leave the chip exactly as it was, not half loaded.
        EXPECT_EQ(state_of(aica.chip), state);
    }
}

}  // namespace
}  // namespace ivra
