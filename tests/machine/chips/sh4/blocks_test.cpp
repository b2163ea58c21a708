// Code that changes, and the places where a block has to end.
#include <gtest/gtest.h>

#include "machine/chips/sh4/sh4_machine.h"

namespace ivra {
namespace {

// Puts a few SH-4 instructions into memory, runs an exact number of them and reads the outcome
// from R1 or R2. The amount added tells which version of the code ran: 1 for the old instruction,
// 2 for its replacement. New code arrives through the program's own store, through put() or
// unannounced through host memory, and the tests pin down when the core has to see it.
constexpr uint32_t ram = Sh4Machine::ram;
constexpr uint16_t nop = 0x0009, add_1_to_r1 = 0x7101, add_2_to_r1 = 0x7102, add_1_to_r2 = 0x7201;
constexpr uint16_t bra_to_itself = 0xAFFE, store_r3_at_r4 = 0x2431;

TEST(Sh4Blocks, ChangedCodeIsNoticedBeforeTheNextInstruction) {
    Sh4Machine machine;
    auto& regs = machine.core.regs;
    machine.put(ram, {store_r3_at_r4, add_1_to_r1, add_1_to_r2, bra_to_itself, nop});
    // The first instruction overwrites the second with add_2_to_r1. An R1 of 1 would mean that the
    // old add still ran.
    regs.r[3] = add_2_to_r1;
    regs.r[4] = ram + 2;
    machine.core.run(3);
    EXPECT_EQ(regs.r[1], 2u);
    EXPECT_EQ(regs.r[2], 1u);

    // put() changes the code and calls memory_changed(), so the core notices the change in the next slice.
    regs.pc = ram + 2;
    machine.put(ram + 2, {add_1_to_r1});
    machine.core.run(2);
    EXPECT_EQ(regs.r[1], 3u);
}

TEST(Sh4Blocks, SlotMayChangeTheCodeThatItsBranchGoesTo) {
    Sh4Machine machine;
    auto& regs = machine.core.regs;
    machine.put(ram, {0xA001, store_r3_at_r4, nop, add_1_to_r1, bra_to_itself, nop});
    // Runs the old target once, so that the second pass changes code the core has already met.
    machine.core.run(5);
    EXPECT_EQ(regs.r[1], 1u);
    regs.pc = ram;
    regs.r[3] = add_2_to_r1;
    regs.r[4] = ram + 6;
    // The branch, the store in its slot and the new add: 1 + 2 = 3.
    machine.core.run(3);
    EXPECT_EQ(regs.r[1], 3u);
}

TEST(Sh4Blocks, SharedPagesAreComparedInEverySlice) {
    for (const bool shared : {false, true}) {
        Sh4Machine machine;
        machine.core.mark_shared_code(ram, 0x1000, shared);
        machine.put(ram, {add_1_to_r1, 0xAFFD, nop});
        machine.core.run(3);
        store_le<uint16_t>(machine.memory.data(), add_2_to_r1);  // without memory_changed()
        machine.core.run(3);
        // The first loop left 1. A shared page then adds the new 2; otherwise the old instruction
        // adds 1 again.
        EXPECT_EQ(machine.core.regs.r[1], shared ? 3u : 2u);
    }
}

TEST(Sh4Blocks, SlotLiesOnTheNextPage) {
    const uint32_t page_end = ram + 0x1000;
    for (const bool follows_in_host_memory : {true, false}) {
        Sh4Machine machine;
        // Now the slot runs at page_end but lies at offset 0x8000, so reading on in host memory
        // would fetch the wrong word, and put() changes it under another address.
        if (!follows_in_host_memory)
            machine.core.map(ram + 0x1000, std::span(machine.memory).subspan(0x8000, 0x1000));
        const uint32_t slot = follows_in_host_memory ? page_end : ram + 0x8000;
        machine.put(page_end - 4, {add_1_to_r2, 0xA010});
        machine.put(slot, {add_1_to_r1});
        machine.core.regs.pc = page_end - 4;
        machine.core.run(3);
        // The branch at page_end - 2 goes to its address + 4 + 2 * 0x10.
        EXPECT_EQ(machine.core.regs.pc, page_end + 0x22);
        EXPECT_EQ(machine.core.regs.r[1], 1u);

        machine.put(slot, {add_2_to_r1});
        machine.core.regs.pc = page_end - 4;
        machine.core.run(3);
        EXPECT_EQ(machine.core.regs.r[1], 3u);
    }
}

TEST(Sh4Blocks, CodeBehindTheBusRunsToo) {
    Sh4Machine machine;
    machine.on_read = [](uint32_t address, uint32_t) {
        return address == Sh4Machine::device ? add_1_to_r1 : address == Sh4Machine::device + 2 ? 0xAFFD : nop;
    };
    // The callback gets the address without the top bit, and 30 instructions are 10 rounds of the
    // loop.
    machine.core.regs.pc = 0x80000000 | Sh4Machine::device;
    machine.core.run(30);
    EXPECT_EQ(machine.core.regs.r[1], 10u);

    machine.core.regs.pc = Sh4Machine::nothing;
    EXPECT_NE(
        fatal_text_of([&] { machine.core.run(1); }).find("instruction fetch nothing answers (14000000)"),
        std::string::npos);
}

TEST(Sh4Blocks, AnOddAddressIsNoBlockOfItsNeighbour) {
    Sh4Machine machine;
    machine.put(ram, {add_1_to_r1, bra_to_itself, nop});
    machine.core.run(1);
    machine.on_read = [](uint32_t, uint32_t) { return add_2_to_r1; };
    // Rounding ram + 1 down to ram would run the add of 1 from above. The result 2 shows that the
    // word came from on_read.
    for (const uint32_t odd : {ram + 1, 1u}) {
        machine.core.regs.r[1] = 0;
        machine.core.regs.pc = odd;
        machine.core.run(1);
        EXPECT_EQ(machine.core.regs.r[1], 2u);
    }
}

}  // namespace
}  // namespace ivra
