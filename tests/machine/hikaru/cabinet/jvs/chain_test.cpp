/*
 * Sends JVS packets to a chain of simulated I/O boards and compares the answers, the boards'
 * outputs and addresses, and the cycles an answer takes. Line holds the cabinet's inputs and a
 * chain whose boards read them. Its send() packs the data and unpacks the answer, while send_raw()
 * shows the bytes as they are on the line. A board answers to node 1 only after F1 has given it
 * that address, so most tests begin with F1.
 */
#include "machine/hikaru/cabinet/jvs/chain.h"

#include <gtest/gtest.h>

#include "base/state.h"
#include "machine/hikaru/cabinet/jvs_packets.h"

namespace ivra::hikaru {
namespace {

struct Line {
    explicit Line(std::initializer_list<const char*> boards) {
        for (const char* name : boards) chain.boards.emplace_back(jvs_model(name), inputs);
    }
    // The boards refer to the inputs of the Line they were made in, so a copy's boards would read
    // the wrong ones.
    Line(const Line&) = delete;

    MieReply send_raw(const Bytes& packet) {
        for (const uint8_t byte : packet) chain.receive(byte);
        return chain.answer();
    }
    Bytes send(uint8_t node, const Bytes& data) { return jvs_data(send_raw(jvs_packet(node, data)).bytes); }

    // Declared before the chain, so that the inputs outlive the boards that read them.
    CabinetInputs inputs;
    JvsChain chain;
};

TEST(JvsChain, AnswersCommands) {
    struct Case {
        const char* what;
        Bytes command;
        Bytes first, second;  // answers of the 837-13551 and the 837-13741
    };
    // An answer is a status, then a report for each command: 1 if it was done, 2 or more if not.
    // Refused coin commands leave the count at 3: taking 5 is too many, and 0x3FFD + 3 would
    // exceed 0x3FFF. After an unknown command the status is 2 and the rest is not run. The
    // 837-13741 leaves out some switch bits, adds the third slot's coins to the second, and runs
    // the bytes of refused outputs as commands.
    const Case cases[] = {
        {"versions", {0x11, 0x12, 0x13}, {1, 1, 0x11, 1, 0x20, 1, 0x10}, {1, 1, 0x11, 1, 0x20, 1, 0x10}},
        {"switches",
         {0x20, 2, 2},
         {1, 1, 0x83, 0x12, 0x34, 0x56, 0x78},
         {1, 1, 0x80, 0x12, 0x30, 0x56, 0x70}},
        {"no switches", {0x20, 0, 1}, {1, 1, 0x83}, {1, 2}},
        {"too many players", {0x20, 3, 2, 0x11}, {1, 2, 1, 0x11}, {1, 2, 1, 0x11}},
        {"too short", {0x11, 0x20, 2}, {1, 1, 0x11, 2}, {1, 1, 0x11, 2}},
        {"analog", {0x22, 2}, {1, 1, 0x80, 0, 0x7E, 0}, {1, 1, 0x80, 0, 0x7E, 0}},
        {"coins", {0x21, 2}, {1, 1, 0, 3, 0, 0}, {1, 1, 0, 3, 0, 0}},
        {"more coins than there are", {0x30, 1, 0, 5, 0x21, 1}, {1, 2, 1, 0, 3}, {1, 2, 1, 0, 3}},
        {"too many coins", {0x35, 1, 0x3F, 0xFD, 0x21, 1}, {1, 2, 1, 0, 3}, {1, 2, 1, 0, 3}},
        {"coins of a third slot", {0x35, 3, 1, 2, 0x21, 2}, {1, 2, 1, 0, 3, 0, 0}, {1, 1, 1, 0, 3, 1, 2}},
        {"outputs", {0x32, 1, 0xFF, 0x11}, {1, 1, 1, 0x11}, {1, 1, 1, 0x11}},
        {"refused outputs",
         {0x32, 4, 0x11, 0x12, 0x13, 0x13},
         {1, 2},
         {1, 2, 1, 0x11, 1, 0x20, 1, 0x10, 1, 0x10}},
        {"unknown", {0x11, 0x40, 0x11}, {2, 1, 0x11}, {2, 1, 0x11}},
    };
    for (const Case& c : cases) {
        for (const bool second : {false, true}) {
            Line line{second ? "837-13741" : "837-13551"};
            line.inputs.system = 0x83;
            line.inputs.switches = {0x1234, 0x5678};
            line.inputs.analog[1] = 0x7EFF;
            for (int i = 0; i < 3; ++i) line.chain.boards[0].add_coin(0);
            line.send(0xFF, {0xF1, 1});
            EXPECT_EQ(line.send(1, c.command), second ? c.second : c.first) << c.what << ' ' << second;
        }
    }
}

TEST(JvsChain, KeepsOutputs) {
    Line line{"837-13551"};
    line.send(0xFF, {0xF1, 1});
    line.send(1, {0x32, 1, 0xFF});
    // This board keeps only the upper six of the eight output bits.
    EXPECT_EQ(line.chain.boards[0].outputs()[0], 0xFC);
    line.send(0xFF, {0xF0, 0xD9});
    EXPECT_EQ(line.chain.boards[0].outputs()[0], 0);
}

TEST(JvsChain, RefusesDamagedPackets) {
    // Status 3 reports a damaged packet. The sum is 0 + 2 + 3 = 5.
    const Bytes damaged = {0xE0, 0x00, 0x02, 0x03, 0x05};
    struct Case {
        const char* what;
        Bytes packet, answer;
        uint32_t cycles;
    };
    // The right sum is 01 + 02 + 10 = 13. Only the packet that is complete but has a wrong sum
    // costs cycles. The last packet is valid, but no board has address 1 yet.
    for (const Case& c : {Case{"nothing", {}, {}, 0},
                          {"only a sync", {0xE0}, damaged, 0},
                          {"too short", {0xE0, 0x01, 0x02, 0x03}, damaged, 0},
                          {"wrong sum", {0xE0, 0x01, 0x02, 0x10, 0x14}, damaged, 1149},
                          {"wrong length", {0xE0, 0x01, 0x03, 0x10, 0x14}, damaged, 0},
                          {"ends within an escape", {0xE0, 0x01, 0x02, 0x10, 0x13, 0xD0}, {}, 0},
                          {"nobody there", {0xE0, 0x01, 0x02, 0x10, 0x13}, {}, 0}}) {
        Line line{"837-13741"};
        const MieReply reply = line.send_raw(c.packet);
        EXPECT_EQ(reply.bytes, c.answer) << c.what;
        EXPECT_EQ(reply.cycles, c.cycles) << c.what;
    }
}

TEST(JvsChain, EscapesBytes) {
    Line line{"837-13551"};
    line.send(0xFF, {0xF1, 1});
    line.inputs.switches[0] = 0xE0D0;
    // The length of 6 counts the bytes before escaping: 1, 1, 0, E0, D0 and the sum. The sum also
    // uses the real values: 06 + 01 + 01 + E0 + D0 = 1B8, of which B8 is sent.
    EXPECT_EQ(line.send_raw({0xE0, 0x01, 0x04, 0x20, 0x01, 0x02, 0x28}).bytes,
              (Bytes{0xE0, 0x00, 0x06, 0x01, 0x01, 0x00, 0xD0, 0xDF, 0xD0, 0xCF, 0xB8}));
    // The sum of this packet is D0, which is sent as D0 CF.
    EXPECT_EQ(line.send_raw({0xE0, 0x01, 0x04, 0x32, 0x01, 0x98, 0xD0, 0xCF}).bytes.size(), 6u);
}

// A program reads as many bytes as the length byte says. If the answer were longer, the program would read
// the remaining bytes as the start of the next answer.
TEST(JvsChain, SendsNoAnswerLongerThanItsLengthByte) {
    Line line{"837-13551"};
    line.send(0xFF, {0xF1, 1});
    // Each report takes 59 bytes. Four of them, the status and the sum make 238, which fits into
    // the length byte. Five would make 297, so there is no answer at all.
    EXPECT_EQ(line.send(1, {0x10, 0x10, 0x10, 0x10}).size(), 1u + 4 * 59);
    EXPECT_EQ(line.send(1, {0x10, 0x10, 0x10, 0x10, 0x10}), Bytes());
}

TEST(JvsChain, SeveralBoardsGetTheirAddressesFromTheEnd) {
    Line line{"837-13551", "837-13741"};
    // Each F1 reaches one board, beginning with the last: it gets 1, and the first board gets 2.
    line.send(0xFF, {0xF1, 1});
    EXPECT_FALSE(line.chain.all_addressed());
    line.send(0xFF, {0xF1, 2});
    EXPECT_TRUE(line.chain.all_addressed());
    EXPECT_EQ(line.chain.boards[0].address, 2);
    EXPECT_EQ(line.chain.boards[1].address, 1);
    EXPECT_EQ(line.send(0xFF, {0x11}), (Bytes{1, 1, 0x11})) << "the second one answers to everybody";
    line.send(0xFF, {0xF0, 0xD9});
    EXPECT_EQ(line.chain.boards[0].address, JvsIoBoard::no_address);
    EXPECT_EQ(line.chain.boards[1].address, JvsIoBoard::no_address);
}

TEST(JvsChain, TellsHowLongTheBoardTakes) {
    Line line{"837-13741"};
    line.send(0xFF, {0xF1, 1});
    // Besides fixed costs for each command and answer, a command byte takes 26 cycles and an
    // answer byte 34. Below, five bytes are sent and 1 + 6 + 5 = 12 come back.
    EXPECT_EQ(line.send_raw(jvs_packet(1, {0x10})).cycles, 1730 + 26 + 34 * 65 + 1061u);
    EXPECT_EQ(line.send_raw(jvs_packet(1, {0x20, 2, 2, 0x21, 2})).cycles,
              1175 + 1159 + 26 * 5 + 34 * 12 + 1061u);
}

}  // namespace
}  // namespace ivra::hikaru
