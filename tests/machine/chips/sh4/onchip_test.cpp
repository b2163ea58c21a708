// The on-chip registers: how they may be accessed, and what the clock, bus, port and counter registers do.
#include <gtest/gtest.h>

#include "machine/chips/sh4/sh4_machine.h"

namespace ivra {
namespace {

// Accesses on-chip registers through the core and checks the values, the cycles and what is passed
// on to the board. A register can react in three ways: it is modelled, it is reported as a '?'
// access and the program goes on, or it ends the program with a fatal error. Tests that go through
// a table build a new machine for each case, because registers keep their state. Tests of counters
// move the time with set_time() or run(), and compare the count with the elapsed CPU cycles.
constexpr uint32_t frqcr = 0xFFC00000, icr = 0xFFD00000, bcr1 = 0xFF800000, wcr2 = 0xFF80000C;

TEST(Sh4OnChip, ResetGivesEveryRegisterItsValue) {
    // Address bits 16 to 23 become bits 8 to 15 of the offset, and the low byte stays: 0xFF80000C
    // is at 0x800C and 0xFFC00000 at 0xC000.
    const auto image_word = [](const Sh4Machine& machine, uint32_t offset) {
        return load_le<uint32_t>(&machine.onchip_image[offset]);
    };
    Sh4Machine master;
    EXPECT_EQ(image_word(master, 0xC000), 0x0E0Au);
    EXPECT_EQ(image_word(master, 0x8000), 0x80000000u);
    EXPECT_EQ(image_word(master, 0x800C), 0xFFFEEFFFu);
    EXPECT_EQ(image_word(master, 0xD808), 0xFFFFFFFFu);
    master.core.onchip.set_nmi_line(true);
    // Sets bits that the reset has to clear again. Bit 15 shows the NMI line, which is set above
    // and isn't changed by a reset.
    master.core.write(icr, 2, 0x0380);
    master.core.reset();
    EXPECT_EQ(image_word(master, 0xD000), 0x8000u) << "only the level of the NMI pin stays";

    // Bit 31 of BCR1 tells a master from a slave, so it is 0 here. The option slave_bcr1_bit sets
    // it for a slave as well.
    Sh4Machine slave({.master = false, .clock_mode = 3});
    EXPECT_EQ(image_word(slave, 0xC000), 0x0E13u);
    EXPECT_EQ(image_word(slave, 0x8000), 0u);
    EXPECT_EQ(image_word(Sh4Machine({.master = false, .slave_bcr1_bit = true}), 0x8000), 0x80000000u);
    // The pattern is a regular expression, in which the two dots stand for the parentheses around
    // the number.
    EXPECT_DEATH(Sh4Machine({.clock_mode = 6}), "clock operating mode that is not implemented .00000006.");
}

TEST(Sh4OnChip, RegistersReadBackWhatTheyKeep) {
    // `read` differs from `written` only where a bit isn't kept: 0xF001 loses 0x2000 in PMCR1, and
    // 0x0123 loses 0x0100 in TCR1.
    struct {
        uint32_t address, size, written, read;
    } constexpr cases[] = {
        {0xFF00001C, 4, 0x00000929, 0x00000929},  // CCR
        {0x1F00001C, 4, 0x00000101, 0x00000101},  // CCR's mirror in area 7
        {0xFF000084, 2, 0xF001, 0xD001},          // PMCR1, whose bit 13 only clears the counter
        {0xFF80002C, 4, 0x12345678, 0x12345678},  // PCTRA
        {0xFFA00010, 4, 0x0C001000, 0x0C001000},  // SAR1
        {0xFFC0000C, 2, 0xA507, 0xA507},          // WTCSR
        {0xFFD00004, 2, 0x1234, 0x1234},          // IPRA
        {0xFFD80000, 1, 1, 1},                    // TOCR
        {0xFFD80014, 4, 77, 77},                  // TCOR1
        {0xFFD80018, 4, 78, 78},                  // TCNT1
        {0xFFD8001C, 2, 0x0123, 0x0023},          // TCR1, whose UNF can only be cleared
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(testing::Message() << std::hex << c.address);
        Sh4Machine machine;
        machine.core.write(c.address, c.size, c.written);
        EXPECT_EQ(machine.core.read(c.address, c.size), c.read);
        EXPECT_TRUE(machine.accesses.empty());
    }
}

// These accesses don't stop the program: reads give 0, writes have no other visible effect here,
// and each one is listed in order with its size and value. ICR belongs here only for reads, since
// other tests write it without a report.
TEST(Sh4OnChip, WhatIsNotModelledIsReported) {
    Sh4Machine machine;
    EXPECT_EQ(machine.core.read(icr, 2), 0u);
    machine.core.write(0xFFC80000, 1, 5);  // RTC
    machine.core.write(0xFF000028, 4, 5);  // INTEVT
    EXPECT_EQ(machine.core.read(0xFF000128, 4), 0u);
    const std::vector<Sh4Machine::Access> expected{{'?', icr, 2, 0, 0},
                                                   {'?', 0xFFC80000, 1, 5, 0},
                                                   {'?', 0xFF000028, 4, 5, 0},
                                                   {'?', 0xFF000128, 4, 0, 0}};
    EXPECT_EQ(machine.accesses, expected);
}

TEST(Sh4OnChip, SerialRegistersAnswerWhereTheBoardWantsThem) {
    Sh4Machine machine;
    machine.core.write(0xFFE80008, 2, 0x30);
    EXPECT_EQ(machine.accesses.size(), 1u);
    // Until this call, serial accesses go to the board, which accounts for the single entry.
    // Afterwards the core answers them itself, so the list must not grow.
    machine.core.onchip.accept_serial(true);
    machine.core.write(0xFFE80008, 2, 0x30);
    machine.core.write(0xFFE80010, 2, 0);
    machine.core.write(0xFFE00010, 1, 0);
    EXPECT_EQ(machine.core.read(0xFFE80008, 2), 0x30u);
    // The zero written above doesn't clear these flags. The register at 0xFFE00010 behaves the
    // same way and still gives 0x84.
    EXPECT_EQ(machine.core.read(0xFFE80010, 2), 0x60u) << "ready to send";
    EXPECT_EQ(machine.core.read(0xFFE00010, 1), 0x84u);
    EXPECT_EQ(machine.accesses.size(), 1u);
}

TEST(Sh4OnChip, WhatItDoesNotImplementEndsTheProgram) {
    constexpr const char* size = "on-chip register write with the wrong size";
    constexpr const char* bits = "on-chip register write with bits that are not implemented";
    constexpr const char* ratio = "FRQCR with clock ratios that are not implemented";
    struct {
        uint32_t address, size, value;
        const char* message;
    } constexpr cases[] = {
        {0xFFD8000C, 2, 1, size},                                       // TCNT0
        {0xFFD80004, 1, 8, bits},                                       // TSTR
        {0xFFD80010, 2, 0x0200, bits},                                  // TCR0 has no ICPF
        {0xFFD80028, 2, 0x0400, bits},                                  // TCR2 has an ICPF, but no bit 10
        {icr, 2, 0x0081, bits},         {0xFFD00008, 2, 0x0001, bits},  // IPRB
        {0xFFA0000C, 4, 0x8, bits},                                     // CHCR0
        {0xFFA0002C, 4, 0x10000, bits},                                 // CHCR2, which has no bit 16
        {0xFFA00040, 4, 0x8, bits},                                     // DMAOR
        {frqcr, 2, 0x0E0D, ratio},                                      // invalid peripheral clock
        {frqcr, 2, 0x0E49, ratio},                                      // 1.5 CPU cycles per peripheral cycle
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(testing::Message() << std::hex << c.address << " " << c.value);
        Sh4Machine machine;
        EXPECT_NE(fatal_text_of([&] { machine.core.write(c.address, c.size, c.value); }).find(c.message),
                  std::string::npos);
    }
    // These two writes must be accepted. CHCR0 has the bit 16 that CHCR2 refuses above, and TCR2
    // has the bit 0x0200 that TCR0 refuses.
    Sh4Machine machine;
    machine.core.write(0xFFA0000C, 4, 0x10000);
    machine.core.write(0xFFD80028, 2, 0x0200);
    EXPECT_NE(fatal_text_of([&] {
                  machine.core.read(0xFF000028, 1);
              }).find("on-chip register read with the wrong size (FF000028)"),
              std::string::npos);
}

// With some settings of FRQCR, a bus cycle is not a whole number of CPU cycles. The core does not support
// these settings. It reports the error when an access has to wait for the bus, and not earlier.
TEST(Sh4OnChip, BusRatioIsLookedAtWhenTheBusIsUsed) {
    Sh4Machine machine;
    // This makes the CPU clock 1/2, the bus clock 1/3 and the peripheral clock 1/4 of the same
    // source. A peripheral cycle is then 2 CPU cycles, which works for the timers, but a bus cycle
    // is 1.5 CPU cycles.
    machine.core.write(frqcr, 2, 0x0052);
    EXPECT_EQ(machine.core.onchip.timer_period(0), 2u * 4);
    EXPECT_EQ(machine.core.onchip.bus_cycles(0, false), 0u);
    // Bit 29 multiplexes the bus of area 0. Before this, bus_cycles() returned 0 without needing
    // the ratio; now it has to convert bus cycles to CPU cycles and fails.
    machine.core.write(bcr1, 4, 1 << 29);
    EXPECT_NE(fatal_text_of([&] {
                  machine.core.onchip.bus_cycles(0, false);
              }).find("FRQCR with clock ratios that are not implemented (00000052)"),
              std::string::npos);
}

TEST(Sh4OnChip, OnlyTheMultiplexedBusTakesTime) {
    // Bit 29 of BCR1 multiplexes area 0, and bit 17 does it for areas 1, 2, 4, 5 and 6. Areas 3
    // and 7 take no time here even when bit 17 is set.
    constexpr uint32_t area_0 = 1 << 29, others = 1 << 17;
    struct {
        uint32_t address;
        bool write;
        uint32_t bcr1, wcr2, cycles;
    } constexpr cases[] = {
        {0x00000000, false, 0, 0xFFFFFFFF, 0},
        {0x00000000, false, area_0, 3 << 3, 10},  // the bus runs at half the speed of the CPU
        {0xA0000000, false, area_0, 0, 6},
        {0x00000000, true, area_0, 0, 4},
        {0x00000000, true, area_0, 6 << 3, 8},
        {0x04000000, true, area_0, 7 << 7, 0},
        {0x04000000, true, others, 2 << 7, 8},
        {0x08000000, true, others, 2 << 10, 8},
        {0x08000000, true, others | 3 << 2, 2 << 10, 0},  // area 2 is DRAM
        {0x0C000000, true, others, 0xFFFFFFFF, 0},
        {0x10000000, true, others, 2 << 17, 8},
        {0x14000000, true, others, 2 << 23, 8},
        {0x18000000, true, others, 2 << 29, 8},
        {0x18000000, true, others | 1, 2 << 29, 0},  // PCMCIA
        {0x1C000000, true, others, 0xFFFFFFFF, 0},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(testing::Message() << std::hex << c.address << " " << c.bcr1 << " " << c.wcr2);
        Sh4Machine machine;
        machine.core.write(bcr1, 4, c.bcr1);
        machine.core.write(wcr2, 4, c.wcr2);
        EXPECT_EQ(machine.core.onchip.bus_cycles(c.address, c.write), c.cycles);
    }
}

TEST(Sh4OnChip, PortAMixesOutputsAndPins) {
    struct : Sh4Machine {
        uint16_t port_read() override { return 0xABCC; }
        void port_write(uint16_t value) override { written = value; }
        uint16_t written = 0;
    } machine;
    machine.core.write(0xFF80002C, 4, 0x00000005);  // pins 0 and 1 are outputs
    machine.core.write(0xFF800030, 2, 0x0001);
    // PCTRA has two bits for each pin. Pin 0 is driven to 1 and pin 1 to 0, and the board sees the
    // input pins as 1, which gives 0xFFFD. A read takes the outputs from the register and the rest
    // from the board: 0xABCC becomes 0xABCD.
    EXPECT_EQ(machine.written, 0xFFFD);
    EXPECT_EQ(machine.core.read(0xFF800030, 2), 0xABCDu);
}

TEST(Sh4OnChip, RefreshesAreCounted) {
    Sh4Machine machine;
    // Starting at a time other than 0 shows that refreshes are counted from the register writes,
    // and not from time 0.
    machine.core.set_time(123456);
    machine.core.write(0xFF800028, 2, 0xA405);  // RFCR
    EXPECT_EQ(machine.core.read(0xFF800028, 2), 5u);
    machine.core.set_time(machine.core.time() + 10000);
    EXPECT_EQ(machine.core.read(0xFF800028, 2), 5u) << "no refresh clock yet";
    machine.core.write(0xFF800024, 2, 0xA509);  // RTCOR
    machine.core.write(0xFF80001C, 2, 0xA508);  // RTCSR: a refresh every 40 bus cycles, or 80 CPU cycles
    EXPECT_EQ(machine.core.read(0xFF800028, 2), 5u);
    // 800 CPU cycles at 80 for each refresh are 10 refreshes, added to the 5 written before.
    machine.core.set_time(machine.core.time() + 800);
    EXPECT_EQ(machine.core.read(0xFF800028, 2), 15u);
}

TEST(Sh4OnChip, PerformanceCountersCountCycles) {
    constexpr uint32_t ram = Sh4Machine::ram;
    constexpr uint32_t pmcr2 = 0xFF000088, high = 0xFF10000C, low = 0xFF100010;
    constexpr uint16_t nop = 0x0009, load_r1 = 0x6142, load_r2 = 0x6242, bra_to_itself = 0xAFFE;
    Sh4Machine machine;
    machine.core.regs.r[4] = low;
    machine.put(ram, {load_r1, nop, nop, load_r2, bra_to_itself, nop});
    machine.core.set_time(100);
    // Starts the counter at time 100, so it must count from here and not show the core's time. The
    // first load runs at once and reads 0. The second is the fourth instruction and reads 3.
    machine.core.write(pmcr2, 2, 0xC000);
    machine.core.run(1000);
    // Stops the counter without clearing it, so the next 100 cycles leave it at 1000. The write of
    // 0x2000 further down clears it.
    machine.core.write(pmcr2, 2, 0x8000);
    machine.core.run(100);
    EXPECT_EQ(machine.core.regs.r[1], 0u);
    EXPECT_EQ(machine.core.regs.r[2], 3u);
    EXPECT_EQ(machine.core.read(low, 4), 1000u);
    EXPECT_EQ(machine.core.read(high, 4), 0u);
    machine.core.write(pmcr2, 2, 0x2000);
    EXPECT_EQ(machine.core.read(low, 4), 0u);
}

}  // namespace
}  // namespace ivra
