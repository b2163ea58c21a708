/*
 * Runs small Z80 programs on the drive board and checks the force on the wheel and the value that
 * the program writes to port 29h. rom() builds a program from a list of port writes, the code that
 * follows them and an optional interrupt handler. Each test then runs the board for a number of
 * cycles and reads its outputs. The last test instead compares the whole states of boards that get
 * the same inputs.
 */
#include "machine/hikaru/cabinet/drive_board.h"

#include <gtest/gtest.h>

#include <random>

#include "base/state.h"

namespace ivra::hikaru {
namespace {

using Bytes = std::vector<uint8_t>;
using Outputs = std::vector<std::pair<uint8_t, uint8_t>>;  // port and value

// ld a,n takes 7 cycles and out (n),a takes 11.
constexpr uint32_t cycles_an_output = 7 + 11;

// A program that writes the outputs, then runs `then`. An interrupt runs `interrupt`.
Bytes rom(const Outputs& outputs, const Bytes& then, const Bytes& interrupt = {}) {
    constexpr size_t start = 0x100;
    Bytes bytes(Drive838_13366::rom_bytes, 0xFF);
    const Bytes begin = {0x31, 0x00, 0x00, 0xC3, start & 0xFF, start >> 8};  // ld sp,0; jp start
    std::ranges::copy(begin, bytes.begin());
    // The Z80 jumps to 66h on a non-maskable interrupt, so handlers end with retn. They must also
    // end before 100h, where the outputs are written next.
    std::ranges::copy(interrupt, &bytes[0x66]);
    size_t at = start;
    for (const auto& [port, value] : outputs)
        for (const uint8_t byte : {uint8_t{0x3E}, value, uint8_t{0xD3}, port}) bytes[at++] = byte;
    std::ranges::copy(then, &bytes[at]);
    return bytes;
}

const Bytes waits = {0x18, 0xFE};  // jr $

TEST(DriveBoard, TurnsTheMotorWhileItListens) {
    // The force is 128 - value, limited to 63 either way: 66 gives 62, and 255 gives -127, which
    // becomes -63. It changes on a write to port 2Ah, and port 2Eh decides what that write does.
    // So writing 2Eh alone leaves the 28 in place.
    const std::pair<Outputs, int> cases[] = {
        {{}, 0},
        {{{0x2E, 0xFE}, {0x2A, 0x00}}, 63},
        {{{0x2E, 0xFE}, {0x2A, 66}}, 62},
        {{{0x2E, 0xFE}, {0x2A, 191}}, -63},
        {{{0x2E, 0xFE}, {0x2A, 255}}, -63},
        {{{0x2E, 0xFE}, {0x2A, 100}, {0x2E, 0x00}}, 28},
        {{{0x2E, 0xFE}, {0x2A, 100}, {0x2E, 0x00}, {0x2A, 100}}, 0},
        {{{0x2E, 0xFE}, {0x2A, 100}, {0x2E, 0x08}, {0x2A, 50}}, 28},
        {{{0x2E, 0xFE}, {0x2A, 100}, {0x2E, 0xFF}, {0x2A, 50}}, 0},
    };
    for (const auto& [outputs, force] : cases) {
        Drive838_13366 board(rom(outputs, waits), true);
        board.run(1000);
        EXPECT_EQ(board.wheel_force(), force) << testing::PrintToString(outputs);
    }
}

TEST(DriveBoard, ShiftsTheWheelInBitByBit) {
    // Each read shifts out one bit, highest first, and zeros follow. A6 is 10100110, so the first
    // three reads give 1, 0, 1 and the ninth gives 0.
    const std::pair<uint8_t, uint8_t> cases[] = {{0x25, 0xA6}, {0x26, 0x80}, {0x24, 0x00}};
    for (const auto& [port, value] : cases) {
        for (int reads = 1; reads <= 9; ++reads) {
            Bytes program;
            for (int i = 0; i < reads; ++i) program.insert(program.end(), {0xDB, 0x24, 0xD3, 0x29});
            program.insert(program.end(), waits.begin(), waits.end());
            Drive838_13366 board(rom({{port, 0}}, program), true);
            board.set_inputs(0xFF, 0xA6);
            board.run(1000);
            EXPECT_EQ(board.status(), value << reads >> 8 & 1) << int{port} << ' ' << reads;
        }
    }
}

TEST(DriveBoard, TimerInterrupts) {
    // ld hl,0E000h; inc (hl); ld a,(hl); out (29h),a; retn
    const Bytes counts = {0x21, 0x00, 0xE0, 0x34, 0x7E, 0xD3, 0x29, 0xED, 0x45};
    // The second channel counts the pulses of the first, so the periods multiply: 16 * 10 * 20 =
    // 3200 cycles. A constant of 0 counts 256. A period of 0 stands for no interrupt at all.
    const struct {
        Outputs outputs;
        uint32_t period;
    } cases[] = {
        {{{0x10, 0x05}, {0x10, 10}, {0x11, 0x45}, {0x11, 20}}, 16 * 10 * 20},
        {{{0x10, 0x25}, {0x10, 2}, {0x11, 0x45}, {0x11, 20}}, 256 * 2 * 20},
        {{{0x10, 0x05}, {0x10, 0}, {0x11, 0x45}, {0x11, 0}}, 16 * 256 * 256},
        {{{0x10, 0x05}, {0x10, 10}, {0x11, 0x45}, {0x11, 20}, {0x11, 0x43}}, 0},
        {{{0x10, 0x05}, {0x10, 10}, {0x11, 0x05}, {0x11, 20}}, 0},
    };
    for (const auto& test : cases) {
        Drive838_13366 board(rom(test.outputs, waits, counts), true);
        // Stops right after the last output: ld sp and jp take 20 cycles. The checks then come 100
        // cycles before and after the seventh interrupt, as the handler needs about 50 cycles to
        // reach its output.
        board.run(20 + cycles_an_output * test.outputs.size());
        const uint32_t period = test.period == 0 ? 100'000 : test.period;
        board.run(7 * period - 100);
        EXPECT_EQ(board.status(), test.period == 0 ? 0xFF : 6) << testing::PrintToString(test.outputs);
        board.run(200);
        EXPECT_EQ(board.status(), test.period == 0 ? 0xFF : 7) << testing::PrintToString(test.outputs);
    }
}

TEST(DriveBoard, SkippingChangesNothingAndStatesGoOn) {
    const Outputs timer = {{0x10, 0x05}, {0x10, 10}, {0x11, 0x45}, {0x11, 20}, {0x2E, 0xFE}};
    // The wait loop writes to memory but leaves it as it was, and the command loop polls a port
    // until it reads F0 or more.
    const Bytes program = {
        0x21, 0x00, 0xE0,  // ld hl,0E000h
        0x7E,              // wait: ld a,(hl)
        0x34, 0x35,        // inc (hl); dec (hl)
        0xB7, 0x28, 0xFA,  // or a; jr z,wait
        0x36, 0x00,        // ld (hl),0
        0xDB, 0x28,        // command: in a,(28h)
        0xFE, 0xF0,        // cp 0F0h
        0x38, 0xFA,        // jr c,command
        0xD3, 0x2A,        // out (2Ah),a
        0xD3, 0x25,        // out (25h),a
        0xDB, 0x24,        // in a,(24h)
        0xD3, 0x29,        // out (29h),a
        0x18, 0xE8,        // jr wait
    };
    // Keeps AF, because the interrupt can come between loading A and testing it.
    const Bytes sets_flag = {0xF5, 0x3E, 0x01, 0x32, 0x00, 0xE0, 0xF1, 0xED, 0x45};
    const Bytes code = rom(timer, program, sets_flag);
    Drive838_13366 skipping(code, true), plain(code, false), other(code, true);
    std::mt19937 random(1);
    for (int slice = 0; slice < 20'000; ++slice) {
        // Three of four slices send FF, which lets the program go on. Most of the others hold it
        // in the command loop.
        const auto command = static_cast<uint8_t>(random() % 4 ? 0xFF : random()),
                   wheel = static_cast<uint8_t>(random());
        const uint32_t cycles = random() % 1000;
        for (Drive838_13366* board : {&skipping, &plain, &other}) {
            board->set_inputs(command, wheel);
            board->run(cycles);
        }
        const Bytes state = state_of(plain);
        ASSERT_EQ(state.size(), Drive838_13366::state_bytes);
        ASSERT_EQ(state_of(skipping), state) << slice;
        if (slice % 100 == 0) {
            other.reset();
            ASSERT_TRUE(restore_state(other, state));
        }
        ASSERT_EQ(state_of(other), state) << slice;
    }
    // The program writes only F0 to FF to port 2Ah, so a force of 0 would mean that it never got
    // that far.
    EXPECT_NE(plain.wheel_force(), 0);
}

}  // namespace
}  // namespace ivra::hikaru
