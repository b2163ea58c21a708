/*
 * Runs short programs on a Z80Machine and compares registers, memory and cycles with expected
 * values. The table test loads one set of Values into the core, executes a single step and
 * collects a second set to compare. The tests after it look at runs of prefixes and at what one
 * instruction leaves behind for the next. Programs start at 0x8000 with the stack directly below,
 * so a call writes its return address to 0x7FFE.
 */
#include "machine/chips/z80/instructions.h"

#include <gtest/gtest.h>

#include "base/bytes.h"
#include "machine/chips/z80/z80_machine.h"

namespace ivra {
namespace {

using namespace z80;

// The registers, and the word at 0x7FFE, where a call saves its return address.
struct Values {
    // HL points to the word `memory` by default, so that instructions with (HL) change its low
    // byte, and a case needs to name only what differs.
    uint16_t af = 0, bc = 0, de = 0, hl = 0x7FFE, other_bc = 0, other_de = 0, other_hl = 0;
    uint16_t sp = 0x8000, memory = 0;
    bool operator==(const Values&) const = default;
};

// GoogleTest prints both sides of a failed comparison with this operator; without it, they would
// appear as raw bytes.
std::ostream& operator<<(std::ostream& out, const Values& v) {
    char text[128];
    std::snprintf(text, sizeof text,
                  "af %04x bc %04x de %04x hl %04x others %04x %04x %04x sp %04x memory %04x", v.af, v.bc,
                  v.de, v.hl, v.other_bc, v.other_de, v.other_hl, v.sp, v.memory);
    return out << text;
}

TEST(Z80Instructions, ChangeRegistersAndMemoryInTheirTime) {
    struct Case {
        const char* text;
        std::initializer_list<uint8_t> code;
        uint32_t cycles;
        Values before, after;
        uint16_t jumps_to = 0;  // 0: continues with the next instruction
    };
    for (const Case& c : {
             // RRD moves nibbles in a circle: with A = 0x84 and 0x20 in memory, the 4 goes to the
             // upper half of memory, the 2 to its lower half and the 0 to A, which gives 0x80 and
             // 0x42. F becomes 0x81, the sign and the old carry. RLD turns the other way: 0x7A and
             // 0x31 become 0x73 and 0x1A. The byte 0x55 above the operand must stay as it is.
             Case{"exx",
                  {0xD9},
                  4,
                  {.af = 1, .bc = 2, .de = 3, .hl = 4, .other_bc = 5, .other_de = 6, .other_hl = 7},
                  {.af = 1, .bc = 5, .de = 6, .hl = 7, .other_bc = 2, .other_de = 3, .other_hl = 4}},
             {"inc b", {0x04}, 4, {.af = 0x00FF, .bc = 0x00FF}, {.af = 0x0001, .bc = 0x01FF}},
             {"inc bc", {0x03}, 6, {.af = 0x00FF, .bc = 0x00FF}, {.af = 0x00FF, .bc = 0x0100}},
             {"inc (hl)", {0x34}, 11, {.af = 0x00FF, .memory = 0x5500}, {.af = 0x0001, .memory = 0x5501}},
             {"res 0,(hl)",
              {0xCB, 0x86},
              15,
              {.af = 0x00FF, .memory = 0xFFFF},
              {.af = 0x00FF, .memory = 0xFFFE}},
             {"res 6,(hl)", {0xCB, 0xB6}, 15, {.memory = 0x55C3}, {.memory = 0x5583}},
             {"rrd", {0xED, 0x67}, 18, {.af = 0x84FF, .memory = 0x5520}, {.af = 0x8081, .memory = 0x5542}},
             {"rld", {0xED, 0x6F}, 18, {.af = 0x7AFF, .memory = 0x5531}, {.af = 0x7321, .memory = 0x551A}},
             {"call z",
              {0xCC, 0x34, 0x12},
              17,
              {.af = flag_z},
              {.af = flag_z, .sp = 0x7FFE, .memory = 0x8003},
              0x1234},
             {"call p", {0xF4, 0x34, 0x12}, 17, {}, {.sp = 0x7FFE, .memory = 0x8003}, 0x1234},
             {"call nz", {0xC4, 0x34, 0x12}, 10, {.af = flag_z}, {.af = flag_z}},
             {"call m", {0xFC, 0x34, 0x12}, 10, {}, {}},
         }) {
        SCOPED_TRACE(c.text);
        Z80Machine machine(c.code);
        Z80Registers& regs = machine.core.regs;
        const Values& b = c.before;
        // b.sp is not loaded, since Z80Machine already starts with SP at 0x8000, the default in
        // Values. A case with another SP in `before` would need a line here.
        regs.af = b.af, regs.bc = b.bc, regs.de = b.de, regs.hl = b.hl;
        regs.other_bc = b.other_bc, regs.other_de = b.other_de, regs.other_hl = b.other_hl;
        store_le<uint16_t>(&machine.memory[0x7FFE], b.memory);
        EXPECT_EQ(machine.core.step(), c.cycles);
        const uint16_t memory = load_le<uint16_t>(&machine.memory[0x7FFE]);
        const Values after{regs.af,       regs.bc,       regs.de, regs.hl, regs.other_bc,
                           regs.other_de, regs.other_hl, regs.sp, memory};
        EXPECT_EQ(after, c.after);
        // A call that isn't taken continues behind its operand: 0x8000 + 3 = 0x8003, which is also
        // the return address that a taken call saves.
        EXPECT_EQ(regs.pc, c.jumps_to != 0 ? c.jumps_to : 0x8000 + c.code.size());
    }
}

// --- Cases that the public step tests can't cover, since a step test runs only one instruction

TEST(Z80Instructions, OfSeveralPrefixesTheLastCounts) {
    Z80Machine machine{0xFD, 0xDD, 0xDD, 0x21, 0x34, 0x12};  // LD IX,0x1234
    // The two prefixes that are overruled cost 4 cycles each, and DD 21 with its operand costs 14.
    EXPECT_EQ(machine.core.step(), 4u + 4u + 14u);
    EXPECT_EQ(machine.core.regs.ix, 0x1234);
    EXPECT_EQ(machine.core.regs.iy, 0);
    // R counts the three prefixes and the opcode, but not the two operand bytes.
    EXPECT_EQ(machine.core.regs.r, 4);
}

TEST(Z80Instructions, PrefixBeforeEdAndUnknownEdCostTime) {
    Z80Machine machine{0xDD, 0xED, 0x6A, 0xED, 0x00};  // ADC HL,HL
    machine.core.regs.ix = 1;
    machine.core.regs.hl = 0x0100;
    // DD costs 4 cycles but doesn't turn HL into IX: 0x0100 + 0x0100 is computed in HL, and IX
    // stays 1.
    EXPECT_EQ(machine.core.step(), 4u + 15u);
    EXPECT_EQ(machine.core.regs.hl, 0x0200);
    EXPECT_EQ(machine.core.regs.ix, 1);
    const Z80Registers before = machine.core.regs;
    // ED 00 has no function. It takes the time of two opcode fetches and leaves A and F alone.
    EXPECT_EQ(machine.core.step(), 8u);
    EXPECT_EQ(machine.core.regs.af, before.af);
}

TEST(Z80Instructions, AStepEndsInMemoryFullOfPrefixes) {
    Z80Machine machine;
    machine.memory.fill(0xDD);
    // The whole address space holds prefixes, so no opcode ever comes. The step must still return,
    // after 65,536 prefixes of 4 cycles or later.
    EXPECT_GE(machine.core.step(), 4u * 0x10000);
}

// SCF copies bits 3 and 5 of A to F. If the previous instruction has not computed any flags, SCF copies the
// bits of A | F instead. NOP and POP AF, for example, don't compute flags.
TEST(Z80Instructions, ScfTellsWhetherFlagsWereComputed) {
    struct Case {
        std::initializer_list<uint8_t> before;
        uint8_t seen;
    };
    // A is 0 and F is 0x28, so bits 3 and 5 appear only if SCF uses A | F. That happens after NOP
    // and POP AF; after OR A and another SCF, only A counts, and the result is 0.
    for (const Case& c : {Case{{0x00}, 0x28}, Case{{0xB7}, 0x00}, Case{{0xF1}, 0x28}, Case{{0x37}, 0x00}}) {
        Z80Machine machine(c.before);
        machine.put(0x8001, {0x37});
        machine.core.regs.af = 0x0028;
        machine.core.regs.sp = 0x4000;
        // POP takes F from the lower address, so AF is 0x0028 again and this case differs from the
        // NOP only in the instruction.
        machine.put(0x4000, {0x28, 0x00});  // for POP AF
        machine.steps(2);
        EXPECT_EQ(machine.core.regs.f() & flags_53, c.seen) << int{*c.before.begin()};
    }
}

TEST(Z80Instructions, OnlyLdARTellsThatRWasRead) {
    Z80Machine machine{0xED, 0x57, 0xED, 0x4F, 0xED, 0x5F};  // LD A,I, LD R,A, LD A,R
    machine.steps(2);
    EXPECT_FALSE(machine.core.r_was_read);
    machine.core.step();
    EXPECT_TRUE(machine.core.r_was_read);
}

}  // namespace
}  // namespace ivra
