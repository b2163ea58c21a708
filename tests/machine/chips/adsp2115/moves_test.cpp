#include <gtest/gtest.h>

#include "machine/chips/adsp2115/adsp2115_machine.h"

namespace ivra {
namespace {

using namespace adsp2115;

TEST(Adsp2115Registers, KeepAsManyBitsAsTheyHave) {
    struct Case {
        unsigned group, number;
        uint16_t written, read;
    };
    for (const Case& c : {Case{0, reg_se, 0x1280, 0xFF80},
                          {0, reg_mr2, 0x127F, 0x007F},
                          {0, reg_mr0, 0x8765, 0x8765},
                          {1, 2, 0xFFFF, 0x3FFF},   // I2
                          {1, 5, 0x2001, 0xE001},   // M1
                          {2, 7, 0x1FFF, 0x1FFF},   // M7
                          {2, 8, 0xC123, 0x0123},   // L4
                          {1, 13, 0x1234, 0x0000},  // no such register: reads as L1
                          {3, reg_astat, 0x12FF, 0x00FF},
                          {3, reg_mstat, 0xFFFF, 0x007F},
                          {3, reg_sstat, 0x0000, 0x0055},
                          {3, reg_imask, 0xFFFF, 0x003F},
                          {3, reg_icntl, 0xFFFF, 0x001F},
                          {3, reg_sb, 0x0010, 0xFFF0},
                          {3, reg_px, 0x1234, 0x0034},
                          {3, reg_ifc, 0x0000, 0x0000},
                          {3, reg_unused, 0x1234, 0}}) {
        Adsp2115Machine machine;
        machine.core.write_register(c.group, c.number, c.written);
        EXPECT_EQ(machine.core.read_register(c.group, c.number), c.read) << c.group << " " << c.number;
    }
}

TEST(Adsp2115Registers, Mr1GivesMr2ItsSign) {
    Adsp2115Machine machine;
    machine.execute(0x48000C);  // mr1 = 0x8000
    EXPECT_EQ(machine.r(reg_mr2), 0xFFFF);
    // Writing 1 to mr1 must also clear the sign in mr2, or the whole of mr would not be 0x10000.
    machine.execute(0x40001C);
    EXPECT_EQ(machine.core.regs.bank.mr(), 0x10000);
}

TEST(Adsp2115Registers, CntrKeepsTheOldCountAndOwrcntrDoesNot) {
    Adsp2115Machine machine;
    Adsp2115Registers& regs = machine.core.regs;
    machine.execute(0x3C0075);  // cntr = 7
    machine.execute(0x3C009D);  // owrcntr = 9
    EXPECT_EQ(regs.cntr, 9);
    machine.execute(0x3C0085);  // cntr = 8
    // Both writes to cntr pushed the count before them, but owrcntr replaced 7 with 9 without a
    // push. That is why the pop brings back 9.
    EXPECT_EQ(regs.count_stack.depth, 2);
    machine.execute(0x040004);  // pop cntr
    EXPECT_EQ(regs.cntr, 9);
}

TEST(Adsp2115Registers, BanksAreExchangedWhole) {
    Adsp2115Machine machine;
    // The banks exchange their contents, so this reference shows whichever bank is active.
    Adsp2115Bank& bank = machine.core.regs.bank;
    bank.r.fill(0x1111);
    bank.af = bank.mf = 0x2222;
    bank.sb = -3;
    const Adsp2115Bank first = bank;
    machine.execute(0x0C0030);  // ena sec_reg
    EXPECT_EQ(bank, Adsp2115Bank{});
    // Enabling the second bank again must not exchange the banks a second time; only a change of
    // the mode bit does.
    machine.execute(0x0C0030);
    EXPECT_EQ(bank, Adsp2115Bank{});
    // Writing mstat as a register has to exchange the banks just as the mode instruction does.
    machine.execute(0x3C0001);  // mstat = 0
    EXPECT_EQ(bank, first);
}

// --- Addresses

TEST(Adsp2115Addresses, GoRoundABuffer) {
    for (const int length : {1, 2, 5, 8, 100, 0x2000})
        for (const int base : {0, 0x2000})  // a buffer of any of these lengths can begin there
            for (const int step : {1, -1, length / 2, -length, length}) {
                SCOPED_TRACE(testing::Message() << length << " from " << base << " by " << step);
                Adsp2115Machine machine;
                int place = length / 3;
                machine.core.write_register(2, 8 + 1, static_cast<uint16_t>(length));  // L5
                machine.core.write_register(2, 0 + 1, static_cast<uint16_t>(base + place));
                machine.core.write_register(2, 4 + 2, static_cast<uint16_t>(step));
                for (int turn = 0; turn < 20; ++turn) {
                    ASSERT_EQ(machine.core.read_register(2, 1), base + place);
                    machine.execute(0x090016);  // modify (i5, m6)
                    // Adding the length keeps the sum from being negative, as no step is below
                    // -length. With length 5 and step 2, the places are 1, 3, 0, 2, 4 and 1 again.
                    place = (place + step + length) % length;
                }
            }
}

TEST(Adsp2115Addresses, WithoutALengthGoRoundAllMemory) {
    Adsp2115Machine machine;
    machine.core.write_register(1, 0, 0x3FFF);
    machine.core.write_register(1, 4, 3);
    // The sum 0x4002 is cut to 14 bits, which leaves 2.
    machine.execute(0x090000);  // modify (i0, m0)
    EXPECT_EQ(machine.core.read_register(1, 0), 2);
}

TEST(Adsp2115Addresses, AreReversedOnlyByTheFirstGenerator) {
    Adsp2115Machine machine;
    machine.core.regs.status.mstat = mode_reverse_bits;
    for (const unsigned group : {1, 2}) {
        machine.core.write_register(group, 0, 0x0003);
        machine.core.write_register(group, 4, 1);
    }
    machine.execute(0xA12340);  // dm(i0, m0) = 0x1234
    machine.execute(0xB12340);  // dm(i4, m4) = 0x1234
    // Reversing the 14 bits of 0x0003 gives 0x3000. Only the address on the bus is reversed: i0
    // itself counts on from 3 to 4.
    EXPECT_EQ(machine.accesses, "w 3000 1234\nw 3 1234\n");
    EXPECT_EQ(machine.core.read_register(1, 0), 4);
}

// --- Memory

TEST(Adsp2115Memory, IsOnTheChipOrOnTheBus) {
    Adsp2115Machine machine;
    machine.device = 0x5678;
    machine.r(reg_ax0) = 0x1234;
    // These are the edges of each region: 0x3800 to 0x39FF is memory on the chip, 0x3FE0 and up
    // are control registers, and the rest goes to the bus.
    for (const uint32_t address : {0x37FF, 0x3800, 0x39FF, 0x3A00, 0x3FDF, 0x3FE0, 0x3FFF})
        machine.execute(0x900000 | address << 4);  // dm(address) = ax0
    EXPECT_EQ(machine.accesses, "w 37ff 1234\nw 3a00 1234\nw 3fdf 1234\ncontrol 0 1234\ncontrol 1f 1234\n");
    EXPECT_EQ(machine.core.data.front(), 0x1234);
    EXPECT_EQ(machine.core.data.back(), 0x1234);
    machine.accesses.clear();
    machine.execute(0x83FFF1);  // ax1 = dm(0x3fff)
    machine.execute(0x820004);  // ay0 = dm(0x2000)
    EXPECT_EQ(machine.r(reg_ax1), 0x1234);
    EXPECT_EQ(machine.r(reg_ay0), 0x5678);
    // Only the read at 0x2000 appears, since the control register at 0x3FFF is read inside the
    // chip.
    EXPECT_EQ(machine.accesses, "r 2000 5678\n");
}

TEST(Adsp2115Memory, WordsOfTheProgramShareTheirLowBitsWithPx) {
    Adsp2115Machine machine;
    machine.put(0x100, {0x123456, 0});
    machine.core.write_register(2, 0, 0x100);
    machine.core.write_register(2, 5, 1);
    machine.execute(0x500001);  // ax0 = pm(i4, m5)
    // A register takes the high 16 bits of a program word, and px keeps the low eight, here 0x56.
    EXPECT_EQ(machine.r(reg_ax0), 0x1234);
    machine.r(reg_sr1) = 0xABCD;
    machine.execute(0x5800F1);  // pm(i4, m5) = sr1
    // The store puts px below the 16 bits of sr1, so the 0x56 from the earlier read turns up
    // again.
    EXPECT_EQ(machine.core.program[0x101], 0xABCD56u);
    // The program memory on the chip ends at 0x3FF, so the next two accesses go to the bus.
    machine.core.write_register(2, 0, 0x400);
    machine.execute(0x5800F1);
    machine.execute(0x1100F1);  // sr = lshift si (hi), sr1 = pm(i4, m5)
    EXPECT_EQ(machine.accesses, "pw 400 abcd56\npr 401 0\n");
}

TEST(Adsp2115Memory, SerialPortsReachTheBoard) {
    Adsp2115Machine machine;
    machine.device = 0x1234;
    machine.execute(0x0D03AA);  // ar = rx1
    machine.execute(0x0D0C9A);  // tx0 = ar
    EXPECT_EQ(machine.accesses, "rx 1 1234\ntx 0 1234\n");
}

// --- An operation and a move in the same instruction. Each uses the registers' old values.

TEST(Adsp2115Moves, StandBesideOperations) {
    struct Case {
        uint32_t word;
        Register changed;
        uint16_t value;
    };
    constexpr uint16_t ar = 0x0010, ax0 = 0x0001, ay0 = 0x0002, sr0 = 0x0100, memory = 0x0077;
    // Words stand here more than once because each case checks one register. In 0x2A600A, ar
    // becomes 1 + 2 = 3 while ax0 gets the old ar, 0x0010.
    for (const Case& c : {
             Case{0x2A600A, reg_ar, ax0 + ay0},  // ar = ax0 + ay0, ax0 = ar
             {0x2A600A, reg_ax0, ar},            //
             {0x62600A, reg_ar, ax0 + ay0},      // ar = ax0 + ay0, ax0 = dm(i2, m2)
             {0x62600A, reg_ax0, memory},        //
             {0x62604A, reg_ar, ax0 + ay0},      // ar = ax0 + ay0, ay0 = dm(i2, m2)
             {0x62604A, reg_ay0, memory},        //
             {0x1012AE, reg_ar, sr0},            // sr = lshift ar (lo), ar = sr0
             {0x1012AE, reg_sr0, 2 * ar},        //
             {0x12129A, reg_se, memory},         // sr = lshift ar (lo), se = dm(i2, m2)
             {0x12129A, reg_sr0, 2 * ar},        //
             {0xC2600A, reg_ar, ax0 + ay0},      // ar = ax0 + ay0, ax0 = dm(i2, m2), ay0 = pm(i4, m4)
             {0xC2600A, reg_ax0, memory},        //
             {0xC2600A, reg_ay0, 0x4567},        //
             {0xCE600A, reg_ar, ax0 + ay0},      // ar = ax0 + ay0, mx1 = dm(i2, m2), ay0 = pm(i4, m4)
             {0xCE600A, reg_mx1, memory},        //
         }) {
        Adsp2115Machine machine;
        machine.r(reg_ar) = ar;
        machine.r(reg_ax0) = ax0;
        machine.r(reg_ay0) = ay0;
        machine.r(reg_sr0) = sr0;
        // The shift count for the shifter cases. The word 0x12129A loads se in the same
        // instruction, yet still has to shift by this 1 and give 0x0020.
        machine.r(reg_se) = 1;
        machine.core.data[0] = memory;
        machine.core.write_register(1, 2, 0x3800);
        machine.core.write_register(2, 0, 0x100);
        // Only the high 16 bits, 0x4567, reach ay0.
        machine.put(0x100, {0x456789});
        machine.execute(c.word);
        EXPECT_EQ(machine.r(c.changed), c.value) << std::hex << c.word << " " << c.changed;
    }
}

TEST(Adsp2115Moves, StoreWhatARegisterHeldBeforeTheOperation) {
    for (const auto& [word, stored, result] : {
             std::tuple{0x6A60AAu, reg_ar, 0x0005},  // dm(i2, m2) = ar, ar = ax0 + ay0
             {0x1290EAu, reg_sr0, 0x0007},           // dm(i2, m2) = sr0, sr = lshift si (lo)
         }) {
        Adsp2115Machine machine;
        machine.r(reg_ax0) = 5;
        machine.r(reg_si) = 7;
        machine.r(stored) = 0x1234;
        machine.core.write_register(1, 2, 0x3801);
        machine.execute(word);
        // Running the operation first would store 5 or 7 here instead of the old value.
        EXPECT_EQ(machine.core.data[1], 0x1234);
        EXPECT_EQ(machine.r(stored), result);
    }
}

}  // namespace
}  // namespace ivra
