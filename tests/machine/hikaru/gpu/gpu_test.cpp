// Tests the graphics chips as the SH-4s see them: registers, interrupts and copies.
#include "machine/hikaru/gpu/gpu.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstring>
#include <numeric>

#include "machine/hikaru/gpu/command_list.h"

namespace ivra::hikaru {
namespace {

constexpr uint32_t transfer_table = 0x1500000C, transfer_count = 0x15000010, transfer_busy = 0x15000014,
                   interrupt_mask = 0x15000084, interrupt_status = 0x15000088, texel_order = 0x1500008C,
                   list_control = 0x15000058, vertical_blank = 0x1A00000C, list_end = 0x1A000010,
                   display_status = 0x1A000018, line = 0x1A00001C, busy = 0x1A000024, blit = 0x1A040000;

// A texture bank has rows of 2048 texels with 2 bytes each, so y moves by 4096 bytes.
uint16_t texel(const GpuMachine& machine, uint32_t bank, uint32_t x, uint32_t y) {
    return load_le<uint16_t>(&machine.texture[bank][(y * 2048 + x) * 2]);
}

// A write tells whether something answers at the address, and a read gives no value if nothing
// does. The two are separate: some registers accept a write but cannot be read, and others can
// only be read. The write has to come first, because the expected value is the one read after it.
TEST(Gpu, RegistersAnswerWhereTheyStand) {
    using Answer = std::optional<uint64_t>;
    struct Case {
        uint32_t address;
        bool writable;
        Answer read;  // the value after writing 1; empty if nothing answers
    };
    GpuMachine machine;
    for (const Case& one : {
             Case{0x00400000, true, 1},   Case{0x15000000, true, {}},         Case{0x1500000C, true, {}},
             Case{0x15000010, true, 1},   Case{0x1500005C, false, {}},        Case{0x15000078, true, {}},
             Case{0x15000080, true, {}},  Case{0x1500009C, false, {}},        Case{0x15002848, false, 0},
             Case{0x1500284C, false, {}}, Case{0x18001000, true, 0x17C711DB}, Case{0x1800101C, true, {}},
             Case{0x1A000008, true, {}},  Case{0x1A000018, false, 0},         Case{0x1A0000C8, false, {}},
             Case{0x1A000100, true, 1},   Case{0x1A0001BC, true, 1},          Case{0x1A0001C0, false, {}},
             Case{0x1A000200, true, 1},   Case{0x1A020000, true, {}},         Case{0x1A08006C, false, 0},
             Case{0x1A0A1600, true, {}},  Case{0x1A0A1FF8, false, {}},        Case{0x1502C108, false, {}},
         }) {
        SCOPED_TRACE(testing::Message() << std::hex << one.address);
        EXPECT_EQ(machine.gpu.write(one.address, 4, 1), one.writable);
        EXPECT_EQ(machine.gpu.read(one.address, 4), one.read);
    }
    // These reads rely on the values of 1 that the loop has left behind. Two bytes of the transfer
    // count give that 1, whereas a single byte of 1A000100 gives 0.
    EXPECT_EQ(machine.gpu.read(transfer_count, 2), Answer(1));
    EXPECT_EQ(machine.gpu.read(0x1A000100, 1), Answer(0));
}

// Each statement runs in a child process, so the shared machine stays unchanged. The expected
// texts are regular expressions, in which a dot stands for each parenthesis.
TEST(GpuDeathTest, WhatIsNotKnownEndsTheProgram) {
    GpuMachine machine;
    Gpu& gpu = machine.gpu;
    EXPECT_DEATH(gpu.read(interrupt_status, 2),
                 "a read of the graphics chips of that size .2 bytes at 15000088");
    EXPECT_DEATH(gpu.write(0x1A000100, 8, 0),
                 "a write to the graphics chips of that size .8 bytes at 1A000100");
    EXPECT_DEATH(gpu.write(texel_order, 4, 3), "antarctic: texture RAM mode not known .00000003. at");
    EXPECT_DEATH(gpu.write(0x1502C104, 4, 5), "antarctic: write to 1502C104 not known .00000005. at");
    EXPECT_DEATH(gpu.write(0x1A0A1FFC, 4, 5), "eurasia: write not known .1A0A1FFC = 00000005.");
    EXPECT_DEATH(gpu.write(vertical_blank, 4, 2),
                 "eurasia: interrupt acknowledge not known .1A00000C = 00000002.");
    EXPECT_DEATH(gpu.write_texels(0, 0, 2, 0), "not 32 bits wide .2 bytes at 00000000.");
}

TEST(Gpu, AListThatEndsInterrupts) {
    GpuMachine machine;
    Gpu& gpu = machine.gpu;
    gpu.write(interrupt_mask, 4, ~0x80u);
    machine.start(CommandList().kill());
    gpu.write(busy, 4, 1);
    // The end of the list alone raises no interrupt. It comes with finish_commands, which also
    // sets the display status and clears the busy register.
    EXPECT_TRUE(gpu.run_commands(10).ended);
    EXPECT_FALSE(gpu.interrupt());
    gpu.finish_commands();
    EXPECT_TRUE(gpu.interrupt());
    EXPECT_EQ(gpu.read(interrupt_status, 4), 0x84u);
    EXPECT_EQ(gpu.read(display_status, 4), 4u);
    EXPECT_EQ(gpu.read(busy, 4), 0u);

    gpu.write(interrupt_status, 4, 0);  // bit 7 stays set while its source is set
    EXPECT_EQ(gpu.read(interrupt_status, 4), 0x80u);
    // Acknowledging the end of the list removes the source of bit 7, and the bit goes out without
    // another write to the status register.
    gpu.write(list_end, 4, 1);
    EXPECT_EQ(gpu.read(interrupt_status, 4), 0u);
    EXPECT_FALSE(gpu.interrupt());
}

TEST(Gpu, TheDisplaySideFollowsTheLines) {
    GpuMachine machine;
    Gpu& gpu = machine.gpu;
    // The register counts lines from 0, one less than the argument, and holds the number from bit
    // 11 up. At the last line, two more bits are set.
    gpu.end_line(479, 480);
    EXPECT_EQ(gpu.read(line, 4), 478u << 11);
    gpu.end_line(480, 480);
    EXPECT_EQ(gpu.read(line, 4), 479u << 11 | 0x01800000);
    machine.end_frame();
    EXPECT_EQ(gpu.read(display_status, 4), 2u);
    EXPECT_EQ(gpu.read(interrupt_status, 4), 0x80u);

    // The second argument holds the display side. Its registers and its interrupt go back to 0,
    // and further lines and frames leave them there until it is released.
    gpu.set_held(false, true);
    EXPECT_EQ(gpu.read(line, 4), 0u);
    EXPECT_EQ(gpu.read(interrupt_status, 4), 0u);
    gpu.end_line(480, 480);
    machine.end_frame();
    EXPECT_EQ(gpu.read(line, 4), 0u);
    EXPECT_EQ(gpu.read(display_status, 4), 0u);
}

// One of three commands has run, so the list is still going when the command side is held. Holding
// drops the list for good: releasing the chips does not resume it, and the next frame has no
// display list.
TEST(Gpu, HoldingTheChipsStopsAList) {
    GpuMachine machine;
    machine.start(CommandList().word({0, 0}).kill());
    machine.gpu.run_commands(1);
    machine.gpu.set_held(true, false);
    EXPECT_FALSE(machine.gpu.running());
    machine.gpu.set_held(false, false);
    EXPECT_FALSE(machine.gpu.running());
    EXPECT_FALSE(machine.end_frame()->list);
}

// --- Texels

TEST(Gpu, TexelsLieInSquaresOrInLines) {
    GpuMachine machine;
    // In the order at the start, 8 bytes fill a square of two by two texels: the first 4 bytes its
    // upper row, the next 4 its lower row. The two bytes of a texel are swapped, so 0x1122 is
    // stored as 0x2211. The last address, 0x3FFFFC, is the lower row of the square in the bottom
    // right corner.
    machine.gpu.write_texels(0, 0, 4, 0x33441122);
    machine.gpu.write_texels(0, 4, 4, 0x77885566);
    machine.gpu.write_texels(0, 0x3FFFFC, 4, 0xBBCC99AA);
    EXPECT_EQ(texel(machine, 0, 0, 0), 0x2211);
    EXPECT_EQ(texel(machine, 0, 1, 0), 0x4433);
    EXPECT_EQ(texel(machine, 0, 0, 1), 0x6655);
    EXPECT_EQ(texel(machine, 0, 1, 1), 0x8877);
    EXPECT_EQ(texel(machine, 0, 2046, 1023), 0xAA99);
    EXPECT_EQ(texel(machine, 0, 2047, 1023), 0xCCBB);

    // From here on, addresses follow the rows: 4096 is the start of row 1, and 8 bytes fill four
    // texels next to each other, lowest half first.
    machine.gpu.write(texel_order, 4, 0x02020202);
    machine.gpu.write_texels(1, 4096, 8, 0x4444333322221111);
    for (uint16_t x = 0; x < 4; ++x) EXPECT_EQ(texel(machine, 1, x, 1), 0x1111 * (x + 1));
}

// A machine with numbered texels in the slave's memory, so that a copied texel tells where it came
// from.
struct Transfers : GpuMachine {
    // Copies a texture with its mipmaps from the slave's memory to a slot. In the slave's memory, the first
    // texel has the value 0, the next texel has the value 1, and so on.
    void transfer(uint32_t bytes, uint32_t exponents, uint32_t slot) {
        // The upper half of the third word holds the exponents of the width and height, where 0
        // means 16 texels. The lower half names the slot.
        const std::array<uint32_t, 4> entry = {0x40000000, bytes, exponents << 16 | slot, 0};
        std::memcpy(&command[0x1000], entry.data(), sizeof entry);
        gpu.write(transfer_table, 4, 0x48001000);
        gpu.write(transfer_count, 4, 1);
        gpu.write(transfer_busy, 4, 1);
        // Setting the busy register only asks for the transfer. The end of a line carries it out.
        gpu.end_line(1, 480);
    }
    Transfers() {
        for (uint32_t i = 0; i < 0x10000; ++i) store_le<uint16_t>(&slave[i * 2], static_cast<uint16_t>(i));
    }
};

TEST(Gpu, TransfersBringSmallerLevelsToo) {
    Transfers machine;
    Gpu& gpu = machine.gpu;
    // An entry of 0 bytes leaves the transfer waiting, so the busy register stays 1. The next call
    // replaces the entry with a real size: 341 texels in the levels 16, 8, 4, 2 and 1 wide, or 682
    // bytes.
    machine.transfer(0, 0, 0xC080);  // not ready yet
    EXPECT_EQ(gpu.read(transfer_busy, 4), 1u);
    machine.transfer((256 + 64 + 16 + 4 + 1) * 2, 0, 0xC080);
    EXPECT_EQ(gpu.read(transfer_busy, 4), 0u);
    EXPECT_EQ(gpu.read(interrupt_status, 4), 1u);

    // The texture's levels alternate between banks 0 and 1. They begin at (0, 0), (1024, 512), (1536, 768)
    // and so on. In each row, the transfer swaps texels 0 and 1, texels 2 and 3, and so on.
    EXPECT_EQ(texel(machine, 0, 0, 0), 1);
    EXPECT_EQ(texel(machine, 0, 1, 0), 0);
    // The last texel of the first level is number 255, and the swap puts its neighbour 254 there.
    EXPECT_EQ(texel(machine, 0, 15, 15), 254);
    EXPECT_EQ(texel(machine, 1, 1024, 512), 256 + 1);
    EXPECT_EQ(texel(machine, 0, 1536, 768), 256 + 64 + 1);
    EXPECT_EQ(texel(machine, 1, 1792, 896), 256 + 64 + 16 + 1);
    // The last level has only one texel, so there is no other texel to swap it with.
    EXPECT_EQ(texel(machine, 0, 1920, 960), 256 + 64 + 16 + 4);
    EXPECT_EQ(texel(machine, 0, 1921, 960), 0);

    // This time, the level with two columns begins at x = 1921. As before, the transfer swaps the first two
    // texels of each row.
    machine.transfer((256 + 64 + 16 + 4 + 1) * 2 * 4, 1 | 1 << 3, 0xC081);
    // Here the texture is 32 texels wide, so 1024 + 256 + 64 + 16 = 1360 texels come before the
    // level with two columns. The swap pairs texels from the start of the row and not by even
    // columns, so 1361 lands at the odd column 1921 and 1360 beside it.
    EXPECT_EQ(texel(machine, 0, 1921, 960), 1024 + 256 + 64 + 16 + 1);
    EXPECT_EQ(texel(machine, 0, 1922, 960), 1024 + 256 + 64 + 16);
}

// Transfers that cannot be placed still count as done: the busy register returns to 0, and no
// texel changes. Slot column 0xFF begins at (0xFF - 0x80) * 16 = 2032, so 2048 columns would run
// far past the bank's edge.
TEST(Gpu, TransfersWithoutAPlaceAreLeftOut) {
    Transfers machine;
    machine.transfer(512, 0, 0xC000);  // no slot
    machine.transfer(512, 7, 0xC0FF);  // a texture 2048 columns wide, which does not fit into the last slot
    EXPECT_EQ(machine.gpu.read(transfer_busy, 4), 0u);
    for (const auto& bank : machine.texture)
        EXPECT_TRUE(std::ranges::all_of(bank, [](uint8_t b) { return b == 0; }));
}

// --- The framebuffer

TEST(Gpu, BlitsCopyPixels) {
    GpuMachine machine;
    // Pixels take 2 bytes, and the two pixels of a pair are stored in swapped order, hence x ^ 1.
    // Pixel 3 is therefore at byte 4 and pixel 5 at byte 8.
    const auto pixel = [&](uint32_t x, uint32_t y) -> uint8_t& {
        return machine.framebuffer[y * 4096 + (x ^ 1) * 2];
    };
    std::iota(&machine.framebuffer[0], &machine.framebuffer[256], uint8_t{0});
    const uint8_t first = pixel(3, 0), last = pixel(5, 0);
    // Copies from pixel (3, 0) to (100, 7). The size has the width in its lower half and the
    // number of rows above it. The write to the fourth register starts the copy, so it must come
    // last. The busy register is set beforehand, so a 0 afterwards shows that the blit has cleared
    // it.
    const auto copy = [&](uint32_t size) {
        machine.start(CommandList());
        machine.gpu.write(busy, 4, 1);
        machine.gpu.write(blit, 4, 3);
        machine.gpu.write(blit + 4, 4, 100 | 7 << 11);
        machine.gpu.write(blit + 8, 4, size);
        machine.gpu.write(blit + 12, 4, 1);
        EXPECT_EQ(machine.gpu.read(busy, 4), 0u);
    };
    // A width without rows copies nothing. With one row, pixels 3 to 5 go to 100 to 102, and pixel
    // 103 stays 0.
    copy(3);  // no rows
    EXPECT_EQ(pixel(100, 7), 0);
    copy(3 | 1 << 16);
    EXPECT_EQ(pixel(100, 7), first);
    EXPECT_EQ(pixel(102, 7), last);
    EXPECT_EQ(pixel(103, 7), 0);
    // From row 7, 2047 rows would reach row 2053. The message names the source and the
    // destination, 100 + 7 * 2048 = 0x3864.
    EXPECT_DEATH(copy(1 | 0x7FF << 16), "eurasia: blit out of the framebuffer RAM .00000003 = 00003864.");
}

}  // namespace
}  // namespace ivra::hikaru
