/*
 * Runs small Z80 programs on a MIE, or accesses its ports directly, and checks what reaches the
 * board. Most tests let the MIE run for an exact number of cycles between two looks at a status
 * port, so their numbers depend on the length of the Z80 instructions that run meanwhile. Two
 * tests compare whole states: one runs a board with and one without skipping of idle rounds, the
 * other continues on a second board from a saved state. Tests with assembly source are skipped if
 * there is no assembler.
 */
#include "machine/chips/mie/mie.h"

#include <gtest/gtest.h>

#include <random>
#include <string>

#include "base/state.h"
#include "machine/chips/mie/jvs_terminal.h"
#include "machine/chips/mie/mie_board.h"

namespace ivra {
namespace {

using Bytes = std::vector<uint8_t>;

// A byte takes ten bits on the line: a start bit, eight data bits and a stop bit.
constexpr uint32_t cycles_a_byte = 10 * Mie::clock / 115'200;  // rounded down

const Bytes waits = {0x18, 0xFE};  // jr $

// Sets up the serial port as the program in JvsTerminal does. The order matters: 0x80 in port 0x13
// makes port 0x10 the divisor of the baud rate, and the 3 turns it back into the data port.
// Without that last step, bytes written to port 0x10 would not be sent.
void open_line(MieTestBoard& board) {
    board.out(0x13, {0x80});
    board.out(0x10, {8});
    board.out(0x13, {3});
}

TEST(Mie, ProgramExchangesPackets) {
    if (!has_z80_assembler()) GTEST_SKIP() << "binutils-z80 is not installed";
    MieTestBoard board(JvsTerminal::rom());
    board.reply = {{0xE0, 0x00, 0x03, 0x01, 0x01, 0x05}, 2000};
    Bytes packet(40);
    for (uint8_t i = 0; i < packet.size(); ++i) packet[i] = static_cast<uint8_t>(3 * i);
    // exchange() calls this up to 1000 times, until the program has cleared its request byte.
    const auto run = [&] { board.mie.run(10'000); };
    EXPECT_EQ(JvsTerminal::exchange(board.shared, packet, run), board.reply.bytes);
    EXPECT_EQ(board.sent, packet);
}

TEST(Mie, BytesTakeTheirTime) {
    struct Line : MieLine {
        void push(uint8_t byte, uint64_t time) override { pushed.emplace_back(byte, time); }
        std::vector<std::pair<uint8_t, uint64_t>> pushed;
    } line;
    MieTestBoard board(waits);
    open_line(board);
    board.mie.set_line(&line);
    board.out(0x10, {0x11, 0x22});
    // One byte is on the line and the second waits, so nothing is free at first. After one byte's
    // time, the second has moved up and 0x20 reports room for another. After the next, 0x40 is
    // added because the line is idle, too.
    for (const uint8_t status : {0x00, 0x20, 0x60}) {
        EXPECT_EQ(board.mie.io_read(0x15), status);
        // The extra cycle makes up for the rounding of cycles_a_byte.
        board.mie.run(cycles_a_byte + 1);
    }
    board.out(0x10, {0x33, 0x44});
    board.mie.run(3 * cycles_a_byte);
    using Pushed = std::pair<uint8_t, uint64_t>;
    ASSERT_EQ(line.pushed.size(), 4u);
    EXPECT_EQ(line.pushed[2], Pushed(0x33, 0));
    EXPECT_EQ(line.pushed[3], Pushed(0x44, 800'000));
}

TEST(Mie, AnswersComeByteByByte) {
    // The first byte arrives after the devices' delay plus the duration of a byte. 0 means that the delay is
    // unknown. The MIE then uses the duration of a byte for the delay, too.
    for (const auto& [cycles, first] : {std::pair{0u, 2 * cycles_a_byte}, {5000u, 5000 + cycles_a_byte}}) {
        MieTestBoard board(waits);
        open_line(board);
        board.reply = {{0xE0, 0x00}, cycles};
        // The program in JvsTerminal does the same around its packet. The answer is counted from
        // the 0, when sending ends.
        board.out(0x90, {1, 0});
        // The processor runs jr, which takes 12 cycles, so a moment can only be met to within one
        // instruction. The test looks 12 cycles before and 12 cycles after the expected arrival.
        board.mie.run(first - 12);
        EXPECT_EQ(board.mie.io_read(0x15), 0x60);
        board.mie.run(24);
        EXPECT_EQ(board.mie.io_read(0x15), 0x61);
        // Reading the byte clears bit 0 of the status, which comes back when the second byte
        // arrives.
        EXPECT_EQ(board.mie.io_read(0x10), 0xE0);
        EXPECT_EQ(board.mie.io_read(0x15), 0x60);
        board.mie.run(cycles_a_byte);
        EXPECT_EQ(board.mie.io_read(0x15), 0x61);
    }
}

TEST(Mie, InterruptsInTheirOrder) {
    if (!has_z80_assembler()) GTEST_SKIP() << "binutils-z80 is not installed";
    // The program appends the number of each interrupt to a list, which starts at 0x8002.
    MieTestBoard board(assemble_z80(R"(
        ld sp,0x9000
        ld hl,0x8002
        ld (0x8000),hl
        im 2
        ei
wait:   jr wait
note:   ld hl,(0x8000)
        ld (hl),a
        inc hl
        ld (0x8000),hl
        ei
        reti
        .irp n,0,1,2,3,4,5,6
handler\n: ld a,'0'+\n
        in a,(0x10)
        ld a,'0'+\n
        jr note
        .endr
        .org 0xf2
        .dw handler0,handler1,handler2,handler3,handler4,handler5,handler6
)"));
    // Time for the program to set its stack, its list and interrupt mode 2, and to reach the
    // waiting loop.
    board.mie.run(200);
    struct Case {
        const char* what;
        uint8_t enabled, asked, data_enabled;
        const char* expected;
    };
    // Bit n stands for interrupt n, so 0x2A asks for 1, 3 and 5. Two bits are special: bit 6 is
    // the permission for the bus, and bit 7 enables the board's interrupt, which has handler 6.
    for (const Case& c : {Case{"the lowest first", 0x7F, 0x2A, 0, "135"},
                          {"only what is enabled", 0x02, 0x2A, 0, "1"},
                          {"the bus is no interrupt", 0x40, 0x7F, 0, ""},
                          {"the board's", 0x81, 0x01, 0, "06"},
                          {"the UART's, a byte each", 0x08, 0x00, 1, "33"}}) {
        std::fill_n(&board.shared[2], 16, uint8_t{0});
        // Sets the low byte of the pointer, so that the list starts at 0x8002 again. The zeros
        // written above end the string after the last entry.
        board.shared[0] = 2;
        board.out(0x11, {c.data_enabled});
        // All sources are active in every case, and only the enabled ones may leave a number. Two
        // bytes arrive, and because the handler reads just one from port 0x10, the UART's
        // interrupt must come twice.
        board.mie.receive_byte(1);
        board.mie.receive_byte(2);
        board.mie.raise_external_interrupt();
        board.out(0x70, {c.asked});
        // Comes last, when all requests are already waiting. The list then shows their priority
        // and not the order in which they were made.
        board.out(0x30, {c.enabled});
        board.mie.run(4000);
        EXPECT_STREQ(reinterpret_cast<const char*>(&board.shared[2]), c.expected) << c.what;
        // Empties the receive buffer, as not every case reads both bytes.
        board.out(0x12, {2});
    }
}

TEST(Mie, ParallelPorts) {
    MieTestBoard board;
    board.out(0x03, {0x33});
    board.out(0x05, {0x55});
    EXPECT_EQ(board.port_writes, "") << "inputs";
    EXPECT_EQ(board.mie.io_read(0x05), 0x15);
    // The 0 bits of 0xD7, bits 3 and 5, turn these ports into outputs. The values written while
    // they were inputs now appear: 0x33 as 51 and 0x55 as 85.
    board.out(0x08, {0xD7});
    board.out(0x05, {0x56});
    EXPECT_EQ(board.port_writes, "3=51 5=85 5=86 ");
    // An output port returns the value last written, not the board's 0x15.
    EXPECT_EQ(board.mie.io_read(0x05), 0x56);
    // Each read moves on to the next channel, so the second read gives channel 1. Writing 0 goes
    // back to channel 0.
    board.mie.io_read(0x0F);
    EXPECT_EQ(board.mie.io_read(0x0F), 0xA1);
    board.out(0x0F, {0});
    EXPECT_EQ(board.mie.io_read(0x0F), 0xA0);
}

TEST(Mie, MemoryByItsRom) {
    struct Case {
        size_t rom;
        uint16_t address;
        uint8_t before, after;  // the byte at `address`, before and after writing 0x77
    };
    // With a small ROM, the addresses behind it read as 0xFF, and the RAM at 0x7063 ends with that
    // byte. A ROM of 64 KB is visible only up to 0x7FFF, since the shared memory keeps its place
    // from 0x8000 on.
    for (const Case& c : {Case{0x800, 0x07FF, 0x11, 0x11},
                          {0x800, 0x0800, 0xFF, 0xFF},
                          {0x800, 0x7063, 0x00, 0x77},
                          {0x800, 0x7064, 0x00, 0x00},
                          {0x800, 0x7800, 0x00, 0x77},
                          {0x800, 0xFFFF, 0x00, 0x77},
                          {0x10000, 0x7FFF, 0x11, 0x11},
                          {0x10000, 0x8000, 0x00, 0x77}}) {
        MieTestBoard board(Bytes(c.rom, 0x11));
        EXPECT_EQ(board.mie.read(c.address), c.before) << c.address;
        board.mie.host_write(c.address, 0x77);
        EXPECT_EQ(board.mie.read(c.address), c.after) << c.address;
    }
}

TEST(Mie, TracesFromAnAddressOn) {
    std::FILE* file = std::tmpfile();
    ASSERT_NE(file, nullptr);
    MieTestBoard board(
        {0x00, 0xDB, 0x15, 0x32, 0x00, 0x80, 0x00, 0x18, 0xF7});  // nop; in a,(15h); ld (8000h),a; …
    // The trace starts at address 1, which leaves out the nop, and covers two instructions. The
    // loop comes round again within the 100 cycles, but nothing more is listed. The host's access
    // is listed before the start address is reached and doesn't count as one of the two.
    board.mie.set_trace(file, 2, 1);
    board.mie.trace_host_access('w', 0x8000, 0x12);
    board.mie.run(100);
    std::rewind(file);
    std::string text(1000, '\0');
    text.resize(std::fread(text.data(), 1, text.size(), file));
    std::fclose(file);
    EXPECT_EQ(text,
              "host 0000 w 8000 1 12\n"
              "z80 0001 r 0001 1 db\nz80 0001 r 0002 1 15\nz80 0001 i ff15 1 60\n"
              "z80 0003 r 0003 1 32\nz80 0003 r 0004 1 00\nz80 0003 r 0005 1 80\nz80 0003 w 8000 1 60\n");
}

TEST(Mie, StandsStillWhileTheBoardHasTheBus) {
    MieTestBoard board({0x21, 0x00, 0x80, 0x34, 0x18, 0xFD});  // ld hl,8000h; inc (hl); jr $-1
    // A request alone doesn't stop the processor. The program must also give permission, which is
    // bit 6 of port 0x30.
    board.mie.set_host_request(true);
    board.mie.run(100);
    const uint8_t counted = board.shared[0];
    EXPECT_GT(counted, 0) << "the program has not let go of it yet";
    board.out(0x30, {0x40});
    EXPECT_TRUE(board.mie.bus_granted());
    // The cycles pass and are reported in full, although no instruction is executed.
    EXPECT_EQ(board.mie.run(100), 100u);
    EXPECT_EQ(board.shared[0], counted);
    board.mie.set_host_request(false);
    board.mie.run(100);
    EXPECT_GT(board.shared[0], counted);
}

TEST(Mie, SecondSerialChannel) {
    struct Device : MieSerialDevice {
        void receive(uint8_t byte) override { received += static_cast<char>(byte); }
        bool has_output() const override { return !output.empty(); }
        uint8_t take_output() override {
            const auto byte = static_cast<uint8_t>(output.front());
            output.erase(0, 1);
            return byte;
        }
        std::string received, output = "!";
    } device;
    MieTestBoard board(waits);
    board.mie.set_serial_device(&device);
    struct Case {
        uint8_t data, control;
        uint32_t cycles;
        uint8_t status, received;
    };
    // The device keeps its state from row to row, so their order matters. With control 0x80, data
    // 0x80 asks if the device has output, and 0x40 means yes. Data 0x81 fetches the byte, after
    // which the same question gives 0. The last row gets its own data back with another status.
    for (const Case& c : {Case{'a', 0x01, 640, 0x08, 'a'},
                          {0x80, 0x80, 160, 0x08, 0x40},
                          {0x81, 0x80, 160, 0x08, '!'},
                          {0x80, 0x80, 160, 0x08, 0x00},
                          {0x33, 0x55, 160, 0x04, 0x33}}) {
        board.out(0x0A, {c.data});
        board.out(0x09, {c.control});
        // Stops two jr instructions before the end, when the transfer must still be busy.
        board.mie.run(c.cycles - 24);
        EXPECT_EQ(board.mie.io_read(0x0D), 0x03) << int{c.control};
        board.mie.run(24);
        EXPECT_EQ(board.mie.io_read(0x0D), c.status);
        EXPECT_EQ(board.mie.io_read(0x0B), c.control);
        EXPECT_EQ(board.mie.io_read(0x0C), c.received);
        EXPECT_EQ(board.mie.io_read(0x0D), 0x00);
    }
    // Only the first row sends its data to the device. The commands of the others don't reach it.
    EXPECT_EQ(device.received, "a");
}

// Runs random loops on two boards, with the same random input. Only one board skips idle rounds, but both
// must always be in the same state.
TEST(Mie, SkippingChangesNothing) {
    const Bytes instructions[] = {
        {0xDB, 0x15},        // in a,(15h)
        {0xDB, 0x15},        // listed again, so that it is chosen more often
        {0xDB, 0x10},        // in a,(10h)
        {0xDB, 0x0D},        // in a,(0Dh)
        {0x3A, 0x00, 0x80},  // ld a,(8000h)
        {0x32, 0x01, 0x80},  // ld (8001h),a
        {0xE5, 0xE1},        // push hl; pop hl
        {0x34, 0x35},        // inc (hl); dec (hl)
        {0xCD, 0x3C, 0x00},  // call 3Ch
        {0x04},              // inc b
        {0xE6, 0x01},        // and 1
        {0x28, 0x01, 0x04},  // jr z,$+3; inc b
        {0xED, 0x5F},        // ld a,r
        {0xFB, 0x76},        // ei; halt
        {0xED, 0x44},        // neg
    };
    // The fixed seed makes each failure repeatable, and the messages give the number of the
    // program.
    std::mt19937 random(1);
    const auto any = [&](unsigned count) { return static_cast<uint32_t>(random() % count); };
    uint64_t skipped = 0;
    for (int program = 0; program < 3000; ++program) {
        // ld sp,9000h; ld hl,9100h; im 1. The loop follows.
        Bytes rom = {0x31, 0x00, 0x90, 0x21, 0x00, 0x91, 0xED, 0x56};
        for (unsigned i = any(5); i-- > 0;) {
            const Bytes& instruction = instructions[any(std::size(instructions))];
            rom.insert(rom.end(), instruction.begin(), instruction.end());
        }
        // The size of the ROM so far is the address of this jr, and the loop starts at address 8.
        // An empty loop gives 8 - 8 - 2 = -2, a jump to itself.
        rom.insert(rom.end(), {0x18, static_cast<uint8_t>(8 - rom.size() - 2)});
        // Interrupt mode 1 calls address 0x38. The program takes at most 22 bytes, so resize()
        // only ever fills up with nops.
        rom.resize(0x38);
        // The interrupt handler: inc b; ei; reti. The subroutine at 3Ch: ret.
        rom.insert(rom.end(), {0x04, 0xFB, 0xED, 0x4D, 0xC9});
        MieTestBoard skipping(rom), plain(rom);
        plain.mie.skips_idle_rounds = false;
        const auto both = [&](auto function) {
            function(skipping);
            function(plain);
        };
        both(open_line);
        for (int i = 0; i < 20; ++i) {
            // Drawn once for both boards. Drawing inside the functions below would give each board
            // a different value.
            const auto value = static_cast<uint8_t>(random());
            // Two of the eight choices do nothing, so some runs continue without new input.
            switch (any(8)) {
                case 0: both([&](MieTestBoard& board) { board.mie.receive_byte(value); }); break;
                case 1: both([&](MieTestBoard& board) { board.mie.host_write(0x8000, value & 1); }); break;
                case 2: both([&](MieTestBoard& board) { board.out(0x10, {value, 1}); }); break;
                case 3: both([&](MieTestBoard& board) { board.out(0x70, {value}); }); break;
                case 4: both([&](MieTestBoard& board) { board.out(0x30, {value}); }); break;
                case 5: both([&](MieTestBoard& board) { board.mie.set_host_request(value & 1); }); break;
                default: break;
            }
            const uint32_t cycles = any(3000);
            ASSERT_EQ(skipping.mie.run(cycles), plain.mie.run(cycles)) << program;
            // The states are equal although only one board has skipped cycles, so the count of
            // those can't be part of the state.
            ASSERT_EQ(state_of(skipping.mie), state_of(plain.mie)) << program;
            ASSERT_EQ(skipping.shared, plain.shared) << program;
            ASSERT_EQ(skipping.sent, plain.sent) << program;
        }
        skipped += skipping.mie.skipped_cycles();
        EXPECT_EQ(plain.mie.skipped_cycles(), 0u);
    }
    // A run has about 1500 cycles on average, which makes 90 million in all. At least a third must
    // be skipped, as the comparisons would prove little if skipping hardly ever happened.
    EXPECT_GT(skipped, 3000u * 20 * 1500 / 3);
}

TEST(Mie, GoesOnFromItsState) {
    if (!has_z80_assembler()) GTEST_SKIP() << "binutils-z80 is not installed";
    MieTestBoard board(JvsTerminal::rom());
    board.reply = {Bytes(30, 0x12), 0};
    // Starts the program's transfer directly, with 20 zero bytes as the packet. exchange() would
    // wait until it is over.
    board.shared[0] = 20;
    board.mie.run(16 * cycles_a_byte);  // one byte is being sent, others wait
    const auto state = state_of(board.mie);
    // The shared memory belongs to the board, so it is copied separately from the MIE's state.
    const auto shared = board.shared;
    // From here on, only bytes sent after the saved moment are recorded, and the second board can
    // send no others.
    board.sent.clear();
    board.mie.run(500'000);

    MieTestBoard other(JvsTerminal::rom());
    other.reply = board.reply;
    other.shared = shared;
    ASSERT_TRUE(restore_state(other.mie, state));
    other.mie.run(500'000);
    EXPECT_EQ(other.sent, board.sent);
    EXPECT_EQ(other.shared, board.shared);
    EXPECT_EQ(state_of(other.mie), state_of(board.mie));
}

}  // namespace
}  // namespace ivra
