/*
 * Runs tiny ARM programs on Arm7Machine and checks how the core enters and leaves exceptions,
 * switches register banks and changes its status registers. Tests place instruction words at
 * 0x1000 or at the exception vectors, set the mode and the interrupt lines, and step the core.
 * They then compare registers, the program counter and often the cycles that a step returned. A
 * step that takes an interrupt also executes the first instruction of its handler, so expected
 * cycle counts are sums such as 3 + 1.
 */
#include <gtest/gtest.h>

#include "machine/chips/arm7/arm7_machine.h"

namespace ivra {
namespace {

using namespace arm7;

constexpr uint32_t nop = 0xE1A00000;

TEST(Arm7Exceptions, ResetMasksInterruptsAndKeepsTheLines) {
    Arm7Machine machine;
    machine.core.set_fiq(true);
    machine.core.regs.r.fill(5);
    machine.core.reset();
    // 0xD3 is supervisor mode with IRQ and FIQ both masked, so the FIQ line that is still set has
    // no effect yet.
    EXPECT_EQ(machine.core.regs.cpsr, 0xD3u);
    EXPECT_EQ(machine.core.regs.r[14], 0u);
    machine.put(0, {nop, 0xE321F093});  // msr cpsr_c, #0x93: FIQ on
    machine.put(0x1C, {nop});
    machine.core.step();
    machine.core.step();
    EXPECT_EQ(machine.core.regs.pc(), 8u);
    // The msr has cleared the FIQ mask, so this step enters the handler in 3 cycles and runs its
    // nop in 1. R14 holds the address of the next instruction plus 4, here 8 + 4.
    EXPECT_EQ(machine.core.step(), 3u + 1u);
    EXPECT_EQ(machine.core.regs.pc(), 0x20u);
    EXPECT_EQ(machine.core.regs.r[14], 0xCu);
}

TEST(Arm7Exceptions, FiqGoesFirstAndIrqWaitsForTheProgram) {
    Arm7Machine machine{nop};
    // With the S bit and pc as its target, this also restores CPSR from SPSR, and the 4 undoes the
    // offset in lr.
    machine.put(0x18, {0xE25EF004});  // subs pc, lr, #4
    machine.put(0x1C, {0xE25EF004});
    machine.core.regs.cpsr = system | flag_c;
    machine.core.regs.r[13] = 0x111;
    machine.core.set_irq(true);
    machine.core.set_fiq(true);
    EXPECT_EQ(machine.core.step(), 3u + 3u);  // into FIQ and back
    EXPECT_EQ(machine.core.regs.pc(), 0x1000u);
    EXPECT_EQ(machine.core.regs.cpsr, system | flag_c);
    // With nops in the handler, the core stays in FIQ mode for two steps. This shows which of the
    // two waiting interrupts was taken, and that the IRQ stays masked there.
    machine.put(0x1C, {nop, nop});
    machine.core.step();
    machine.core.step();
    EXPECT_EQ(machine.core.regs.cpsr, fiq | flag_c | irq_off | fiq_off);
    EXPECT_EQ(machine.core.regs.pc(), 0x24u);
    machine.core.set_fiq(false);
    machine.put(0x24, {0xE25EF004});
    machine.core.step();
    // The nop at 0x1000 still hasn't run, since the waiting IRQ is taken first as soon as the FIQ
    // handler has returned.
    EXPECT_EQ(machine.core.step(), 3u + 3u);  // into IRQ and back
    EXPECT_EQ(machine.core.regs.pc(), 0x1000u);
    EXPECT_EQ(machine.core.regs.r[13], 0x111u);
}

TEST(Arm7Exceptions, ADeviceInterruptsRightBehindTheStoreToIt) {
    Arm7Machine machine{0xE5810000, nop};  // str r0, [r1]
    machine.put(0x1C, {nop, nop});
    machine.core.regs.cpsr = user;
    machine.core.regs.r[0] = 1;
    machine.core.regs.r[1] = Arm7Machine::fiq_register;
    // The store takes 2 cycles and raises the FIQ through the bus. As 2 is less than 3, the core
    // goes on with the entry and the handler's nop, and so ends at 6. R14 is 0x1004 + 4.
    EXPECT_EQ(machine.core.run(3), 2u + 3u + 1u);
    EXPECT_EQ(machine.core.regs.pc(), 0x20u);
    EXPECT_EQ(machine.core.regs.r[14], 0x1008u);
    EXPECT_EQ(machine.core.run(0), 0u);
}

TEST(Arm7Exceptions, SwiFromUserMode) {
    Arm7Machine machine{0xEF000000};
    machine.core.regs.cpsr = user | flag_z;
    EXPECT_EQ(machine.core.step(), 3u);
    EXPECT_EQ(machine.core.regs.pc(), 8u);
    EXPECT_EQ(machine.core.regs.r[14], 0x1004u);
    // SWI masks IRQ but leaves FIQ as it was. The flags stay, and SPSR gets the old status.
    EXPECT_EQ(machine.core.regs.cpsr, supervisor | flag_z | irq_off);
    EXPECT_EQ(*machine.core.regs.spsr(), user | flag_z);
}

// In each mode, writes the mode's number into R8 to R14. Then reads these registers again in each mode. A
// register that several modes share contains the number of the last mode that wrote to it.
TEST(Arm7Exceptions, ModesHaveRegistersOfTheirOwn) {
    // Not a valid mode number. It comes first in the list, so that user mode and later system mode
    // overwrite what it wrote to the shared registers.
    constexpr uint32_t illegal = 0x15;
    constexpr uint32_t modes[] = {illegal, user, fiq, irq, supervisor, abort, undefined, system};
    Arm7Machine machine;
    for (const uint32_t mode : modes) {
        machine.core.set_cpsr(mode);
        for (unsigned number = 8; number < 15; ++number) machine.core.regs.r[number] = mode;
    }
    for (const uint32_t mode : modes) {
        machine.core.set_cpsr(mode);
        const bool shares = mode == user || mode == illegal;
        // Only FIQ mode has its own R8 to R12. The other modes share them, and system mode wrote
        // there last.
        EXPECT_EQ(machine.core.regs.r[8], mode == fiq ? fiq : system) << mode;
        EXPECT_EQ(machine.core.regs.r[12], mode == fiq ? fiq : system) << mode;
        EXPECT_EQ(machine.core.regs.r[13], shares ? system : mode) << mode;
        EXPECT_EQ(machine.core.regs.r[14], shares ? system : mode) << mode;
    }
}

TEST(Arm7Exceptions, BlocksReachTheRegistersOfUserMode) {
    for (const uint32_t mode : {fiq, irq, supervisor, user}) {
        Arm7Machine machine{0xE8C06100, 0xE8D06100};  // stmia r0, {r8, sp, lr}^; ldmia r0, {r8, sp, lr}^
        // User mode's registers are written first, then those of the tested mode. Each value names
        // its writer: 0x10 * 0x100 + 13 is user mode's R13. The core stays in the tested mode
        // afterwards.
        for (const uint32_t written : {user, mode}) {
            machine.core.set_cpsr(written);
            for (const unsigned number : {8, 13, 14}) machine.core.regs.r[number] = written * 0x100 + number;
        }
        machine.core.regs.r[0] = 0x2000;
        machine.core.step();
        // FIQ mode's R8 is separate, so user mode's value survived. In the other modes, R8 is
        // shared and holds the later value.
        EXPECT_EQ(machine.word(0x2000), (mode == fiq ? user : mode) * 0x100 + 8) << mode;
        EXPECT_EQ(machine.word(0x2004), user * 0x100 + 13) << mode;
        EXPECT_EQ(machine.word(0x2008), user * 0x100 + 14) << mode;
        machine.put(0x2000, {1, 2, 3});
        machine.core.step();
        // The load put 2 into user mode's R13, so the tested mode's own R13 must be unchanged.
        EXPECT_EQ(machine.core.regs.r[13], mode == user ? 2 : mode * 0x100 + 13) << mode;
        machine.core.set_cpsr(user);
        EXPECT_EQ(machine.core.regs.r[13], 2u) << mode;
        EXPECT_EQ(machine.core.regs.r[8], 1u) << mode;
    }
}

TEST(Arm7Exceptions, ReturnsRestoreTheStatus) {
    for (const uint32_t word :
         {0xE8FD8001u, 0xE1B0F00Eu, 0xE15FF00Fu}) {  // ldmia sp!, {r0, pc}^; movs pc, lr; cmpp
        Arm7Machine machine{word};
        machine.put(0x2000, {7, 0x3001});
        machine.core.set_cpsr(irq);
        *machine.core.regs.spsr() = user | thumb | flag_v;
        machine.core.regs.r[13] = 0x2000;
        machine.core.regs.r[14] = 0x3001;
        machine.core.step();
        // The Thumb bit from SPSR is dropped. For cmpp, the restored flags also replace the
        // comparison's result, and the program just goes on at 0x1004. The other two jump to
        // 0x3001 with the lowest bit cleared.
        EXPECT_EQ(machine.core.regs.cpsr, user | flag_v);
        EXPECT_EQ(machine.core.regs.pc(), word == 0xE15FF00F ? 0x1004u : 0x3000u);
    }
    // User mode has no SPSR to restore, so the instruction sets the flags as usual.
    Arm7Machine machine{0xE1B0F00E};
    machine.core.regs.cpsr = user | flag_z | flag_c | flag_v;
    machine.core.regs.r[14] = 0x80000000;
    EXPECT_EQ(machine.core.step(), 3u);
    // Moving 0x80000000 sets N and clears Z. C and V keep their values, since nothing is shifted.
    EXPECT_EQ(machine.core.regs.cpsr, user | flag_n | flag_c | flag_v);
    EXPECT_EQ(machine.core.regs.pc(), 0x80000000u);
}

TEST(Arm7Exceptions, StatusRegistersChangeFieldByField) {
    struct Case {
        uint32_t word, cpsr, r0, after, spsr_after;
    };
    constexpr uint32_t spsr = 0xA5;
    // The letters behind cpsr or spsr select bytes: c is the lowest, then x, s and f. From
    // 0xFFFFFF32, spsr_fc keeps 0xF0000032: the two middle bytes aren't selected, and of the top
    // byte only the four flags are stored. The Thumb bit 0x20 can be stored in SPSR, but not in
    // CPSR.
    for (const Case& c : {
             Case{0xE129F000, supervisor, 0xFFFFFF12, irq | all_flags, 0},             // msr cpsr_fc, r0
             Case{0xE126F000, supervisor, 0xFFFFFFFF, 0x00FFFF00 | supervisor, spsr},  // msr cpsr_sx, r0
             Case{0xE129F000, user, 0xF0000013, user | all_flags, 0},                  // only flags change
             Case{0xE321F01F, user, 0, user, 0},                                       // msr cpsr_c, #0x1f
             Case{0xE121F000, supervisor, 0x33, supervisor, spsr},                     // Thumb stays off
             Case{0xE169F000, supervisor, 0xFFFFFF32, supervisor, 0xF0000032},         // msr spsr_fc, r0
             Case{0xE169F000, system, 0xFFFFFF32, system, 0},
         }) {
        Arm7Machine machine{c.word, 0xE14F1000};  // mrs r1, spsr
        machine.core.set_cpsr(c.cpsr);
        // spsr() is null in user and system mode, which have no such register.
        if (machine.core.regs.spsr()) *machine.core.regs.spsr() = spsr;
        machine.core.regs.r[0] = c.r0;
        EXPECT_EQ(machine.core.step(), 1u);
        EXPECT_EQ(machine.core.regs.cpsr, c.after) << std::hex << c.word;
        machine.core.step();
        // Asked after the msr, which may have changed the mode. In the first case, the core is now
        // in IRQ mode, whose SPSR is still 0. Without an SPSR, mrs reads CPSR instead.
        const bool has_spsr = machine.core.regs.spsr();
        EXPECT_EQ(machine.core.regs.r[1], has_spsr ? c.spsr_after : c.after) << std::hex << c.word;
    }
}

}  // namespace
}  // namespace ivra
