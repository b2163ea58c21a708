// Tests where memory accesses go, and which of them the board sees.
#include <gtest/gtest.h>

#include "machine/chips/sh4/sh4_machine.h"

namespace ivra {
namespace {

using Access = Sh4Machine::Access;
constexpr uint32_t ram = Sh4Machine::ram, device = Sh4Machine::device, nothing = Sh4Machine::nothing;
constexpr uint16_t nop = 0x0009;

// The top three address bits select the area, and areas 0 to 6 must lead to the same RAM. Each
// area uses its own word and value, so a store that went astray can't be hidden by the one before
// it. The empty list at the end shows that no access went to the bus.
TEST(Sh4Memory, EveryAreaButTheLastShowsTheSameMemory) {
    Sh4Machine machine;
    for (uint32_t area = 0; area < 7; ++area) {
        const uint32_t address = area << 29 | (ram + 4 * area);
        machine.core.store<uint32_t>(address, area + 1);
        EXPECT_EQ(machine.word(ram + 4 * area), area + 1);
        EXPECT_EQ(machine.core.load<uint32_t>(address).value, area + 1);
    }
    EXPECT_TRUE(machine.accesses.empty());
}

TEST(Sh4Memory, BusAnswersWhatIsNotMapped) {
    Sh4Machine machine;
    std::array<uint8_t, 0x1000> rom{0x34, 0x12};
    machine.core.map_rom(0, rom);
    machine.device_value = 0xFFFFFFFFFFFFFF80;

    EXPECT_EQ(machine.core.load<uint16_t>(0xA0000000).value, 0x1234);
    machine.core.store<uint16_t>(0xA0000000, 0x5678);
    EXPECT_EQ(rom[0], 0x34);
    machine.core.store<uint32_t>(0x80000000 | device, 0x80);
    // The store before this left 0x80 in the device. Read as a signed byte, that is -0x80,
    // although the bus reports the plain 0x80.
    EXPECT_EQ(machine.core.load<int8_t>(device).value, -0x80);
    machine.core.load<uint32_t>(ram + 2);  // unaligned
    machine.core.store<uint16_t>(ram + 1, 7);
    EXPECT_EQ(machine.core.load<uint32_t>(0xA0000000 | nothing).value, 0u);
    machine.core.store<uint8_t>(nothing + 1, 9);

    // Mapped areas are reported without their top bits, so the store to 0xA0000000 appears at
    // address 0. Unmapped addresses keep them. The unaligned load and store appear here too,
    // because they go to the bus even though RAM is mapped there. The last field is the time,
    // still 0 because nothing has run.
    const std::vector<Access> expected{
        {'w', 0, 2, 0x5678, 0},      {'w', device, 4, 0x80, 0}, {'r', device, 1, 0x80, 0},
        {'r', ram + 2, 4, 0x80, 0},  {'w', ram + 1, 2, 7, 0},   {'?', 0xA0000000 | nothing, 4, 0, 0},
        {'?', nothing + 1, 1, 9, 0},
    };
    EXPECT_EQ(machine.accesses, expected);
}

TEST(Sh4Memory, BusSeesTheExactTimeAndAddressOfAnAccess) {
    Sh4Machine machine;
    // Three instructions, then a load in the slot of a branch.
    machine.put(ram, {nop, nop, nop, 0xA001, 0x6142, nop, 0x6142, 0xAFFE, nop});
    machine.core.regs.r[4] = device;
    std::vector<uint32_t> addresses;
    // The comma expression notes the program counter during the read and then answers 0. For the
    // load in the slot, this must be the slot's own address, ram + 8, and not that of the branch
    // at ram + 6.
    machine.on_read = [&](uint32_t, uint32_t) { return addresses.push_back(machine.core.regs.pc), 0; };
    // The three NOPs take cycles 0 to 2. The next run starts with the branch in cycle 3, so its
    // slot loads in cycle 4 and the branch target, ram + 12, loads in cycle 5. The program then
    // stays in a branch to itself.
    machine.core.run(3);
    machine.core.run(20);
    ASSERT_EQ(machine.accesses.size(), 2u);
    EXPECT_EQ(machine.accesses[0].time, 4u);
    EXPECT_EQ(machine.accesses[1].time, 5u);
    EXPECT_EQ(addresses, (std::vector{ram + 8, ram + 12}));
}

// An access to a device normally returns Stop. Marking a range as quiet turns this into Next for
// loads and stores, but only inside the range: the address right after its 0x1000 bytes still
// stops.
TEST(Sh4Memory, QuietDevicesDoNotEndAStep) {
    Sh4Machine machine;
    EXPECT_EQ(machine.core.load<uint32_t>(device).flow, Sh4Flow::Stop);
    machine.core.mark_quiet(device, 0x1000, true);
    machine.core.run(0);
    machine.put(ram, {nop});
    machine.core.run(1);
    EXPECT_EQ(machine.core.load<uint32_t>(device).flow, Sh4Flow::Next);
    EXPECT_EQ(machine.core.store<uint32_t>(device, 1), Sh4Flow::Next);
    EXPECT_EQ(machine.core.load<uint32_t>(device + 0x1000).flow, Sh4Flow::Stop);
}

TEST(Sh4Memory, CodeIsGuardedAtEveryAddressOfItsMemory) {
    constexpr uint16_t add_1_to_r1 = 0x7101, add_2_to_r1 = 0x7102;
    Sh4Machine machine;
    // The same memory now appears at address 0 and at `ram`. The code runs at one address and is
    // changed through the other, so noticing only stores to the address that ran would miss the
    // change.
    machine.core.map(0, std::span(machine.memory).first(0x1000));
    machine.put(ram, {add_1_to_r1, 0xAFFD, nop});
    machine.core.run(3);
    machine.core.store<uint32_t>(0x100, 5);  // next to the code
    machine.core.store<uint16_t>(0, add_2_to_r1);
    // The loop takes three cycles, so R1 is 1 and the ADD is next. The changed ADD makes it 3,
    // where a stale copy would make it 2.
    machine.core.run(1);
    EXPECT_EQ(machine.core.regs.r[1], 3u);
    EXPECT_EQ(machine.word(ram + 0x100), 5u);
}

// The code runs at a read-only address. It is changed at another address, where the same memory is writable.
TEST(Sh4Memory, CodeIsGuardedBehindAReadOnlyMapping) {
    constexpr uint16_t add_1_to_r1 = 0x7101, add_2_to_r1 = 0x7102;
    Sh4Machine machine;
    machine.core.map_rom(0, std::span(machine.memory).first(0x1000));
    machine.put(ram, {add_1_to_r1, 0xAFFD, nop});
    machine.core.regs.pc = 0;
    machine.core.run(3);
    machine.core.store<uint16_t>(ram, add_2_to_r1);
    machine.core.run(1);
    EXPECT_EQ(machine.core.regs.r[1], 3u);
}

// Changes an instruction, then calls memory_changed() for some range of memory. The core must run the new
// instruction if the range holds some of the code, and the old instruction otherwise.
TEST(Sh4Memory, OnlyCodeInAChangedRangeIsCompared) {
    constexpr uint16_t add_1_to_r1 = 0x7101, add_2_to_r1 = 0x7102;
    struct {
        uint32_t address, bytes;
        bool compared;
    } constexpr cases[] = {
        {ram + 0x1010, 0x1000, false}, {ram + 0x100E, 1, false},     {ram + 0x100F, 1, false},
        {ram + 0x100C, 3, true},       {ram + 0x1008, 8, true},      {ram, 0x20000, true},
        {ram, 0x1008, false},          {0x18000000, 0x10000, false}, {ram + 0x100D, 1, true},
    };
    for (const bool translation : {false, true}) {
        for (const auto& [address, bytes, compared] : cases) {
            SCOPED_TRACE(testing::Message() << std::hex << address << " " << bytes);
            Sh4Machine machine;
            machine.core.set_translation(translation);
            machine.put(ram + 0x1008, {add_1_to_r1, 0xAFFD, nop});
            machine.core.regs.pc = ram + 0x1008;
            // 3000 cycles are 1000 rounds of the loop, so R1 is 1000 and the next instruction is
            // the ADD again.
            machine.core.run(3000);
            // This writes to the array directly and not through the core, so only memory_changed()
            // can tell the core about it.
            store_le<uint16_t>(&machine.memory[0x1008], add_2_to_r1);
            machine.core.memory_changed(address, bytes);
            machine.core.run(3);
            EXPECT_EQ(machine.core.regs.r[1], compared ? 1002u : 1001u);
        }
    }
}

TEST(Sh4Memory, UnmappedPagesAreForgotten) {
    Sh4Machine machine;
    machine.put(ram, {nop, 0xAFFD, nop});
    machine.core.run(10);
    machine.core.unmap(ram, 0x1000);
    machine.core.regs.pc = ram;
    // With the page unmapped, instructions are fetched from the bus, which answers each read with
    // ADD #1,R1. Five cycles therefore add 5. If the core still ran the old loop, R1 would stay 0.
    machine.on_read = [](uint32_t, uint32_t) { return 0x7101; };
    machine.core.run(5);
    EXPECT_EQ(machine.core.regs.r[1], 5u);
    machine.core.store<uint32_t>(ram, 1);
    EXPECT_EQ(machine.accesses.back().kind, 'w');
}

// If the two store queues write to the same page of RAM, the core maps the queues directly to this page. The
// mapping must end when the program changes the target of a queue.
TEST(Sh4Memory, StoreQueuesFollowTheirRegisters) {
    constexpr uint32_t qacr0 = 0xFF000038, qacr1 = 0xFF00003C, queues = 0xE0000100;
    constexpr uint32_t area_3 = 3 << 2, area_4 = 4 << 2;
    Sh4Machine machine;
    auto& core = machine.core;
    uint32_t value = 0;
    // Stores twice because the first store may set up a direct mapping that the second one then
    // uses. The value rises each time, so an old value in the target can't pass for a new one.
    const auto store_twice = [&](uint32_t offset) {
        core.store<uint32_t>(queues + offset, ++value);
        core.store<uint32_t>(queues + offset, ++value);
    };
    core.write(qacr0, 4, area_3);
    core.write(qacr1, 4, area_4);
    store_twice(0);
    EXPECT_EQ(machine.word(ram + 0x100), value);
    // Address bit 5 selects the queue, so offset 0x20 belongs to the second queue and QACR1. Here
    // the queues have different targets: area 3 is RAM and area 4 is the device.
    store_twice(0x20);
    EXPECT_EQ(machine.device_value, value);
    core.write(qacr1, 4, area_3);
    store_twice(0x20);
    EXPECT_EQ(machine.word(ram + 0x120), value);
    store_twice(0);
    EXPECT_EQ(machine.word(ram + 0x100), value);

    // From here, code runs in the page that the queues write to. A store through a queue has to be
    // noticed like a direct store to RAM: R1 goes from 1 to 3, not to 2.
    machine.put(ram + 0x100, {0x7101, 0xAFFD, nop});
    core.regs.pc = ram + 0x100;
    core.run(3);
    core.store<uint16_t>(queues, 0x7102);
    core.run(1);
    EXPECT_EQ(core.regs.r[1], 3u) << "changed code is noticed";

    core.write(qacr0, 4, area_4);
    store_twice(0);
    EXPECT_EQ(machine.device_value, value);
    core.write(qacr0, 4, area_3);
    store_twice(0);
    EXPECT_EQ(machine.word(ram + 0x100), value);
    // Removing the RAM page must also end the direct mapping of the queues. The stores then go to
    // the bus, which keeps the value in device_value.
    core.unmap(ram, 0x1000);
    store_twice(0);
    EXPECT_EQ(machine.device_value, value);
}

TEST(Sh4Memory, AreasOfTheProcessorItself) {
    Sh4Machine machine;
    machine.core.store<uint32_t>(0xFF000038, 3 << 2);  // QACR0 and QACR1: the queues write to areas 3 and 4
    machine.core.store<uint32_t>(0xFF00003C, 4 << 2);
    machine.core.store<uint32_t>(0xE0000040, 0x1234);
    EXPECT_EQ(machine.word(ram + 0x40), 0x1234u);
    EXPECT_EQ(machine.core.load<uint32_t>(0xE0000040).value, 0x1234u);
    machine.core.store<uint64_t>(0xE0000020, 5);
    // Only this store is in the list. The QACR writes and the store through the first queue, which
    // ended in RAM, never reached the bus.
    EXPECT_EQ(machine.accesses, (std::vector<Access>{{'w', device + 0x20, 8, 5, 0}}));

    EXPECT_EQ(machine.core.load<uint32_t>(0xF4000000).value, 0u);
    EXPECT_NE(fatal_text_of([&] {
                  machine.core.store<uint32_t>(0xF4000000, 1);
              }).find("write to the cache or TLB arrays (F4000000)"),
              std::string::npos);
}

}  // namespace
}  // namespace ivra
