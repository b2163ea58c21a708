#include "machine/chips/eeprom_93c46/eeprom_93c46.h"

#include <gtest/gtest.h>

#include <numeric>
#include <string>
#include <string_view>

#include "base/bytes.h"
#include "base/state.h"

namespace ivra {
namespace {

constexpr uint32_t write_cycles = 1000;

struct Wires {
    explicit Wires(bool as_words = false) : words(as_words) {
        std::iota(eeprom.bytes.begin(), eeprom.bytes.end(), uint8_t{0});
    }
    void clock(bool data) {
        eeprom.set_pins(true, false, data, words);
        eeprom.set_pins(true, true, data, words);
    }
    void select() { eeprom.set_pins(true, false, false, words); }
    void deselect() { eeprom.set_pins(false, false, false, words); }
    void send(std::string_view bits) {
        for (const char bit : bits)
            if (bit != ' ') clock(bit == '1');
    }
    void command(std::string_view bits) {
        select();
        send(bits);
        deselect();
    }
    unsigned receive(unsigned count) {
        unsigned value = 0;
        while (count-- > 0) {
            clock(false);
            value = value << 1 | eeprom.data_out();
        }
        return value;
    }

    Eeprom93c46 eeprom{write_cycles};
    bool words;
};

TEST(Eeprom93c46, ReadsOnThroughAllCells) {
    Wires bytes;
    bytes.select();
    bytes.send("1 10 1111110");
    EXPECT_FALSE(bytes.eeprom.data_out());
    for (unsigned i = 0; i < 130; ++i) EXPECT_EQ(bytes.receive(8), (126 + i) % 128);

    Wires words(true);
    words.select();
    words.send("1 10 111111");
    EXPECT_EQ(words.receive(16), 0x7E7Fu);
    EXPECT_EQ(words.receive(16), 0x0001u);
}

TEST(Eeprom93c46, WritesOnlyWhatItMay) {
    struct Case {
        bool words;
        std::string_view command;
        uint8_t byte_0, byte_6, byte_7;  // expected contents after the command
    };
    for (const Case& c : {Case{false, "1 01 0000111 10100101", 0x00, 0x06, 0xA5},
                          {false, "1 11 0000111", 0x00, 0x06, 0xFF},
                          {false, "1 00 0100000 01010101", 0x55, 0x55, 0x55},
                          {false, "1 00 1000000", 0xFF, 0xFF, 0xFF},
                          {true, "1 01 000011 00010010 00110100", 0x00, 0x12, 0x34},
                          {true, "1 11 000011", 0x00, 0xFF, 0xFF},
                          {true, "1 00 010000 00010010 00110100", 0x12, 0x12, 0x34}}) {
        Wires wires(c.words);
        const std::string_view enable = c.words ? "1 00 110000" : "1 00 1100000";
        const std::string_view disable = c.words ? "1 00 000000" : "1 00 0000000";
        const auto before = wires.eeprom.bytes;

        wires.command(c.command);
        wires.command(enable);
        wires.command(disable);
        wires.command(c.command);
        wires.select();
        EXPECT_TRUE(wires.eeprom.data_out()) << "no busy time after a refused command";
        wires.deselect();
        EXPECT_EQ(wires.eeprom.bytes, before) << c.command;

        wires.command(enable);
        wires.command(c.command);
        EXPECT_EQ(wires.eeprom.bytes[0], c.byte_0) << c.command;
        EXPECT_EQ(wires.eeprom.bytes[6], c.byte_6) << c.command;
        EXPECT_EQ(wires.eeprom.bytes[7], c.byte_7) << c.command;
    }
}

TEST(Eeprom93c46, TellsWhenItIsReadyAgain) {
    Wires wires;
    wires.command("1 00 1100000");
    wires.command("1 01 0000111 10100101");
    wires.select();
    wires.eeprom.pass(write_cycles - 1);
    EXPECT_FALSE(wires.eeprom.data_out());
    wires.send("1");  // ignored while the chip is busy
    EXPECT_FALSE(wires.eeprom.data_out());
    wires.eeprom.pass(write_cycles);
    EXPECT_TRUE(wires.eeprom.data_out());
    wires.send("1 10 0000111");
    EXPECT_EQ(wires.receive(8), 0xA5u);
}

TEST(Eeprom93c46, GoesOnFromItsState) {
    Wires wires;
    wires.select();
    wires.send("1 10 0000011");
    wires.receive(3);
    const auto state = state_of(wires.eeprom);
    EXPECT_EQ(state.size(), 152u);

    Wires other;
    ASSERT_TRUE(restore_state(other.eeprom, state));
    EXPECT_EQ(other.receive(5), 3u);
    EXPECT_EQ(other.receive(8), 4u);

    auto refused = state;
    refused[140] = 6;  // a phase that doesn't exist
    EXPECT_FALSE(restore_state(other.eeprom, refused));
}

TEST(Eeprom93c66, HasEightTimesTheWords) {
    Eeprom93c66 eeprom{0, {.low_byte_first = true, .write_all_only_clears = true}};
    const auto command = [&](std::string_view bits) {
        eeprom.set_pins(false, false, false, true);
        for (const char bit : bits) {
            eeprom.set_pins(true, false, bit == '1', true);
            eeprom.set_pins(true, true, bit == '1', true);
        }
    };
    const auto word = [&](unsigned number) { return load_le<uint16_t>(&eeprom.bytes[2 * number]); };
    command("10011000000");  // enables writing
    command(
        "10111111110"
        "0001001000110100");  // writes to word 254
    EXPECT_EQ(word(254), 0x1234);
    command(
        "10001000000"
        "1111000011110000");  // writes to all words; this command can only clear bits
    EXPECT_EQ(word(254), 0x1030);
    EXPECT_EQ(word(0), 0xF0F0);

    command("11011111110");
    std::string read;
    for (unsigned i = 0; i < 17; ++i) {
        eeprom.set_pins(true, false, false, true);
        eeprom.set_pins(true, true, false, true);
        read += eeprom.data_out() ? '1' : '0';
    }
    EXPECT_EQ(read,
              "0001000000110000"
              "1");  // the first bit of the next word

    command("10010000000");  // erases all words
    EXPECT_EQ(word(254), 0xFFFF);
}

}  // namespace
}  // namespace ivra
