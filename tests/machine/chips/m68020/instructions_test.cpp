// Instructions that witness_test.cpp can't compare, because its emulator lacks them or gets them wrong.
#include <gtest/gtest.h>

#include "machine/chips/m68020/m68020_machine.h"

namespace ivra {
namespace {

constexpr uint32_t operands = M68020Machine::operands;

// A0 points to `memory`, and A1 to the byte after `memory`.
TEST(M68020Instructions, Compute) {
    struct State {
        uint32_t d0, d1, memory;
        uint16_t ccr;
    };
    // `before` is loaded and `after` compared in full, so a case also shows which registers, bytes
    // and flags have to stay as they are. `memory` is the long word at `operands`.
    struct Case {
        const char* text;
        Words program;
        State before, after;
    };
    // A quotient that doesn't fit sets V, clears C and leaves the registers alone: 0x80000000 / -1
    // would be 2^31. In the 64-bit form, D1 is the upper half of the dividend and receives the
    // remainder, so -2147483647 / 1 leaves 0 there.
    for (const Case& c : {
             // PACK adds its constant and then joins the low digits of both bytes: 0x3335 + 0x0102
             // = 0x3437 gives 0x47. UNPK spreads the digits first and then adds: 0x35 becomes
             // 0x0305, then 0x3335. ABCD includes X: 39 + 27 + 1 = 67. CAS2 finds 0x2222 in memory
             // instead of D0's 0x1111, so it loads that word into D0 and writes nothing.
             Case{"divs.w d1,d0", {0x81C1}, {0x80000000, 0xFFFF, 0, 0x11}, {0x80000000, 0xFFFF, 0, 0x12}},
             Case{"divs.l d1,d0",
                  {0x4C41, 0x0800},
                  {0x80000000, 0xFFFFFFFF, 0, 0x11},
                  {0x80000000, 0xFFFFFFFF, 0, 0x12}},
             Case{"divs.l (a0),d1:d0",
                  {0x4C50, 0x0C01},
                  {0, 0x80000000, 0xFFFFFFFF, 0},
                  {0, 0x80000000, 0xFFFFFFFF, 0x02}},
             Case{"divs.l (a0),d1:d0, which fits",
                  {0x4C50, 0x0C01},
                  {0x80000001, 0xFFFFFFFF, 1, 0},
                  {0x80000001, 0, 1, 0x08}},
             Case{"pack d1,d0,#0",
                  {0x8141, 0x0000},
                  {0xAABBCCDD, 0x3335, 0, 0x1F},
                  {0xAABBCC35, 0x3335, 0, 0x1F}},
             Case{"pack -(a1),-(a1),#0x0102", {0x8349, 0x0102}, {0, 0, 0x11223335, 0}, {0, 0, 0x11473335, 0}},
             Case{"unpk d1,d0,#0x3030", {0x8181, 0x3030}, {0xAABBCCDD, 0x35, 0, 0}, {0xAABB3335, 0x35, 0, 0}},
             Case{"unpk -(a1),-(a1),#0x3030", {0x8389, 0x3030}, {0, 0, 0x11223335, 0}, {0, 0, 0x11333535, 0}},
             Case{"asr (a0)", {0xE0D0}, {0, 0, 0x80010000, 0}, {0, 0, 0xC0000000, 0x19}},
             Case{"lsr (a0)", {0xE2D0}, {0, 0, 0x80010000, 0}, {0, 0, 0x40000000, 0x11}},
             Case{"asl (a0)", {0xE1D0}, {0, 0, 0x40000000, 0}, {0, 0, 0x80000000, 0x0A}},
             Case{"abcd -(a1),-(a1)", {0xC309}, {0, 0, 0x00002739, 0x14}, {0, 0, 0x00006739, 0}},
             Case{"cas2.w d0:d0,d1:d1,(a0):(a0)",
                  {0x0CFC, 0x8040, 0x9040},
                  {0x1111, 0, 0x22223333, 0},
                  {0x2222, 0, 0x22223333, 0}},
             Case{"moves.b (a0),d1",
                  {0x0E10, 0x1000},
                  {0, 0xAABBCCDD, 0x88000000, 0},
                  {0, 0xAABBCC88, 0x88000000, 0}},
             Case{"moves.w d1,(a0)", {0x0E50, 0x1800}, {0, 0x1234, 0, 0}, {0, 0x1234, 0x12340000, 0}},
         }) {
        M68020Machine machine(c.program);
        M68020Registers& regs = machine.core.regs;
        regs.d(0) = c.before.d0;
        regs.d(1) = c.before.d1;
        regs.a(0) = operands;
        regs.a(1) = operands + 4;
        machine.put_long(operands, c.before.memory);
        machine.core.set_ccr(c.before.ccr);
        machine.steps();
        EXPECT_EQ(regs.d(0), c.after.d0) << c.text;
        EXPECT_EQ(regs.d(1), c.after.d1) << c.text;
        EXPECT_EQ(machine.longword(operands), c.after.memory) << c.text;
        EXPECT_EQ(machine.core.ccr(), c.after.ccr) << c.text;
    }
}

TEST(M68020Instructions, Cmp2TakesBoundsWithOrWithoutSign) {
    struct Case {
        uint8_t lower, upper;
        uint32_t value;
        uint8_t flags;  // 1: outside, 4: at a bound
        bool in_address_register = false;
    };
    // The order of the bounds decides: 0x10 to 0xF0 works as unsigned, so 0x80 lies inside, while
    // 0xFB to 0x05 means -5 to 5. A data register is compared by its low byte, 0xABCDEF01 as 1; an
    // address register as a whole, with the bounds extended to 32 bits.
    for (const Case& c : {Case{0x10, 0xF0, 0x0F, 1}, Case{0x10, 0xF0, 0x10, 4}, Case{0x10, 0xF0, 0x80, 0},
                          Case{0x10, 0xF0, 0xF0, 4}, Case{0x10, 0xF0, 0xF1, 1}, Case{0xFB, 0x05, 0xFA, 1},
                          Case{0xFB, 0x05, 0x00, 0}, Case{0xFB, 0x05, 0x06, 1}, Case{0x07, 0x07, 0x07, 4},
                          Case{0x07, 0x07, 0x08, 1}, Case{0xFB, 0x05, 0xABCDEF01, 0},
                          Case{0xFB, 0x05, 0xABCDEF01, 1, true}, Case{0xFB, 0x05, 0xFFFFFFFC, 0, true}}) {
        // 0x9000 selects A1 and 0x0000 selects D0. Bit 11 is clear, which makes this CMP2; with it
        // set, CHK2 would trap on a value outside.
        M68020Machine machine({0x00D0, static_cast<uint16_t>(c.in_address_register ? 0x9000 : 0x0000)});
        machine.put(operands, {static_cast<uint16_t>(c.lower << 8 | c.upper)});
        machine.core.regs.a(0) = operands;
        machine.core.regs.a(1) = machine.core.regs.d(0) = c.value;
        // X, N and V are set beforehand to show that only Z and C change.
        machine.core.set_ccr(0x1A);
        machine.steps();
        EXPECT_EQ(machine.core.ccr(), 0x1A | c.flags)
            << std::hex << +c.lower << " " << +c.upper << " " << c.value;
    }
}

TEST(M68020Instructions, MovemStoresItsAddressRegisterAsItWas) {
    // With predecrement the register mask runs backwards: bit 15 is D0 and bit 7 is A0.
    M68020Machine machine({0x48E0, 0x8080});  // movem.l d0/a0,-(a0)
    machine.core.regs.a(0) = operands + 8;
    machine.steps();
    EXPECT_EQ(machine.longword(operands + 4), operands + 8);
    EXPECT_EQ(machine.core.regs.a(0), operands);
}

// A7 holds one of the three stack pointers that MOVEC can name.
TEST(M68020Instructions, MovecKeepsA7AndItsPlaceTogether) {
    struct Case {
        const char* text;
        Words program;
        uint32_t d0, sp;
    };
    // The core runs on the interrupt stack here, so ISP and A7 are the same register, and a write
    // to ISP must show in A7. Writing USP leaves A7 alone. In the last case, A7 is the general
    // register of the MOVEC.
    for (const Case& c : {Case{"movec isp,d0", {0x4E7A, 0x0804}, 0x7000, 0x7000},
                          Case{"movec d0,isp", {0x4E7B, 0x0804}, 0x1234, 0x1234},
                          Case{"movec d0,usp", {0x4E7B, 0x0800}, 0x1234, 0x7000},
                          Case{"movec d0,vbr", {0x4E7B, 0x0801}, 0x1234, 0x7000},
                          Case{"movec vbr,a7", {0x4E7A, 0xF801}, 0x1234, 0x5678}}) {
        M68020Machine machine(c.program);
        machine.core.regs.sp() = 0x7000;
        machine.core.regs.d(0) = 0x1234;
        machine.core.regs.vbr = 0x5678;
        machine.steps();
        EXPECT_EQ(machine.core.regs.d(0), c.d0) << c.text;
        EXPECT_EQ(machine.core.regs.sp(), c.sp) << c.text;
    }
}

TEST(M68020Instructions, ControlRegistersHaveOnlySomeBits) {
    M68020Machine machine({0x4E7B, 0x0000, 0x4E7B, 0x0002});  // movec d0,sfc; movec d0,cacr
    machine.core.regs.d(0) = 0xFFFFFFFF;
    // One step for each MOVEC. Of the 32 ones in D0, SFC keeps three and CACR two.
    machine.steps(2);
    EXPECT_EQ(machine.core.regs.sfc, 7u);
    EXPECT_EQ(machine.core.regs.cacr, 3u);
}

}  // namespace
}  // namespace ivra
