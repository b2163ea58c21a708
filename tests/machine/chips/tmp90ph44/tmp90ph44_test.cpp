/*
 * Runs a small assembler program on the emulated chip and checks what reaches the board around it.
 * The sdcc tools assemble the program once, and the boards share the result. Each test hands Board
 * a list of register writes, which the program carries out before it enables interrupts. From then
 * on the handlers and the polling loop report through ext_write(), which collects the values in
 * notes. run_until() takes a time counted from the start, not a duration.
 */
#include "machine/chips/tmp90ph44/tmp90ph44.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <algorithm>
#include <cstdlib>
#include <fstream>
#include <random>

#include "base/shell.h"
#include "base/state.h"

namespace ivra {
namespace {

using Bytes = std::vector<uint8_t>;

// The program reads pairs of bytes from 0x4000 on:
//
//   REGISTER VALUE  writes VALUE to the register at 0xFF00 + REGISTER
//   0 0             halts
//   0 NONZERO       polls port 0
//
// Interrupt handlers write their address, or the received byte, to 0x5000.
const Bytes& rom() {
    // Built on the first call only. The handlers overwrite A without saving it, because taking an
    // interrupt pushes AF and RETI restores it.
    static const Bytes code = [] {
        const TemporaryFolder folder;
        folder.write("rom.asm", R"(
        .t90
        .area CODE (ABS)
        .org 0
        jp begin
        .org 0x20
        ld a,#0x20
        jp note
        .org 0x28
        ld a,#0x28
        jp note
        .org 0x38
        ld a,#0x38
        jp note
        .org 0x60
        ld a,(0xffe8)
        jp note
        .org 0x68
        ld a,#0x68
        jp note
note:   ld (0x5000),a
        reti
begin:  ld sp,#0xffc0
        ld hl,#0x4000
        ld d,#0xff
next:   ld a,(hl)
        or a,a
        jr z,wait
        ld e,a
        inc hl
        ld a,(hl)
        ld (de),a
        inc hl
        jr next
wait:   inc hl
        ld a,(hl)
        or a,a
        ei
        jr nz,poll
sleep:  halt
        jr sleep
poll:   ld a,(0xffc0)
        push af
        pop af
        ld (0xfe00),a
        cp a,#0x5a
        jr z,poll
        ld (0x5000),a
        jr poll
)");
        EXPECT_TRUE(run_in(folder,
                           "sdastlcs90 -o rom.asm && sdldz80 -i rom.ihx rom.rel"
                           " && sdobjcopy -I ihex -O binary rom.ihx rom"));
        std::ifstream file(folder / "rom", std::ios::binary);
        return Bytes{std::istreambuf_iterator(file), {}};
    }();
    return code;
}

struct Board : Tmp90ph44Board {
    explicit Board(Bytes registers) : setup(std::move(registers)) {}
    Board(const Board&) = delete;

    uint8_t ext_read(uint16_t address) override {
        // An address below 0x4000 wraps to a huge number and reads as 0, like one past the end. A
        // list that doesn't end with 0 0 therefore still halts the program.
        const size_t at = address - 0x4000u;
        return at < setup.size() ? setup[at] : 0;
    }
    void ext_write(uint16_t, uint8_t value) override { notes.push_back(value); }
    uint8_t port_in(unsigned) override { return input; }
    void port_out(unsigned port, uint8_t latch, uint8_t direction) override {
        outputs.push_back({static_cast<uint8_t>(port), latch, direction});
    }
    uint8_t analog_in(unsigned channel) override { return static_cast<uint8_t>(channel); }
    void serial_out(uint8_t byte) override { sent.push_back(byte); }

    Bytes setup, notes, sent;
    uint8_t input = 0x5A;
    std::vector<std::array<uint8_t, 3>> outputs;
    // Declared last, so that the lists exist before the chip is built and until it is destroyed.
    Tmp90ph44 chip{*this, rom()};
};

class Tmp90ph44Test : public testing::Test {
    void SetUp() override {
        // A skip here also keeps the test's body from running, so rom() isn't called without the
        // assembler.
        if (!is_installed("sdastlcs90")) GTEST_SKIP() << "sdcc is not installed";
    }
};

TEST_F(Tmp90ph44Test, InterruptsComeInTheirTime) {
    struct Case {
        const char* what;
        Bytes registers;
        uint8_t handler;
        uint64_t states;
    };
    // The count and the clock multiply: 50 counts of 4 states make 200, 256 of 64 make 16384, and
    // 3 of 1024 make 3072.
    for (const Case& c :
         {Case{"watchdog as after a reset", {}, 0x20, 8192},
          {"slower watchdog", {0xD2, 0xA0}, 0x20, 32768},
          {"timer 1", {0xD2, 0, 0xF5, 0x04, 0xD5, 50, 0xD8, 0x04, 0xDC, 0x22}, 0x28, 200},
          {"timer 3, 0 counts 256", {0xD2, 0, 0xF5, 0x01, 0xD7, 0, 0xD9, 0x08, 0xDC, 0x28}, 0x38, 16384},
          {"timer 3 of the slowest clock",
           {0xD2, 0, 0xF5, 0x01, 0xD7, 3, 0xD9, 0x0C, 0xDC, 0x28},
           0x38,
           3072}}) {
        Board board(c.registers);
        // Gives the program time to write its registers before the count begins.
        board.chip.run_until(1000);
        const size_t before = board.notes.size();
        board.chip.run_until(1000 + 20 * c.states);
        EXPECT_NEAR(static_cast<double>(board.notes.size() - before), 20, 1) << c.what;
        // No other handler may have run. The timer cases switch the watchdog off through register
        // 0xD2.
        EXPECT_EQ(std::ranges::count(board.notes, c.handler), std::ssize(board.notes)) << c.what;
    }
    // These are the settings of timer 1 above without the write to 0xF5. In 100,000 states the
    // timer runs out 500 times, and a watchdog left on would have come 12 times.
    Board quiet({0xD2, 0, 0xD5, 50, 0xD8, 0x04, 0xDC, 0x22});
    quiet.chip.run_until(100'000);
    EXPECT_EQ(quiet.notes, Bytes()) << "a timer whose interrupt is not enabled";
}

TEST_F(Tmp90ph44Test, SkippingChangesNothing) {
    std::mt19937 random(1);
    // With 0 the program halts and with 1 it polls port 0, so both ways of idling are covered.
    for (const uint8_t polls : {0, 1}) {
        const Bytes registers = {0xE9, 2,    0xE6, 0x29, 0xF4, 0x0C, 0xF5, 0x4D, 0xD5, 50, 0xD7,
                                 9,    0xD8, 0x08, 0xD9, 0x0C, 0xDC, 0x2A, 0xE8, 0x55, 0,  polls};
        Board skipping(registers), plain(registers);
        plain.chip.skips_idle_rounds = false;
        for (uint64_t time = 0; time < 3'000'000; time += random() % 1000) {
            // Drawn once for both boards, so they get the same events at the same times.
            const uint32_t choice = random() % 16;
            for (Board* board : {&skipping, &plain}) {
                if (choice == 0) board->chip.receive(0x33);
                if (choice == 1) {
                    // 0x5A becomes 0x5B, which the polling program reports, and the next change
                    // turns it back.
                    board->input ^= 1;
                    board->chip.inputs_changed();
                }
                board->chip.run_until(time);
            }
            ASSERT_EQ(skipping.chip.states(), plain.chip.states());
            ASSERT_EQ(state_of(skipping.chip), state_of(plain.chip));
            ASSERT_EQ(skipping.notes, plain.notes);
        }
        // Without this the test would also pass if nothing were ever skipped.
        EXPECT_GT(skipping.chip.skipped_states(), 500'000u);
    }
}

TEST_F(Tmp90ph44Test, SendsAndReceives) {
    // The write of 0x55 to 0xE8 comes last and is what gets sent. Reading the same register gives
    // the received byte.
    Board board({0xD2, 0, 0xE9, 2, 0xE6, 0x29, 0xF4, 0x0C, 0xF5, 0x48, 0xE8, 0x55});
    board.chip.run_until(640);
    EXPECT_EQ(board.sent, Bytes());
    board.chip.run_until(1500);
    EXPECT_EQ(board.sent, Bytes{0x55});
    board.chip.receive(0x33);
    board.chip.receive(0x44);  // lost, since the program has not read the first byte
    board.chip.run_until(1600);
    EXPECT_EQ(board.notes, (Bytes{0x68, 0x33}));
}

TEST_F(Tmp90ph44Test, TellsWhatItsPortsPutOut) {
    Board board({0xC7, 0x14, 0xC6, 0xEB, 0xCA, 0x40, 0xCB, 0xF3, 0xCD, 0xEC});
    board.chip.run_until(1000);
    using Outputs = std::vector<std::array<uint8_t, 3>>;
    // Each entry holds port, latch and direction. Of 0xF3 only 0x03 shows up in port 6, and the
    // single write of 0xEC is split into 0x0C for port 6 and 0x0E for port 7.
    EXPECT_EQ(board.outputs, (Outputs{{3, 0xFF, 0x14},
                                      {3, 0xEB, 0x14},
                                      {5, 0x40, 0xC0},
                                      {6, 0x03, 0x00},
                                      {6, 0x03, 0x0C},
                                      {7, 0x00, 0x0E}}));
}

}  // namespace
}  // namespace ivra
