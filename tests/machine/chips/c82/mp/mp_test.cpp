#include "machine/chips/c82/mp/mp.h"

#include <gtest/gtest.h>

#include "machine/chips/c82/c82_board.h"

namespace ivra {
namespace {

constexpr uint32_t vectors = 0x01010180, program = C82Board::memory_address, handler = program + 0x8000;

class MasterProcessor : public testing::Test {
protected:
    C82Board board;
    C82MpRegisters& regs = board.chip.mp().regs;

    // Installs a handler that counts interrupts in r20 and returns.
    void handle(unsigned number) {
        board.put(vectors + 4 * number, {handler});
        regs.r[21] = 1u << number;
        board.assemble(handler,
                       {"swcr r0, intpen, r21", "addu r20, 1, r20", "brcr eip", "brcr epc", "or r0, 0, r0"});
    }
};

TEST_F(MasterProcessor, IsInterruptedByItsTimer) {
    handle(10);
    board.start(program, {"or r1, 99, r0", "swcr r0, tscale, r1", "swcr r0, tcount, r1", "or r1, 0x401, r0",
                          "swcr r0, ie, r1"});
    board.run(10'000);
    EXPECT_EQ(regs.r[20], 100u);
    // The timer is only updated when the program accesses a control register, or when the timer's interrupt
    // is enabled.
    board.start(program, {"swcr r0, ie, r0", "or r2, 0xFFFF, r0", "swcr r0, intpen, r2", "rdcr r3, intpen"});
    board.run(20);
    EXPECT_EQ(regs.r[3], 0u);
    board.start(program, {"rdcr r3, intpen", "rdcr r4, tcount"});
    board.run(200);
    EXPECT_LE(regs.r[4], 99u);
    board.start(program, {"rdcr r3, intpen"});
    board.run(20);
    EXPECT_EQ(regs.r[3], 1u << 10);
}

TEST_F(MasterProcessor, HasATimerWithTheLongestPeriod) {
    handle(10);
    board.start(program, {"or r1, -1, r0", "swcr r0, tscale, r1", "or r2, 100, r0", "swcr r0, tcount, r2",
                          "or r1, 0x401, r0", "swcr r0, ie, r1"});
    regs.timer_due = 1'000'000;
    board.run(1000);
    EXPECT_EQ(regs.r[20], 1u);
    EXPECT_GT(regs.timer_due, uint64_t{1} << 32);
}

TEST_F(MasterProcessor, TakesTheLowestInterruptFirst) {
    for (uint32_t n = 1; n < 32; ++n) board.put(vectors + 4 * n, {handler + 8 * n});
    for (uint32_t first = 1; first < 32; ++first) {
        for (uint32_t second = first + 1; second < 32; ++second) {
            board.start(program, {});
            regs.timer_due = C82::never;
            regs.intpen = ~0u;
            regs.ie = 1 | 1u << first | 1u << second;
            board.run(2);
            EXPECT_EQ(regs.pc, handler + 8 * first) << "and not " << second;
        }
    }
}

// Wherever an interrupt comes, even after a branch, the program goes on as if nothing had happened.
TEST_F(MasterProcessor, GoesOnAfterAnInterrupt) {
    handle(11);
    for (unsigned cycles = 1; cycles < 60; ++cycles) {
        board.start(program, {"or r1, 5, r0", "or r2, 0, r0", "addu r2, 3, r2", "addu r1, -1, r1",
                              "bcnd gt0.w, r1, 0x40000008", "addu r2, 100, r2"});
        regs.r[20] = 0;
        regs.ie = 1 | 1 << 11;
        board.run(cycles);
        board.chip.begin_frame();
        board.run(200);
        EXPECT_EQ(regs.r[2], 515u) << cycles;
        EXPECT_EQ(regs.r[20], 1u) << cycles;
    }
}

// A vector instruction can access data that crosses the end of a memory. But if there is no memory for some
// of the bytes, the whole access is refused.
TEST_F(MasterProcessor, ReachesOverTheEndsOfMemories) {
    handle(14);
    struct Case {
        uint32_t address;
        const char* reads;  // the expected first entry in the board's log, or empty
        bool refused;
    };
    for (const Case& c : {
             Case{0x00000FFE, "", false},  // crosses from one block of RAM to the next
             {0x00001FFE, "", true},       // no memory for the last two bytes
             {0x4007FFFD, "", false},
             {0x400FFFFE, "read1 40100000", false},  // the last two bytes come from the bus
             {0x600000FF, "read1 600000ff", false},
         }) {
        board.log.clear();
        for (uint32_t i = 0; i < 4; ++i) {
            if (uint8_t* const byte = board.at(c.address + i)) *byte = static_cast<uint8_t>(c.address + i);
        }
        regs.r[1] = 0x3F800000;
        regs.r[7] = regs.r[20] = 0;
        regs.r[8] = 0xA1B2C3D4;
        regs.in0p = regs.outp = c.address;
        regs.ie = 1;
        board.start(program, {"vadd.ss r1, r2 || ld0 r7", "vadd.ss r1, r2 || st r8"});
        board.run(60);
        EXPECT_EQ(regs.in0p, c.address + 4);
        EXPECT_EQ(regs.outp, c.address + 4);
        EXPECT_EQ(regs.r[20], c.refused ? 2u : 0u) << std::hex << c.address;
        uint32_t expected = 0;
        for (uint32_t i = 0; i < 4; ++i) expected = expected << 8 | ((c.address + i) & 0xFF);
        EXPECT_EQ(regs.r[7], c.refused ? 0 : expected) << std::hex << c.address;
        for (uint32_t i = 0; i < 4; ++i) {
            const uint8_t* const byte = board.at(c.address + i);
            if (!byte) continue;
            const auto stored = static_cast<uint8_t>(regs.r[8] >> (24 - 8 * i));
            EXPECT_EQ(*byte, c.refused ? static_cast<uint8_t>(c.address + i) : stored)
                << std::hex << c.address + i;
        }
        if (*c.reads != 0) {
            ASSERT_FALSE(board.log.empty());
            EXPECT_EQ(board.log[0], c.reads);
        }
    }
}

TEST_F(MasterProcessor, ReachesTheRegistersOfTheTransferController) {
    handle(14);
    regs.r[1] = 0x01820000;
    regs.r[2] = 0x01FFFFFF;
    regs.ie = 1;
    struct Case {
        const char* instruction;
        uint32_t r3;
        bool refused;
    };
    for (const Case& c : {
             Case{"ld.w r3, [r1 + 0]", 0xFFFF0020, false},
             {"ldu.b r3, [r1 + 1]", 0xFF, false},
             {"ldu.h r3, [r1 + 2]", 0x0020, false},
             {"st.h r2, [r1 + 0]", 0, false},  // ignored: not a word
             {"ld.w r3, [r1 + 0]", 0xFFFF0020, false},
             {"st.w r2, [r1 + 4]", 0, false},
             {"ld.w r3, [r1 + 4]", 0x00FFFFFF, false},
             {"ld.w r3, [r1 + 16]", 0, false},
             {"ld.w r3, [r1 + 512]", 0, true},
             {"ld.d r4, [r1 + 0]", 0, true},
             {"st.d r2, [r1 + 0]", 0, true},
         }) {
        regs.r[3] = regs.r[20] = 0;
        board.start(program, {c.instruction});
        board.run(30);
        EXPECT_EQ(regs.r[3], c.r3) << c.instruction;
        EXPECT_EQ(regs.r[20], c.refused) << c.instruction;
    }
    // A fault keeps interrupting until its bit in the fault register is cleared.
    board.chip.tc().report_fault(25);
    regs.timer_due = C82::never;
    board.start(program,
                {"swcr r0, ie, r0", "or r4, -1, r0", "swcr r0, intpen, r4", "rdcr r5, intpen",
                 "ld.w r6, [r1 + 12]", "st.w r6, [r1 + 12]", "swcr r0, intpen, r4", "rdcr r7, intpen"});
    board.run(40);
    EXPECT_EQ(regs.r[5], 1u << 14);
    EXPECT_EQ(regs.r[6], 1u << 25);
    EXPECT_EQ(regs.r[7], 0u);
}

TEST_F(MasterProcessor, CommandsTheOthersAndItself) {
    handle(25);
    regs.ie = 1 | 1 << 25;
    constexpr uint64_t wait = 0x8800000000104100;  // a PP's instruction that does nothing
    for (uint32_t i = 0; i < 0x1000; i += 8) store_be<uint64_t>(board.at(0x40010000 + i), wait);
    board.put(0x01000180 + 4 * 14, {0x40010000});
    board.start(program, {"rdcr r1, pperror", "cmnd 0x20000001", "rdcr r2, pperror", "cmnd 0x40000001",
                          "rdcr r3, pperror", "cmnd 0x2100", "or r4, r20, r0", "or r5, r20, r0"});
    board.run(60);
    EXPECT_EQ(regs.r[1], 0x30000u);  // PP0 and PP1 are halted
    EXPECT_EQ(regs.r[2], 0x20000u);
    EXPECT_EQ(regs.r[3], 0x30000u);
    EXPECT_EQ(regs.r[4], 0u);  // a message arrives an instruction later
    EXPECT_EQ(regs.r[5], 1u);
}

}  // namespace
}  // namespace ivra
