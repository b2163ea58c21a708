// Checks the stack frames of exceptions and interrupts, and how RTE returns from them.
#include <gtest/gtest.h>

#include "machine/chips/m68020/m68020_machine.h"

namespace ivra {
namespace {

constexpr uint32_t start = M68020Machine::program_start, stack = M68020Machine::stack;
constexpr uint32_t user_stack = 0x7000, master_stack = 0x6000;

// An instruction that is refused returns to itself with an 8-byte frame. One that ran and trapped
// returns to the next instruction, and its own address stands at the end of a 12-byte frame:
// divs.l #0,d0 saves start + 8 and then `start`. TRAP also returns behind itself, but with the
// short frame.
TEST(M68020Exceptions, FramesTellWhereToGoOn) {
    struct Case {
        const char* text;
        Words program;
        unsigned vector;
        uint32_t return_address;
        bool with_instruction = false;
    };
    for (const Case& c : {
             Case{"illegal", {0x4AFC}, 4, start},
             Case{"bkpt #0", {0x4848}, 4, start},
             Case{"callm", {0x06C0, 0x0000}, 4, start},
             Case{"moveq with bit 8", {0x7100}, 4, start},
             Case{"movec of an unknown register", {0x4E7A, 0x0003}, 4, start},
             Case{"line A", {0xA123}, 10, start},
             Case{"line F", {0xF200}, 11, start},
             Case{"divu.w #0,d0", {0x80FC, 0x0000}, 5, start + 4, true},
             Case{"divs.l #0,d0", {0x4C7C, 0x0800, 0x0000, 0x0000}, 5, start + 8, true},
             Case{"chk.w #5,d0", {0x41BC, 0x0005}, 6, start + 4, true},
             Case{"chk2.b (a0),d0", {0x00D0, 0x0800}, 6, start + 4, true},
             Case{"trapv", {0x4E76}, 7, start + 2, true},
             Case{"trapt", {0x50FC}, 7, start + 2, true},
             Case{"trapt.w", {0x50FA, 0x0000}, 7, start + 4, true},
             Case{"trapt.l", {0x50FB, 0x0000, 0x0000}, 7, start + 6, true},
             Case{"trap #15", {0x4E4F}, 47, start + 2},
         }) {
        SCOPED_TRACE(c.text);
        M68020Machine machine(c.program);
        machine.core.set_sr(0xE702);  // traced, with V set
        // Above the bound 5 of chk.w, so that it traps.
        machine.core.regs.d(0) = 6;
        machine.core.regs.a(0) = M68020Machine::operands;
        machine.steps();
        const uint32_t frame = machine.core.regs.sp();
        EXPECT_EQ(machine.core.regs.pc, M68020Machine::handler(c.vector));
        // The upper byte was 0xE7 before: both trace bits are cleared for the handler, while the
        // frame keeps them.
        EXPECT_EQ(machine.core.regs.sr & 0xFF00, 0x2700);
        EXPECT_EQ(frame, stack - (c.with_instruction ? 12 : 8));
        EXPECT_EQ(machine.word(frame) & 0xFF00, 0xE700);
        EXPECT_EQ(machine.longword(frame + 2), c.return_address);
        // The upper four bits are the format of the frame, and the rest is the offset of the
        // vector: 0x2014 for vector 5 in a 12-byte frame.
        EXPECT_EQ(machine.word(frame + 6), (c.with_instruction ? 0x2000 : 0) | 4 * c.vector);
        if (c.with_instruction) {
            EXPECT_EQ(machine.longword(frame + 8), start);
        }
    }
}

TEST(M68020Exceptions, UsersMayNotDoEverything) {
    // 0x40C0, MOVE SR,D0, is among them: users may run it on the 68000, but not on the 68020.
    for (const Words& program : {Words{0x007C, 0x0700},
                                 {0x027C, 0x0000},
                                 {0x0A7C, 0x2000},
                                 {0x40C0},
                                 {0x46C0},
                                 {0x4E60},
                                 {0x4E68},
                                 {0x4E70},
                                 {0x4E72, 0x2000},
                                 {0x4E73},
                                 {0x4E7A, 0x0801},
                                 {0x4E7B, 0x0003},
                                 {0x0E10, 0x0000}}) {
        SCOPED_TRACE(testing::Message() << std::hex << program[0]);
        M68020Machine machine(program);
        machine.core.set_sr(0x0015);
        // After set_sr(), sp() is the user's A7. The exception has to put it away in usp and build
        // its frame on the supervisor's stack.
        machine.core.regs.sp() = user_stack;
        machine.steps();
        EXPECT_EQ(machine.core.regs.pc, M68020Machine::handler(8));
        EXPECT_EQ(machine.core.regs.usp, user_stack);
        EXPECT_EQ(machine.word(stack - 8), 0x0015);
        EXPECT_EQ(machine.longword(stack - 6), start);
        // RESET (0x4E70) must be refused before it has reached the bus.
        EXPECT_EQ(machine.resets, 0u);
    }
}

TEST(M68020Exceptions, VectorsStandBehindVbr) {
    M68020Machine machine({0x4E40});
    machine.core.regs.vbr = 0x2000;
    // TRAP #0 has vector 32, so the address of its handler is read at 0x2000 + 128.
    machine.put_long(0x2000 + 4 * 32, 0x3000);
    machine.steps();
    EXPECT_EQ(machine.core.regs.pc, 0x3000u);
}

// --- Interrupts

TEST(M68020Interrupts, AreTakenAboveTheMask) {
    struct Case {
        uint8_t level;
        uint16_t sr;
        unsigned taken;  // the level of the accepted interrupt, or 0
    };
    for (const Case& c : {Case{2, 0x2200, 0}, Case{3, 0x2200, 3}, Case{7, 0x2000, 7}, Case{7, 0x2700, 7}}) {
        M68020Machine machine({0x4E71});
        machine.core.set_sr(c.sr);
        machine.core.set_level(c.level);
        machine.steps();
        EXPECT_EQ(machine.acknowledged, c.taken);
        const uint32_t begun = c.taken != 0 ? M68020Machine::handler(24 + c.taken) : start;
        // steps() runs an instruction after taking the interrupt, so PC is 2 further whether or
        // not there was one.
        EXPECT_EQ(machine.core.regs.pc, begun + 2);
        machine.acknowledged = 0;
        // The level stays as it was: 3 is now masked by the new SR, and 7 counts only when it
        // rises.
        machine.core.set_level(c.level);
        machine.steps();
        EXPECT_EQ(machine.acknowledged, 0u) << "taken twice";
    }
}

TEST(M68020Interrupts, TheDeviceMayGiveTheVector) {
    M68020Machine machine({0x4E71});
    machine.core.set_sr(0x2000);
    machine.core.set_level(1);
    // Without this answer, level 1 would lead to vector 25.
    machine.vector = 100;
    EXPECT_EQ(machine.steps(), 26u + 4 * 3 + 2);
    EXPECT_EQ(machine.core.regs.pc, M68020Machine::handler(100) + 2);
}

// The frame stays on the master stack, and the handler runs on the interrupt stack.
TEST(M68020Interrupts, TwoFramesLeadBackToTheMasterStack) {
    M68020Machine machine({0x4E71});
    M68020Registers& regs = machine.core.regs;
    machine.core.set_sr(0x3015);
    regs.sp() = master_stack;
    machine.core.set_level(5);
    EXPECT_EQ(machine.steps(), 26u + 7 * 3 + 2);
    // The handler runs with M cleared, so sp() is now the interrupt stack, and the mask has become
    // the level 5.
    EXPECT_EQ(regs.sr, 0x2515);
    EXPECT_EQ(regs.sp(), stack - 8);
    EXPECT_EQ(regs.msp, master_stack - 8);
    EXPECT_EQ(machine.word(master_stack - 8), 0x3015);
    EXPECT_EQ(machine.longword(master_stack - 6), start);
    EXPECT_EQ(machine.word(master_stack - 2), 4 * 29);
    EXPECT_EQ(machine.word(stack - 8), 0x3015);
    EXPECT_EQ(machine.longword(stack - 6), start);
    // Format 1 marks a throwaway frame. RTE takes SR from it, which brings back M and so the
    // master stack, and then goes on with the real frame there.
    EXPECT_EQ(machine.word(stack - 2), 0x1000 | 4 * 29);

    // RTE restores mask 0, under which a level of 5 would interrupt again.
    machine.core.set_level(0);
    machine.put(regs.pc, {0x4E73});  // rte
    machine.steps();
    EXPECT_EQ(regs.sr, 0x3015);
    EXPECT_EQ(regs.pc, start);
    EXPECT_EQ(regs.sp(), master_stack);
    EXPECT_EQ(regs.isp, stack);
}

TEST(M68020Interrupts, ATaskInUserModeHasItsFrameOnTheMasterStack) {
    M68020Machine machine({0x4E71});
    M68020Registers& regs = machine.core.regs;
    regs.msp = master_stack;
    machine.core.set_sr(0x1000);
    regs.sp() = user_stack;
    machine.core.set_level(5);
    machine.steps();
    EXPECT_EQ(machine.word(master_stack - 8), 0x1000);
    // This copy has S set, unlike the real SR of 0x1000. With S clear, RTE would look for the
    // second frame on the user stack.
    EXPECT_EQ(machine.word(stack - 8), 0x3000);
    machine.core.set_level(0);
    machine.put(regs.pc, {0x4E73});
    machine.steps();
    EXPECT_EQ(regs.sr, 0x1000);
    EXPECT_EQ(regs.sp(), user_stack);
    EXPECT_EQ(regs.msp, master_stack);
}

// --- RTE

TEST(M68020Exceptions, RteKnowsTheSizeOfFrames) {
    struct Case {
        uint16_t format;
        uint32_t bytes;
    };
    for (const Case& c : {Case{0x0000, 8}, Case{0x2000, 12}, Case{0x9000, 20}, Case{0xA000, 32},
                          Case{0xB000, 92}, Case{0x5000, 8}}) {
        M68020Machine machine({0x4E73});
        machine.core.regs.sp() = 0x7000;
        // The frame holds SR, PC and the format word. RTE has to drop everything that belongs to
        // the format: with 0xB000, sp() ends at 0x7000 + 92.
        machine.put(0x7000, {0x2304, 0x0000, 0x3000, c.format});
        machine.steps();
        EXPECT_EQ(machine.core.regs.sp(), 0x7000 + c.bytes) << std::hex << c.format;
        EXPECT_EQ(machine.core.regs.pc, 0x3000u);
        EXPECT_EQ(machine.core.regs.sr, 0x2304);
    }
}

TEST(M68020Exceptions, RteEndsInMemoryFullOfThrowawayFrames) {
    M68020Machine machine({0x4E73});
    // Apart from the program, every word is 0x1000, so a frame read here is a throwaway one with
    // PC 0x10001000, and no real frame ends the chain. RTE has to stop by itself for steps() to
    // return.
    for (uint32_t address = 0x2000; address < 0x10000; address += 2) machine.put(address, {0x1000});
    for (uint32_t address = 0; address < 0x2000; address += 2)
        if (address != start) machine.put(address, {0x1000});
    machine.steps();
    EXPECT_EQ(machine.core.regs.pc, 0x10001000u);
}

}  // namespace
}  // namespace ivra
