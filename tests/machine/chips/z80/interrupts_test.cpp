/*
 * Checks when the Z80 accepts an interrupt, where it continues, and what it saves and changes on
 * the way. A step() that accepts an interrupt also executes the first instruction of the handler.
 * Since unused memory is 0, that is usually a NOP, which adds 4 cycles and moves PC one byte past
 * the handler's address.
 */
#include <gtest/gtest.h>

#include "machine/chips/z80/z80_machine.h"

namespace ivra {
namespace {

using namespace z80;

constexpr uint8_t ei = 0xFB, halt = 0x76, nop = 0x00;

TEST(Z80Interrupts, EveryModeFindsItsHandler) {
    struct Case {
        uint8_t mode, vector;
        uint16_t handler;
        uint32_t cycles;  // cycles until the handler begins
    };
    for (const Case& c : {Case{0, 0xFF, 0x0038, 13}, Case{0, 0xD7, 0x0010, 13}, Case{1, 0x12, 0x0038, 13},
                          Case{2, 0xF4, 0x3456, 19}, Case{2, 0xFF, 0x7856, 19}}) {
        SCOPED_TRACE(testing::Message() << "mode " << int{c.mode} << " vector " << int{c.vector});
        Z80Machine machine;
        machine.put(0x12F4, {0x56, 0x34});
        machine.put(0x12FF, {0x56, 0x78});
        machine.vector = c.vector;
        Z80Registers& regs = machine.core.regs;
        regs.i = 0x12;
        regs.interrupt_mode = c.mode;
        regs.iff1 = regs.iff2 = true;
        machine.core.set_int(true);

        EXPECT_EQ(machine.core.step(), c.cycles + 4);  // includes the handler's first instruction
        EXPECT_EQ(regs.pc, c.handler + 1);
        EXPECT_EQ(regs.wz, c.handler);
        // The acknowledgement and the fetch of the handler's first opcode each add 1 to R.
        EXPECT_EQ(regs.r, 2);
        EXPECT_EQ(machine.core.read_word(regs.sp), 0x8000);
        EXPECT_FALSE(regs.iff1 || regs.iff2);
        // The line is still active, so only the cleared IFF1 prevents a second interrupt in the
        // next step.
        EXPECT_TRUE(regs.int_line);
        machine.core.step();
        EXPECT_EQ(regs.pc, c.handler + 2) << "accepted twice";
    }
}

TEST(Z80Interrupts, WaitForTheInstructionAfterEi) {
    Z80Machine machine{ei, ei, nop, nop};
    machine.core.regs.interrupt_mode = 1;
    machine.core.set_int(true);
    // The second EI postpones the interrupt again, so the first NOP still runs although the line
    // was active from the start.
    machine.steps(3);
    EXPECT_EQ(machine.core.regs.pc, 0x8003);
    machine.core.step();
    EXPECT_EQ(machine.core.regs.pc, 0x0039);
}

TEST(Z80Interrupts, EndAHaltAndReturnBehindIt) {
    Z80Machine machine{halt, 0x3C};
    machine.core.regs.interrupt_mode = 1;
    machine.core.regs.iff1 = true;
    machine.core.step();
    machine.accesses.clear();
    EXPECT_EQ(machine.steps(3), 12u);
    // While halted, the core keeps fetching the byte behind HALT without executing it: 0x3C would
    // be INC A. Each fetch takes 4 cycles and counts in R.
    EXPECT_EQ(machine.accesses, "r 8001 3c\nr 8001 3c\nr 8001 3c\n");
    EXPECT_EQ(machine.core.regs.r, 4);

    machine.core.set_int(true);
    machine.core.step();
    EXPECT_EQ(machine.core.regs.pc, 0x0039);
    EXPECT_EQ(machine.core.read_word(machine.core.regs.sp), 0x8001);
}

TEST(Z80Interrupts, NmiComesFirstAndRetnRestoresTheOthers) {
    Z80Machine machine{halt};
    machine.put(0x0066, {0xED, 0x45});  // RETN
    Z80Registers& regs = machine.core.regs;
    machine.core.step();
    regs.iff1 = regs.iff2 = true;
    machine.core.set_int(true);
    machine.core.raise_nmi();
    // The NMI takes 11 cycles and RETN 14. RETN copies IFF2, which the NMI leaves set, back to
    // IFF1.
    EXPECT_EQ(machine.core.step(), 11u + 14u);
    EXPECT_EQ(regs.pc, 0x8001);
    EXPECT_TRUE(regs.iff1 && regs.iff2);
    EXPECT_FALSE(regs.nmi_pending);
}

TEST(Z80Interrupts, SpoilTheFlagThatLdAIGives) {
    for (const uint8_t opcode : {0x57, 0x5F}) {
        for (const char* line : {"none", "int", "nmi", "late int"}) {
            SCOPED_TRACE(line);
            Z80Machine machine{0xED, opcode};
            Z80Registers& regs = machine.core.regs;
            regs.iff1 = regs.iff2 = true;
            machine.core.step();
            EXPECT_TRUE(regs.f() & flag_pv);
            const std::string_view kind = line;
            if (kind == "late int") machine.core.step();
            if (kind == "nmi") machine.core.raise_nmi();
            machine.core.set_int(kind.ends_with("int"));
            machine.core.step();
            EXPECT_EQ((regs.f() & flag_pv) != 0, kind == "none" || kind == "late int");
        }
    }
}

}  // namespace
}  // namespace ivra
