#include "machine/hikaru/cabinet/network/link.h"

#include <gtest/gtest.h>

#include "base/bytes.h"
#include "machine/hikaru/cabinet/network/program.h"
#include "machine/hikaru/cabinet/network/seat.h"
#include "machine/link/this_computer.h"

namespace ivra::hikaru {
namespace {

using enum NetStep::Kind;

// --- The previous cabinet's clock

TEST(SenderClock, KeepsTheTimesBetweenFrames) {
    constexpr uint64_t apart = 1'000'000'000'000;  // the difference between the two clocks
    SenderClock clock;
    for (uint64_t start = 0; start < 200'000; start += 1000)
        EXPECT_EQ(clock.begin_of(start, apart + start), apart + start);
    // A late frame does not delay the frames after it.
    EXPECT_EQ(clock.begin_of(200'000, apart + 205'000), apart + 205'000);
    EXPECT_EQ(clock.begin_of(201'000, apart + 201'000), apart + 201'000);

    // Every second frame arrives 700 cycles late. The clock delays the punctual frames by 700 cycles, so that
    // all frames are equally late.
    SenderClock shaky;
    for (uint64_t i = 0; i < 100; ++i) shaky.begin_of(1000 * i, apart + 1000 * i + i % 2 * 700);
    EXPECT_EQ(shaky.begin_of(0, apart), apart + 700);
    EXPECT_EQ(shaky.begin_of(0, apart + 300), apart + 700);
    // Now every second frame arrives 9,000 cycles late. The clock therefore delays the frames that arrive in
    // time, but never by more than longest_delay.
    for (uint64_t i = 0; i < 100; ++i) shaky.begin_of(0, apart + i % 2 * 9000);
    EXPECT_EQ(shaky.begin_of(0, apart), apart + SenderClock::longest_delay);
}

TEST(SenderClock, OddTimesDelayNothing) {
    SenderClock clock;
    for (const uint64_t start : {~0ull, 0ull, 1ull << 63, (1ull << 63) - 1, 5ull}) {
        const uint64_t begin = clock.begin_of(start, 1'000'000);
        EXPECT_GE(begin, 1'000'000u);
        EXPECT_LE(begin, 1'000'000u + SenderClock::longest_delay);
    }
}

// --- Cabinets

void start(NetworkLink& link, const NetSteps& steps) {
    start_net_program(steps, [&](uint32_t offset, uint32_t value) { link.write(offset, 4, value); });
}

NetworkLinkSetup setup(NetBoardMode mode, uint16_t port, const std::string& next) {
    return {.game = "race", .cabinets = 2, .settings = {.board = mode, .port = port, .next = next}};
}

const NetSteps send_abcd = NetSteps{{Write16, 0x80000, 0xABCD}} + net_send(0, 2);
const NetSteps show_next_frame =
    net_receive(0, 1) + NetSteps{{WaitFor, net_received_count, 1}, {Write16, 0x40000, 1}};

TEST(NetworkLink, LoopBringsFramesBackInTheBoardsOwnTime) {
    NetworkLink link(setup(NetBoardMode::Loop, 1, ""));
    ASSERT_TRUE(link.has_board() && !link.is_ring());
    start(link, NetSteps{{Write16, 0x80000, 0xABCD}} + net_receive(1, 1) + net_send(0, 2) +
                    NetSteps{{WaitFor, net_received_count, 1}, {Write16, 0x40000, 1}});
    for (int i = 0; i < 20; ++i) link.pass(6305);
    EXPECT_EQ(link.read(0x100, 4), 0xABCD0000u);
    EXPECT_EQ(link.counters().received, 1u);
}

// Each of the two boards has its own thread and its own clock.
TEST(NetworkLink, RingBringsFramesToTheOtherCabinet) {
    const uint16_t first_port = free_port(), second_port = free_port();
    const auto address = [](uint16_t port) { return "127.0.0.1:" + std::to_string(port); };
    NetworkLink first(setup(NetBoardMode::Ring, first_port, address(second_port)));
    NetworkLink second(setup(NetBoardMode::Ring, second_port, address(first_port)));
    wait_until([&] {
        const LinkStatus status = first.status();
        return status.previous_connected && status.next_connected && second.status().previous_connected;
    });
    EXPECT_EQ(first.status().shared_number, 1) << "both are cabinet 1";
    for (auto* const way : {&first, &second}) {
        NetworkLink& other = way == &first ? second : first;
        start(other, show_next_frame);
        // Waits until the other board's program is running.
        wait_until([&] { return other.read(0x20000 + 2 * net_timer_count, 4) != 0; });
        do {
            start(*way, send_abcd);
            wait_until([&] { return way->read(0x20000 + 2 * net_sent_count, 4) != 0; });
        } while (other.read(0, 4) != 0xABCD0000);
    }
}

TEST(NetworkLink, TellsWhyThereIsNoBoard) {
    const uint16_t port = free_port();
    const Descriptor taken = socket_listen(ReachableFrom::Network, port);
    const NetworkLink no_port(setup(NetBoardMode::Ring, port, ""));
    EXPECT_TRUE(!no_port.has_board() && no_port.status().failed);
    const NetworkLink no_address(setup(NetBoardMode::Loop, port, "x:y:z"));
    EXPECT_TRUE(!no_address.has_board() && !no_address.status().failed);
    EXPECT_FALSE(NetworkLink(setup(NetBoardMode::None, port, "")).has_board());
}

// --- The seat

TEST(LinkSeat, IsWrittenWhereTheGameKeepsIt) {
    std::array<uint8_t, 128> eeprom{};
    std::vector<uint8_t> ram(2048, 0xFF);
    const auto write = [&](const LinkSeat& place, unsigned seat) {
        return write_seat(place, seat, {eeprom, ram});
    };
    const LinkSeat in_eeprom{.in = SeatStore::Mie, .byte = 5, .shift = 4, .bits = 2, .first = 1};
    EXPECT_TRUE(write(in_eeprom, 3));
    EXPECT_EQ(eeprom[5], 0x30);
    EXPECT_EQ(eeprom[69], 0x30);

    LinkSeat in_ram{.in = SeatStore::Backup, .byte = 2, .shift = 6, .bits = 2, .first = 0, .letter = true};
    EXPECT_FALSE(write(in_ram, 2));
    // The settings "abc" with their check word and size, and a copy. The copy's last byte is still missing.
    const uint8_t settings[] = {0xD1, 0x8A, 3, 0, 'a', 'b', 'c', 'a', 'b', 0xFF};
    std::ranges::copy(settings, ram.begin() + 1020);
    EXPECT_FALSE(has_whole_settings(ram));
    ram[1029] = 'c';
    EXPECT_TRUE(has_whole_settings(ram));
    EXPECT_TRUE(write(in_ram, 3));
    EXPECT_EQ(ram[1026], 0xA3);
    EXPECT_EQ(ram[1029], 0xA3);
    EXPECT_TRUE(has_whole_settings(ram));

    const std::vector<uint8_t> before = ram;
    in_ram.byte = 3;
    EXPECT_FALSE(write(in_ram, 1));
    EXPECT_EQ(ram, before);
    ram[1024] = 0;  // the check word is wrong
    in_ram.byte = 0;
    EXPECT_FALSE(write(in_ram, 1));
}

}  // namespace
}  // namespace ivra::hikaru
