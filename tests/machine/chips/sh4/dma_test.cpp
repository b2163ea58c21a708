// The write that starts a DMA transfer also finishes it.
#include <gtest/gtest.h>

#include <numeric>

#include "machine/chips/sh4/sh4_machine.h"

namespace ivra {
namespace {

// Programs the DMA channels through their registers and checks what has moved once the last write
// returns. Data takes one of three ways: directly within mapped RAM, through the spans that the
// board offers for its bank, or as single bus accesses to a device, which the machine logs. Since
// each RAM word starts out as its own offset, a value found at a target tells where it came from.
// Other tests cover transfers that must not start, waiting channels, interrupts and settings that
// end the program.
constexpr uint32_t ram = Sh4Machine::ram, device = Sh4Machine::device;
constexpr uint32_t dmaor = 0xFFA00040;
// The values go unchanged into the two-bit step fields of the control register.
enum Step : uint32_t { Still, Up, Down };

// A machine with RAM in which each 32-bit word holds its own offset. The core can only reach `bank` through
// read_span() and write_span().
struct Machine : Sh4Machine {
    static constexpr uint32_t banked = 0x02000000;

    Machine() {
        for (uint32_t i = 0; i < ram_size; i += 4) store_le<uint32_t>(&memory[i], i);
        // Enables the controller as a whole, so that start() takes effect at once. Tests of
        // waiting channels write 0 here first.
        core.write(dmaor, 4, 1);
    }
    // Starts a transfer. `code` selects the size of a unit: 8 bytes (0), 1 byte (1), 2 bytes (2), 4 bytes (3)
    // or 32 bytes (4).
    void start(uint32_t from, uint32_t to, uint32_t units, uint32_t code, Step from_step = Up,
               Step to_step = Up, uint32_t channel = 1) {
        // The channels' registers lie 16 bytes apart: source, target, count and control, in this
        // order.
        const uint32_t regs = 0xFFA00000 + 16 * channel;
        core.write(regs, 4, from);
        core.write(regs + 4, 4, to);
        core.write(regs + 8, 4, units);
        // The control word comes last because its lowest bit lets the channel run with the values
        // written before. The defaults with code 3 give 0x4000 | 0x1000 | 0x400 | 0x30 | 1 =
        // 0x5431, the value used directly in later tests.
        core.write(regs + 12, 4, to_step << 14 | from_step << 12 | 4 << 8 | code << 4 | 1);
    }
    // Reads a register of channel 1, the default channel of start().
    uint32_t reg(uint32_t offset) { return static_cast<uint32_t>(core.read(0xFFA00010 + offset, 4)); }

    std::span<const uint8_t> read_span(uint32_t address) override { return write_span(address); }
    std::span<uint8_t> write_span(uint32_t address) override {
        // An empty span means that the board has no memory at this address. Otherwise the span
        // reaches to the end of the bank, which may be more than the transfer needs.
        if (address < banked || address >= banked + bank.size()) return {};
        return std::span(bank).subspan(address - banked);
    }
    void written(uint32_t address, size_t bytes) override { writes.emplace_back(address, bytes); }

    std::vector<uint8_t> bank = std::vector<uint8_t>(0x3000);
    std::vector<std::pair<uint32_t, size_t>> writes;
};

TEST(Sh4Dma, CopiesMemory) {
    for (const uint32_t code : {0u, 1u, 2u, 3u, 4u}) {
        SCOPED_TRACE(code);
        constexpr uint32_t units = 1000, sizes[] = {8, 1, 2, 4, 32};
        const uint32_t bytes = units * sizes[code];
        Machine machine;
        // The source starts 0x20 bytes before a multiple of 0x1000, so every size but single bytes
        // in small numbers has to continue across such a boundary.
        machine.start(ram + 0xFE0, ram + 0x20100, units, code);
        EXPECT_TRUE(
            std::equal(&machine.memory[0xFE0], &machine.memory[0xFE0] + bytes, &machine.memory[0x20100]));
        // The word right behind the target still holds its own offset, so nothing was written past
        // the end.
        EXPECT_EQ(machine.word(ram + 0x20100 + bytes), 0x20100u + bytes);
        EXPECT_EQ(machine.reg(0), ram + 0xFE0 + bytes);
        EXPECT_EQ(machine.reg(4), ram + 0x20100 + bytes);
        EXPECT_EQ(machine.reg(8), 0u);
        // The enable bit stays set and the bit for a finished transfer joins it.
        EXPECT_EQ(machine.reg(12) & 3, 3u);
    }
}

TEST(Sh4Dma, MeetsTheBoardsMemoryInSpans) {
    Machine machine;
    machine.start(ram, Machine::banked + 0x800, 0x400, 3);
    EXPECT_TRUE(std::equal(&machine.memory[0], &machine.memory[0x1000], &machine.bank[0x800]));
    // 0x400 units of 4 bytes are reported as one write of 0x1000 bytes, not unit by unit.
    EXPECT_EQ(machine.writes, (std::vector<std::pair<uint32_t, size_t>>{{Machine::banked + 0x800, 0x1000}}));
    machine.start(Machine::banked + 0x800, ram + 0x20000, 0x400, 3);
    EXPECT_EQ(machine.word(ram + 0x20FFC), 0xFFCu);
    // Neither direction may fall back to single bus accesses.
    EXPECT_TRUE(machine.accesses.empty());
}

TEST(Sh4Dma, FeedsADeviceUnitByUnit) {
    Machine machine;
    machine.start(ram + 0x20, device, 2, 4, Up, Still);
    machine.start(device, ram + 0x100, 2, 2, Still, Down);
    using Access = Sh4Machine::Access;
    std::vector<Access> expected;
    for (uint32_t i = 0; i < 0x40; i += 8) {
        const uint64_t value = uint64_t{i + 0x24} << 32 | (i + 0x20);
        // A unit of 32 bytes reaches the device as four writes of 8 bytes at offsets 0, 8, 16 and
        // 24. The second unit starts at offset 0 again, because the target stands still.
        expected.push_back({'w', device + i % 32, 8, value, 0});
    }
    expected.insert(expected.end(), 2, Access{'r', device, 2, expected.back().value, 0});
    EXPECT_EQ(machine.accesses, expected);
    // The last value written has 0x58 in its low half, and both reads return it. Stepping down
    // happens before each write: the 2-byte units land at 0xFE and 0xFC, not at 0x100.
    EXPECT_EQ(machine.word(ram + 0xFC), 0x00580058u);
    EXPECT_EQ(machine.reg(4), ram + 0xFC);
}

TEST(Sh4Dma, OverlappingTargetRepeatsTheBeginning) {
    Machine machine;
    machine.start(ram + 0x100, ram + 0x104, 100, 3);
    // Each unit is written before the next is read, so the first word travels through the whole
    // target. A copy that preserved the source would leave 0x100 + 4 * 99 here.
    EXPECT_EQ(machine.word(ram + 0x104 + 4 * 99), 0x100u);
    machine.start(ram + 0x1004, ram + 0x1000, 100, 3);
    EXPECT_EQ(machine.word(ram + 0x1000 + 4 * 99), 0x1004u + 4 * 99);
}

// Each case spoils one condition of a transfer that would otherwise run. Memory, count and control
// must stay as written; a misaligned address also sets bit 2 of DMAOR, which turns 1 into 5.
TEST(Sh4Dma, NotWithoutPermission) {
    struct {
        const char* name;
        uint32_t dmaor, from, control, read_dmaor;
    } constexpr cases[] = {
        {"DMAOR.DME clear", 0, ram, 0x5431, 0},
        {"CHCR.DE clear", 1, ram, 0x5430, 1},
        {"external request", 1, ram, 0x5231, 1},
        {"address between units", 1, ram + 2, 0x5431, 5},
        {"32 bytes between units", 1, ram + 16, 0x5441, 5},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        Machine machine;
        machine.core.write(dmaor, 4, c.dmaor);
        machine.core.write(0xFFA00010, 4, c.from);
        machine.core.write(0xFFA00014, 4, ram + 0x1000);
        machine.core.write(0xFFA00018, 4, 4);
        machine.core.write(0xFFA0001C, 4, c.control);
        EXPECT_EQ(machine.word(ram + 0x1000), 0x1000u);
        EXPECT_EQ(machine.reg(8), 4u);
        EXPECT_EQ(machine.reg(12), c.control);
        EXPECT_EQ(machine.core.read(dmaor, 4), c.read_dmaor);
    }
}

TEST(Sh4Dma, DmaorStartsWhatWaits) {
    Machine machine;
    machine.core.write(dmaor, 4, 0);
    machine.start(ram, ram + 0x1000, 4, 3, Up, Up, 2);
    machine.start(ram, ram + 0x2000, 4, 3, Up, Up, 3);
    EXPECT_EQ(machine.word(ram + 0x1004), 0x1004u);
    // One write starts both waiting channels, without another write to their control registers.
    machine.core.write(dmaor, 4, 1);
    EXPECT_EQ(machine.word(ram + 0x1004), 4u);
    EXPECT_EQ(machine.word(ram + 0x2004), 4u);
}

TEST(Sh4Dma, InterruptsWhenItEnds) {
    Machine machine;
    const uint32_t code = ram + 0x10000;
    machine.put(code, {0xAFFE, 0x0009});
    // The SH-4 enters interrupts at VBR + 0x600; this loop keeps the core there.
    machine.put(ram + 0x8600, {0xAFFE, 0x0009});
    machine.core.regs.pc = code;
    machine.core.write(0xFFD0000C, 2, 0x0700);  // IPRC
    machine.core.write(0xFFA0001C, 4, 0x5435);  // a transfer of 0 units, which finishes at once
    machine.core.run(2);
    EXPECT_EQ(machine.core.read(0xFF000028, 4), 0x660u);
    // Clears the finished bit. If the request outlived it, the status set next would let the
    // interrupt in again and run(2) would change the status.
    machine.core.write(0xFFA0001C, 4, 0x5434);
    machine.core.set_status(sh4::sr_md);
    machine.core.run(2);
    EXPECT_EQ(machine.core.regs.status(), sh4::sr_md) << "clearing TE ends the request";
}

TEST(Sh4Dma, BoardAsksWhetherChannel0Waits) {
    Machine machine;
    machine.core.write(0xFFA00008, 4, 10);
    // A count alone is no request; the channel must also be enabled, here with external requests
    // and units of 4 bytes.
    EXPECT_FALSE(machine.core.onchip.dma_request());
    machine.core.write(0xFFA0000C, 4, 0x1231);
    EXPECT_TRUE(machine.core.onchip.dma_request());
    machine.core.write(0xFFA0000C, 4, 0x1201);  // units of 8 bytes
    EXPECT_FALSE(machine.core.onchip.dma_request());
    machine.core.write(0xFFA0000C, 4, 0x1231);
    machine.core.write(dmaor, 4, 0x8001);  // from now on, the channel belongs to the board
    // Writing 0 would normally disable the channel, so the request that remains proves that the
    // write was dropped.
    for (const uint32_t ignored : {0u, 0xFFFFFFFFu}) machine.core.write(0xFFA0000C, 4, ignored);
    EXPECT_TRUE(machine.core.onchip.dma_request());
}

TEST(Sh4Dma, ChannelDoesNotProgramItself) {
    Machine machine;
    store_le<uint32_t>(&machine.memory[0], 0x5431);
    EXPECT_NE(fatal_text_of([&] {
                  // The single unit would copy 0x5431 into the control register of the very
                  // channel that is moving it.
                  machine.start(ram, 0xFFA0001C, 1, 3);
              }).find("DMAC register written while the channel runs (FFA0001C)"),
              std::string::npos);
    Machine other;
    EXPECT_NE(fatal_text_of([&] {
                  other.core.write(0xFFA0001C, 4, 0x5131);
              }).find("DMAC channel setting (00005131)"),
              std::string::npos);
}

}  // namespace
}  // namespace ivra
