#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <random>
#include <string>
#include <vector>

#include "machine/chips/c82/c82_board.h"

namespace ivra {
namespace {

constexpr uint32_t mp_list = 0x010100FC, pp0_list = 0x010000FC, pp1_list = 0x010010FC, xpt2_list = 0x010100F4;
constexpr uint32_t entries = 0x01010800;
constexpr uint32_t last = 1u << 31, is_short = 1 << 20, device = 1 << 16, exchanged = 1 << 19, down = 1 << 23;
constexpr unsigned done = 26, failed = 28, fault = 14;

using Words = std::array<uint32_t, 16>;

// Returns the address of each byte on one side of a packet, from the first byte to the last. Side 0 is the
// source and side 1 is the destination, unless the option `exchanged` swaps them.
std::vector<uint32_t> addresses(const Words& word, unsigned side) {
    const uint32_t options = word[1], start = word[2 + side];
    const uint32_t step = options & down ? ~0u : 1;
    std::vector<uint32_t> all;
    if (options & is_short) {
        for (uint32_t i = 0; i < (options & 0xFFFF); ++i) all.push_back(start + i * step);
        return all;
    }
    const uint32_t line_sign = options >> (21 + 3 * side) & 1 ? ~0u : 1,
                   block_sign = options >> (22 + 3 * side) & 1 ? ~0u : 1;
    for (uint32_t block = 0; block <= word[6 + side]; ++block) {
        for (uint32_t line = 0; line <= word[4 + side] >> 16; ++line) {
            for (uint32_t byte = 0; byte < (word[4 + side] & 0xFFFF); ++byte)
                all.push_back(start + block * block_sign * word[10 + side] +
                              line * line_sign * word[8 + side] + byte * step);
        }
    }
    return all;
}

// A packet with random lines, blocks and directions, in RAM or in the board's memory. Its source and
// destination often overlap.
Words random_packet(std::mt19937& source) {
    const auto random = [&] { return static_cast<uint32_t>(source()); };
    const auto pick = [&](std::initializer_list<uint32_t> values) {
        return std::data(values)[random() % values.size()];
    };
    const auto place = [&] {
        return pick({0x00000800, 0x00000FF0, 0x00008F80, 0x40008000, 0x40008010}) + random() % 32;
    };
    Words word{0, last | (random() & (exchanged | down | 0x03600303)), place(), place()};
    if (random() % 3 == 0) {
        word[1] = (word[1] & ~0x03600303u) | (random() & 0x02400000) | is_short | random() % 600;
        return word;
    }
    for (const unsigned side : {0, 1}) {
        const uint32_t line = random() % 20;
        word[4 + side] = random() % 4 << 16 | line;
        word[6 + side] = random() % 3;
        word[8 + side] = random() % 40;
        word[10 + side] = random() % 200;
    }
    return word;
}

// All memory that random packets can access.
struct Bytes {
    static constexpr uint32_t blocks[] = {0x00000000, 0x00001000, 0x00008000,
                                          0x00009000, 0x40007000, 0x40008000};
    std::array<std::array<uint8_t, 0x1000>, std::size(blocks)> block;

    uint8_t& operator[](uint32_t address) {
        const auto found = std::ranges::find(blocks, address & ~0xFFFu);
        return block.at(static_cast<size_t>(found - blocks))[address & 0xFFF];
    }
    void copy_from(C82Board& board) {
        for (size_t i = 0; i < block.size(); ++i) std::copy_n(board.at(blocks[i]), 0x1000, block[i].begin());
    }
};

TEST(C82Packets, MoveAsAPlainModelDoes) {
    std::mt19937 random(82);
    C82Board board;
    for (const uint32_t address : Bytes::blocks)
        std::generate_n(board.at(address), 0x1000, [&] { return static_cast<uint8_t>(random()); });
    unsigned moved = 0;
    for (int i = 0; i < 4000; ++i) {
        const Words word = random_packet(random);
        const auto side0 = addresses(word, 0), side1 = addresses(word, 1);
        const auto& from = word[1] & exchanged ? side1 : side0;
        const auto& to = word[1] & exchanged ? side0 : side1;
        const size_t count = std::min(from.size(), to.size());
        const bool possible = side0.size() >= side1.size();
        Bytes expected, actual;
        expected.copy_from(board);
        for (size_t byte = 0; possible && byte < count; ++byte) expected[to[byte]] = expected[from[byte]];

        board.put(mp_list, {entries});
        for (uint32_t n = 0; n < 16; ++n) board.put(entries + 4 * n, {word[n]});
        board.chip.mp().regs.intpen = 0;
        ASSERT_TRUE(board.chip.tc().request(C82::Tc::for_mp, board.chip.time()));
        const uint64_t begin = word[1] & is_short ? 2 : 8;
        const uint64_t cycles = 1 + begin + (side0.size() + 7) / 8 + (side1.size() + 7) / 8;
        if (possible) {
            EXPECT_EQ(board.chip.tc().next_event(), board.chip.time() + cycles);
            moved += count != 0;
        }
        board.run(cycles + 1);
        ASSERT_EQ(board.chip.mp().regs.intpen, 1u << (possible ? done : failed));
        actual.copy_from(board);
        ASSERT_TRUE(actual.block == expected.block) << std::hex << "options " << word[1];
    }
    EXPECT_GT(moved, 1500u);
}

TEST(C82Packets, LeaveTheirEntriesReadyForTheNextTime) {
    struct Case {
        uint32_t options;
        // The entry's options, source and destination after the packet. Before it, the source was 0x40000100
        // and the destination 0x40000200.
        uint32_t after[3];
    };
    // Each packet has 2 blocks of 3 lines of 4 bytes. Lines begin 16 bytes apart, blocks 64 bytes apart.
    for (const Case& c : {
             Case{last, {last, 0x40000100, 0x40000200}},
             {last | 0x101, {last | 0x101, 0x40000100 + 64 + 48, 0x40000200 + 64 + 48}},
             {last | 0x202, {last | 0x202, 0x40000100 + 128, 0x40000200 + 128}},
             {last | 0x303, {last | 0x2400303, 0x40000100 + 128, 0x40000200 + 128}},
             {last | 0x2400303, {last | 0x303, 0x40000100 - 128, 0x40000200 - 128}},
             {last | 0x1600101, {last | 0x1600101, 0x40000100 - 64 - 48, 0x40000200 + 64 - 48}},
             {last | is_short | 0x400000 | 24,
              {last | is_short | 0x400000 | 24, 0x40000100 + 24, 0x40000200}},
             {last | is_short | down | 0x2000000 | 24,
              {last | is_short | down | 0x2000000 | 24, 0x40000100, 0x40000200 - 24}},
         }) {
        C82Board board;
        board.put(mp_list, {entries});
        board.put(entries,
                  {entries + 64, c.options, 0x40000100, 0x40000200, 0x20004, 0x20004, 1, 1, 16, 16, 64, 64});
        board.chip.tc().request(C82::Tc::for_mp, 0);
        board.run(100);
        EXPECT_EQ(board.word(mp_list), entries + 64);
        for (uint32_t i = 0; i < 3; ++i)
            EXPECT_EQ(board.word(entries + 4 + 4 * i), c.after[i]) << std::hex << c.options;
    }
}

TEST(C82Packets, ReachDevicesByDoublewords) {
    struct Case {
        uint32_t options, source, destination;
        std::vector<std::string> log;
    };
    const uint32_t short_one = last | is_short | device;
    for (const Case& c : {
             Case{short_one | 24, 0x50000000, 0, {"take 50000000", "take 50000008", "take 50000010"}},
             {short_one | 8, 0x50000004, 0, {"take 50000000", "take 50000008"}},
             {short_one | down | 9, 0x50000010, 0, {"take 50000010", "take 50000008"}},
             {short_one | 12, 0, 0x50000006, {"give 50000000 c0", "give 50000008 ff", "give 50000010 3"}},
             {short_one | exchanged | 8, 0, 0x50000000, {"take 50000000"}},
             // 2 lines of 10 bytes, which begin 8 bytes apart.
             {last | device, 0x50000000, 0, {"take 50000000", "take 50000008", "take 50000010"}},
         }) {
        C82Board board;
        board.put(mp_list, {entries});
        board.put(entries, {0, c.options, c.source, c.destination, 0x1000A, 0x1000A, 0, 0, 8, 8, 0, 0});
        board.chip.tc().request(C82::Tc::for_mp, 0);
        board.run(100);
        EXPECT_EQ(board.log, c.log) << std::hex << c.options;
        EXPECT_EQ(board.chip.mp().regs.intpen, 1u << done);
    }
}

TEST(C82Packets, RefusedOnesDontKeepOthersWaiting) {
    struct Case {
        std::array<uint32_t, 4> entry;
        uint32_t pending;
        bool queued;
    };
    for (const Case& c : {
             // A packet that resumes a suspended packet.
             Case{{0, last | 1u << 29, 0, 0}, 0, true},
             // A packet that reads VRAM.
             {{0, last | is_short | 1 << 17, 0, 0}, 0, true},
             // A packet with a guide table, which lists addresses.
             {{0, last | 4 << 4, 0, 0}, 0, true},
             // A packet for a device, with two addresses instead of one.
             {{0, last | is_short | device | 8, 0x40000000, 0x40000008}, 0, true},
             // A packet for a device, with an address on the chip.
             {{0, last | is_short | device | 8, 0, 0x100}, 1u << failed, false},
             // A packet with a reserved mode.
             {{0, last | is_short | 1 << 18, 0, 0}, 1u << failed, false},
             // A packet to an address that packets cannot access.
             {{0, last | is_short | 8, 0x40000000, 0x01810000}, 1u << fault, true},
             // A packet from an address that packets cannot access.
             {{0, last | is_short | 8, 0x00002000, 0x40000000}, 1u << fault, true},
         }) {
        C82Board board;
        board.put(mp_list, {entries});
        board.put(entries, {c.entry[0], c.entry[1], c.entry[2], c.entry[3]});
        board.put(pp0_list, {entries + 64});
        board.put(entries + 64, {0, last | is_short | 8, 0x40000000, 0x40000100});
        board.put(0x40000000, {0x12345678});
        board.chip.tc().request(C82::Tc::for_mp, 0);
        board.chip.tc().request(C82::Tc::for_pp0, 0);
        board.run(100);
        EXPECT_EQ(board.chip.mp().regs.intpen, c.pending) << std::hex << c.entry[1];
        EXPECT_EQ(board.chip.tc().queued(C82::Tc::for_mp), c.queued) << std::hex << c.entry[1];
        EXPECT_FALSE(board.chip.tc().queued(C82::Tc::for_pp0));
        EXPECT_EQ(board.word(0x40000100), 0x12345678u);
    }
}

// Each packet writes a different byte to the board, so the log shows the order of the packets. The MP's
// packets write 0 and 10, PP0's packets 20 and 30, and PP1's packets 40 and 50.
TEST(C82Packets, OfTheProcessorsTakeTurns) {
    struct Case {
        uint32_t pktreq;
        std::vector<std::string> order;
    };
    for (const Case& c : {
             Case{0, {"40", "0", "20", "50", "10", "30"}},
             {1 << 4, {"40", "0", "10", "20", "50", "30"}},  // the MP's packets are urgent
         }) {
        C82Board board;
        board.chip.mp().regs.pktreq = c.pktreq;
        uint32_t entry = entries;
        for (const uint32_t list : {mp_list, pp0_list, pp1_list}) {
            board.put(list, {entry});
            board.put(entry, {entry + 16, is_short | 1, list + 3, 0x60000000});
            board.put(entry + 16, {0, last | is_short | 1, list + 3, 0x60000000});
            entry += 32;
        }
        for (const auto who : {C82::Tc::for_pp1, C82::Tc::for_pp0, C82::Tc::for_mp})
            board.chip.tc().request(who, 0);
        board.run(100);
        std::vector<std::string> order;
        for (const std::string& line : board.log) order.push_back(line.substr(line.rfind(' ') + 1));
        EXPECT_EQ(order, c.order);
    }
}

// --- Packets that the board asks for

class ExternalPackets : public testing::Test {
protected:
    static constexpr uint32_t allowed = 1 << 27;  // in CONFIG: the board may ask for packets

    C82Board board;

    ExternalPackets() { board.chip.mp().regs.config |= allowed; }
    void describe(uint32_t options, uint32_t source, uint32_t destination) {
        board.put(xpt2_list, {entries});
        board.put(entries, {entries, options, source, destination, 8, 8, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0});
    }
    void occupy() {  // keeps the TC busy for 130 cycles, with a packet for PP1
        board.put(pp1_list, {entries + 64});
        board.put(entries + 64, {0, last | is_short | 512, 0x40000000, 0x40001000});
        board.chip.tc().request(C82::Tc::for_pp1, board.chip.time());
    }
};

TEST_F(ExternalPackets, WaitOrInterrupt) {
    for (const bool interrupts : {false, true}) {
        describe(interrupts ? last | is_short | 8 : last, 0x40000000, 0x60000000);
        occupy();
        const uint64_t begin = board.chip.time(), arrives = board.chip.tc().next_event();
        board.run(50);
        board.chip.request_xpt(2);
        board.run(30);
        EXPECT_EQ(board.log.size(), interrupts ? 9u : 0u);  // the XPT has begun, and moved 8 bytes
        board.run(arrives - board.chip.time());
        EXPECT_EQ(board.chip.tc().queued(C82::Tc::for_pp1), interrupts);
        board.run(4);
        // An interrupted packet arrives at most 4 cycles late.
        EXPECT_FALSE(board.chip.tc().queued(C82::Tc::for_pp1));
        board.run(100);
        EXPECT_EQ(board.log.size(), 9u);
        EXPECT_EQ(
            board.log[0],
            format_text("xpt2 at %llu", static_cast<unsigned long long>(interrupts ? begin + 50 : arrives)));
        board.log.clear();
    }
}

// The board is told that its XPT has begun, even if the XPT then fails. Otherwise, the board could never
// request another XPT. PP1's packet must arrive in any case.
TEST_F(ExternalPackets, AreAlwaysAcknowledged) {
    struct Case {
        const char* what;
        uint32_t options, source, destination;
        uint32_t faults;
    };
    for (const Case& c : {
             Case{"within the chip", last | is_short | 8, 0x100, 0x200, 0},
             {"refused", last | is_short | 1 << 17, 0x100, 0x200, 0},
             {"impossible", last | is_short | 1 << 18, 0x100, 0x200, 2 << 5},
             {"without memory", last | is_short | 8, 0x40000000, 0x2000, 2 << 5},
         }) {
        describe(c.options, c.source, c.destination);
        for (int again = 0; again < 2; ++again) {
            board.log.clear();
            board.chip.request_xpt(2);
            occupy();
            board.run(200);
            EXPECT_EQ(board.log.size(), 1u) << c.what;
            EXPECT_FALSE(board.chip.tc().queued(C82::Tc::for_pp1)) << c.what;
            EXPECT_EQ(board.chip.tc().read_register(0x0182000C), c.faults) << c.what;
            board.chip.tc().write_register(0x0182000C, ~0u);  // clears the fault, which blocks XPTs
        }
    }
}

TEST_F(ExternalPackets, WaitUntilTheyAreAllowed) {
    describe(last | is_short, 0x40000000, 0x40000000);
    board.chip.mp().regs.config = 0;
    board.chip.request_xpt(2);
    board.run(100);
    EXPECT_TRUE(board.chip.xpt_requested());
    EXPECT_TRUE(board.log.empty());
    board.chip.mp().regs.config = allowed;
    board.run(100);
    EXPECT_FALSE(board.chip.xpt_requested());
    EXPECT_EQ(board.log.size(), 1u);
}

// --- Programs that ask for too much

TEST(C82Packets, NeverKeepAFrameFromEnding) {
    constexpr uint64_t frame = 1'048'800;
    C82Board board;
    board.put(mp_list, {entries});
    // The first packet repeats itself forever. The second packet has 2^63 bytes, in lines all over the
    // address space.
    for (const auto& [options, counts] : {std::pair<uint32_t, uint32_t>{is_short, 0}, {last, 0x7FFFFFFF}}) {
        board.put(entries, {entries, options, 0x40000000, 0x40080000, counts, counts, ~0u, ~0u, 0, 0, 0, 0});
        board.chip.tc().request(C82::Tc::for_mp, board.chip.time());
        board.run(3 * frame);
        EXPECT_TRUE(board.chip.tc().queued(C82::Tc::for_mp));
        board.chip.tc().forget_requests();
    }
    // A packet of three megabytes arrives one megabyte at a time.
    std::fill(board.memory.begin(), board.memory.begin() + 0x1000, 1);
    board.put(entries, {0, last, 0x40000000, 0x40001000, 0xFF1000, 0xFF1000, 2, 2, 0, 0x800, 0, 0});
    board.chip.tc().request(C82::Tc::for_mp, board.chip.time());
    board.run(3 * (1 << 18));
    EXPECT_EQ(board.memory[0x1000], 1);
    EXPECT_TRUE(board.chip.tc().queued(C82::Tc::for_mp));
    board.run(10);
    EXPECT_FALSE(board.chip.tc().queued(C82::Tc::for_mp));
}

}  // namespace
}  // namespace ivra
