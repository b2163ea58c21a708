/*
 * Checks how the board's bus turns reads and writes of 1, 2, 4 or 8 bytes into effects on the
 * controls, the EEPROM, the analog converter, the sound latch, the 3D chip and the log. Each test
 * gets a fresh fixture in which one bus joins a cabinet, a 3D chip and RAM. A test changes one
 * side, such as the cabinet's inputs, and looks at the other side, such as the word that a program
 * would read. Time stands still unless a test moves it.
 */
#include <gtest/gtest.h>

#include <algorithm>

#include "base/bytes.h"
#include "base/log.h"
#include "machine/rollext/bus.h"
#include "machine/rollext/rom_images.h"

namespace ivra::rollext {
namespace {

constexpr uint32_t latch = 0x60000000, ports = 0xA0000000;

class RollextBus : public testing::Test {
protected:
    // The order of these members matters: the cabinet, the chip and the bus are built from the
    // ones above them. Tests change `game` after the cabinet was built, and the cabinet must
    // notice.
    Game game;
    Cabinet cabinet{game};
    std::vector<uint8_t> ram = std::vector<uint8_t>(16 << 20);
    D3plus d3plus{texture_sheet(game), ""};
    Trace none{"", ""};
    Bus bus{{.cabinet = cabinet, .d3plus = d3plus, .ram = ram, .picture_trace = none, .sound_trace = none},
            false};
    uint64_t time = 0;

    uint64_t read(uint32_t address, unsigned bytes = 2) { return bus.read(address, bytes, time); }
    void write(uint32_t address, uint64_t value, unsigned bytes = 2) {
        bus.write(address, bytes, value, time);
    }
    // Sends bits to the EEPROM, the highest first. Returns the bits that came back.
    uint16_t send(uint32_t value, unsigned count) {
        uint16_t answer = 0;
        for (unsigned i = count; i-- > 0;) {
            // Bit 9 selects the EEPROM, bit 8 carries the data and bit 10 is the clock. The data
            // is set while the clock is low, then the clock rises, and the answer is read from bit
            // 8.
            const unsigned lines = 0x200 | bit(value, i) << 8;
            write(ports + 2, lines);
            write(ports + 2, lines | 0x400);
            answer = static_cast<uint16_t>(answer << 1 | (read(ports + 2) >> 8 & 1));
        }
        return answer;
    }
    void deselect() { write(ports + 2, 0); }
};

TEST_F(RollextBus, ReadsWhatIsNotThereAsOnes) {
    EXPECT_EQ(read(ports, 8), 0xFFFF'FDFF'FFFF'FFFF) << "the FLEX chips wait for their clocks";
    // Bit 9 of the word at ports + 2 must stay 0 through all these rounds and become 1 after the
    // last, so a count that ends too early fails as well as one that ends too late.
    for (unsigned i = 0; i < 1'977'256; ++i) {
        EXPECT_EQ(read(ports + 2), 0xFDFF);
        write(ports + 2, 0x400);
        write(ports + 2, 0x400);
        write(ports + 2, 0);
        // Without this, one mistake could print millions of failures.
        if (HasFailure()) return;
    }
    EXPECT_EQ(read(ports + 2), 0xFFFF);
}

TEST_F(RollextBus, ReadsControlsAtEverySize) {
    // {0, 5}, {1, 7} and {2, 3} appear below as zeros in bit 5 at ports + 6, bit 7 at ports + 2
    // and bit 3 at ports + 4. {0, 0} has no such effect: that bit follows the coin, and is 1 again
    // at the end.
    game.grounded_ports = {{0, 0}, {0, 5}, {1, 7}, {2, 3}, {3, 5}, {3, 6}};
    CabinetInputs inputs;
    inputs.system = CabinetInputs::system_test;
    inputs.coins[0] = true;
    cabinet.begin_frame(inputs);
    EXPECT_EQ(read(ports, 8), 0xFFF6'FD7F'FFF7'FFDE);
    EXPECT_EQ(read(ports + 4, 4), 0xFFF7FFDE);
    EXPECT_EQ(read(ports + 4, 1), 0xFF);
    EXPECT_EQ(read(ports + 5, 1), 0xF7);
    inputs.coins[0] = false;
    // The coin was there for one frame, but its bit stays 0 for six: that frame and these five.
    for (int frame = 1; frame < 6; ++frame) {
        cabinet.begin_frame(inputs);
        EXPECT_EQ(read(ports + 6), 0xFFDE) << frame;
    }
    cabinet.begin_frame(inputs);
    EXPECT_EQ(read(ports + 6), 0xFFDF);
}

TEST_F(RollextBus, WritesControlsAtEverySize) {
    game.wheel_motor = true;
    struct Case {
        uint32_t address;
        unsigned bytes;
        uint64_t value;
        unsigned outputs;
        int force;
    };
    for (const Case& c : {
             // The cases build on each other, because a write leaves alone what it doesn't reach.
             // The third writes just the high byte at ports + 4, so the outputs stay 0x70.
             Case{ports + 4, 2, 0x01, 0x80, 0},
             {ports + 5, 1, 0x46, 0x70, 0},
             {ports + 4, 1, 0xFF, 0x70, 0},
             {ports + 4, 4, 0x0002'0080, 0x40, 63},
             {ports, 8, 0x0000'0000'0040'007F, 0x10, -63},
             {ports + 6, 2, 0xFF01, 0x10, 0},
         }) {
        write(c.address, c.value, c.bytes);
        EXPECT_EQ(cabinet.outputs()[0], c.outputs) << std::hex << c.address;
        EXPECT_EQ(cabinet.wheel_force(), c.force) << std::hex << c.address;
    }
}

TEST_F(RollextBus, KeepsWordsInItsEeprom) {
    send(0b100'11000000, 11);  // enables writing
    deselect();
    // The start bit and the command 01 come before the address: word 3, which is bytes 6 and 7.
    send(0b101'00000011, 11);
    send(0x1234, 16);
    deselect();
    EXPECT_EQ(bus.eeprom.bytes[6], 0x12);
    EXPECT_EQ(bus.eeprom.bytes[7], 0x34);

    // The EEPROM also becomes ready if the program does nothing but read its state.
    write(ports + 2, 0x200);
    const uint64_t ready = bus.advance(time);
    EXPECT_EQ(ready, C82::clock_hz / 250);
    bus.advance(time = ready - 1);
    EXPECT_EQ(read(ports + 2), 0xFCFF);
    bus.advance(time = ready);
    EXPECT_EQ(read(ports + 2), 0xFDFF);

    deselect();
    std::ranges::generate(bus.eeprom.bytes, [n = 0]() mutable { return static_cast<uint8_t>(n++ / 2); });
    send(0b110'00000101, 11);
    // One command reads on from word to word without a new address. Word 5 gives 0x0505, and word
    // 0 follows word 255.
    for (unsigned word = 5; word < 300; ++word) EXPECT_EQ(send(0, 16), (word & 0xFF) * 0x101u);
}

TEST_F(RollextBus, ConvertsTheAnalogInputsBitByBit) {
    const auto convert = [&] {
        unsigned a = 0, b = 0;
        write(ports + 4, 0x10);
        for (int i = 0; i < 8; ++i) {
            a = a << 1 | (read(ports) >> 4 & 1);
            b = b << 1 | (read(ports) >> 5 & 1);
            write(ports + 4, 0x00);
            write(ports + 4, 0x10);
        }
        write(ports + 4, 0x30);
        return std::pair(a, b);
    };
    game.controls.resize(2);
    game.controls[0].span = Span{0, 255};
    game.controls[1].span = Span{16, 240};
    game.controls[1].channel = 1;
    CabinetInputs inputs;
    inputs.analog = {0xFFFF, 0};
    cabinet.begin_frame(inputs);
    // A conversion returns what was sampled during the one before. So the next one still gives 255
    // and 16, although the inputs have changed by then.
    EXPECT_EQ(convert(), std::pair(0u, 0u)) << "what was there before";
    inputs.analog = {0x8000, 0xFFFF};
    cabinet.begin_frame(inputs);
    EXPECT_EQ(convert(), std::pair(255u, 16u));
    EXPECT_EQ(convert(), std::pair(128u, 240u));
    EXPECT_EQ(read(ports) >> 4 & 3, 3u);
}

TEST_F(RollextBus, LatchesSoundAndGivesThe3dChipMemory) {
    write(latch, 0x0123456789ABCDEF, 8);
    write(latch + 2, 0xCAFE);
    EXPECT_EQ(bus.sound_latch(), (std::array<uint8_t, 8>{0x01, 0x23, 0xCA, 0xFE, 0x89, 0xAB, 0xCD, 0xEF}));

    // These are the last 8 bytes of a memory of 64 KiB, and below, the last byte of one of 512
    // KiB. The read at 0x80010004 further down is past the end of the first.
    write(0x80000000 + 0xFFF8, 0x0123456789ABCDEF, 8);
    write(0x90000000 + 0x7FFFF, 0x42, 1);
    EXPECT_EQ(read(0x8000FFFC, 4), 0x89ABCDEFu);
    EXPECT_EQ(read(0x9007FFFE), 0x0042u);

    for (unsigned i = 0; i < 12; ++i) bus.peripheral_read(0x50FFFFF8, time);
    EXPECT_FALSE(bit(read(ports + 2), 10));
    bus.advance(time += 2048);
    EXPECT_TRUE(bit(read(ports + 2), 10));
    testing::internal::CaptureStderr();
    bus.peripheral_read(0x51000000, time);
    EXPECT_EQ(read(0x80010004, 4), 0u);
    EXPECT_EQ(testing::internal::GetCapturedStderr(),
              "rollext: a peripheral device read at 0x51000000: nothing there yet\n"
              "rollext: a read of the video register at 0x80010004: nothing there yet\n");
}

// The link is missing. The log says so once, however often a program uses it.
TEST_F(RollextBus, TellsOnceWhatIsMissing) {
    constexpr uint32_t link = 0xB0000000;
    const auto ask = [&] {
        testing::internal::CaptureStderr();
        for (unsigned i = 0; i < 1000; ++i) {
            EXPECT_EQ(read(link), 0u);
            write(link + 2, i);
        }
        return testing::internal::GetCapturedStderr();
    };
    log_once_reset(false);
    EXPECT_EQ(ask(),
              "rollext: a read of the link (not emulated yet) at 0xB0000000: nothing there yet\n"
              "rollext: a write to the link (not emulated yet) at 0xB0000002: nothing there yet\n");
    EXPECT_EQ(log_once_take_left_out(), 2 * 999u);
    log_once_reset(true);
    const std::string all = ask();
    EXPECT_EQ(std::ranges::count(all, '\n'), 2000) << "who asks for repeated lines gets them";
    // The setting outlives this test, so it is put back for the tests that follow.
    log_once_reset(false);
}

}  // namespace
}  // namespace ivra::rollext
