#include "machine/gaelco3d/link.h"

#include <gtest/gtest.h>

#include "machine/link/this_computer.h"

namespace ivra::gaelco3d {
namespace {

constexpr uint16_t byte_word = 0x100, line_word = 0x200, frame_word = 0x400;

// A LinkPort in a ring with one other cabinet. The test sends and receives the other cabinet's words.
struct LinkedPort {
    LinkedPort() {
        game.name = "race";
        game.link_cabinets = 2;
        const uint16_t own_port = free_port(), other_port = free_port();
        const auto settings = [](uint16_t own, uint16_t next, uint8_t cabinet) {
            return NetLinkSettings{.board = NetBoardMode::Ring,
                                   .port = own,
                                   .next = "127.0.0.1:" + std::to_string(next),
                                   .cabinet = cabinet};
        };
        other = GaelcoLink::open(game, settings(other_port, own_port, 2));
        port.emplace(game, settings(own_port, other_port, 1));
        wait_until([&] { return is_linked(port->status()) && is_linked(other->status()); });
    }
    static bool is_linked(const LinkStatus& status) {
        return status.previous_connected && status.next_connected;
    }

    // Sends the words to the port, followed by a mark. When the mark comes back, the port has received all
    // words.
    void send(std::initializer_list<uint16_t> words) {
        for (const uint16_t word : words) other->send_word(word);
        other->send_word(mark);
        wait_until([&] {
            port->begin_frame();
            while (const auto word = other->take_word())
                if (word->value == mark) return true;
            return false;
        });
    }
    void send_often(uint16_t word) {
        for (int i = 0; i < 100; ++i) other->send_word(word);  // the link can queue 256 words
        send({});
    }
    std::string bytes() {  // reads all bytes in the same way as a program
        std::string text;
        for (;;) {
            port->read_status();
            port->begin_slice();
            if (!port->interrupt()) return text;
            text += static_cast<char>(port->read_data());
        }
    }
    uint16_t next_word() {  // the next word that the port sent
        std::optional<LinkWord> word;
        wait_until([&] { return (word = other->take_word()).has_value(); });
        return word.value_or(LinkWord{}).value;
    }

    // Cabinet 15 sends this word while it holds the line low. The port passes such a word on to the next
    // cabinet, but doesn't show it to the program.
    static constexpr uint16_t mark = 0xF000;
    Game game;
    std::unique_ptr<GaelcoLink> other;
    std::optional<LinkPort> port;
};

constexpr uint16_t from_other(uint16_t word) {
    return 2 << 12 | word;
}

TEST(Gaelco3dLink, SendsBytesItsLineAndFrames) {
    LinkedPort linked;
    LinkPort& port = *linked.port;
    port.write_data(0x5A);
    EXPECT_TRUE(port.interrupt());
    port.hold_line_low(true);
    port.hold_line_low(true);
    port.write_data(0x5B);
    port.hold_line_low(false);
    port.end_frame(0x1FF);
    for (const uint16_t word : {0x135A, 0x1000, 0x115B, 0x1200, 0x14FF}) EXPECT_EQ(linked.next_word(), word);
}

TEST(Gaelco3dLink, GivesTheProgramAByteAfterTheOther) {
    LinkedPort linked;
    LinkPort& port = *linked.port;
    const uint16_t a = from_other(byte_word | line_word | 'a'), b = from_other(byte_word | line_word | 'b');
    linked.send({a});
    port.write_data(0);  // a program that has sent nothing receives nothing
    EXPECT_EQ(port.read_data(), 0);
    EXPECT_EQ(linked.bytes(), "");

    linked.send({a, b});
    port.begin_slice();
    EXPECT_TRUE(port.interrupt());
    EXPECT_EQ(port.read_status() & 1, 0);
    EXPECT_EQ(port.read_data(), 'a');
    port.begin_slice();
    EXPECT_FALSE(port.interrupt()) << "before the program has looked at the status";
    EXPECT_EQ(port.read_status() & 1, 1);
    port.begin_slice();
    EXPECT_EQ(port.read_data(), 'b');

    port.set_loopback(true);
    linked.send({a});
    port.write_data('z');
    EXPECT_EQ(port.read_data(), 'z');
    port.begin_slice();
    EXPECT_FALSE(port.interrupt());
    port.set_loopback(false);
    EXPECT_EQ(linked.bytes(), "a");
}

TEST(Gaelco3dLink, HoldsAMessageUntilItsSenderRaisesTheLine) {
    LinkedPort linked;
    LinkPort& port = *linked.port;
    port.write_data(0);
    port.read_data();
    linked.send({from_other(0), from_other(byte_word | 'a'), from_other(byte_word | 'b')});
    EXPECT_EQ(linked.bytes(), "");
    EXPECT_EQ(port.read_status(), 3);
    linked.send({from_other(byte_word | line_word | 'c')});
    EXPECT_EQ(linked.bytes(), "abc");
    EXPECT_EQ(port.read_status(), 3);
    port.hold_line_low(true);
    EXPECT_EQ(port.read_status(), 1);
}

TEST(Gaelco3dLink, PassesOnWhatOthersSend) {
    LinkedPort linked;
    while (linked.other->take_word()) {
    }
    const uint16_t word = from_other(byte_word | 7);
    for (const uint16_t sent : {uint16_t(0x1105), from_other(frame_word), word})
        linked.other->send_word(sent);
    wait_until([&] {
        linked.port->begin_frame();
        return linked.other->wait_for_word(GaelcoLink::Clock::now());
    });
    EXPECT_EQ(linked.next_word(), word) << "neither its own nor a frame's";
}

// Each cabinet removes its own words from the ring. If cabinet 3 is restarted with another number, nobody
// removes its old words. The other cabinets must not pass them on for ever.
TEST(Gaelco3dLink, AWordThatNobodyTakesOffTheRingEnds) {
    LinkedPort linked;
    const uint16_t lost = 3 << 12 | byte_word | line_word;
    linked.other->send_word(lost);
    unsigned times_seen = 0;
    for (unsigned round = 0; round < 20; ++round) {
        linked.other->send_word(LinkedPort::mark);
        wait_until([&] {
            linked.port->begin_frame();
            while (const auto word = linked.other->take_word()) {
                if (word->value == LinkedPort::mark) return true;
                ++times_seen;
                linked.other->pass_on(*word);
            }
            return false;
        });
    }
    EXPECT_EQ(times_seen, 8u) << "of 15 times, every second one from the port";
}

// A cabinet might keep sending without ever raising its line. The port then keeps only the newest words.
TEST(Gaelco3dLink, KeepsTheNewestOfTooManyWords) {
    LinkedPort linked;
    linked.port->write_data(0);
    linked.port->read_data();
    for (int i = 0; i < 50; ++i) linked.send_often(from_other(byte_word | 'a'));
    linked.send({from_other(byte_word | line_word | 'b')});
    const std::string bytes = linked.bytes();
    EXPECT_EQ(bytes.size(), 4096u);
    EXPECT_TRUE(bytes.ends_with("ab"));
}

// While this cabinet is paused, the other cabinet runs 100 frames and then stops. When this cabinet goes on,
// it must only run a few frames before it waits for the other cabinet. It must not run 100 frames first.
TEST(Gaelco3dLink, WaitsForACabinetThatIsBehind) {
    LinkedPort linked;
    linked.send_often(from_other(frame_word));
    const auto start = GaelcoLink::Clock::now();
    for (int frame = 0; frame < 4; ++frame) {
        linked.port->begin_frame();
        linked.port->end_frame(0);
    }
    EXPECT_GE(GaelcoLink::Clock::now() - start, std::chrono::seconds(2));
}

TEST(Gaelco3dLink, ForgetsWhatACabinetSentBeforeItWasStartedAnew) {
    Game game;
    game.name = "race";
    game.link_cabinets = 2;
    NetLinkSettings settings{.board = NetBoardMode::Ring, .port = free_port(), .next = "127.0.0.1:9"};
    const auto paused = GaelcoLink::open(game, settings);
    ASSERT_TRUE(paused);
    const uint16_t port = std::exchange(settings.port, free_port());
    settings.next = "127.0.0.1:" + std::to_string(port);
    const auto start_neighbour = [&] {
        wait_until([&] { return !paused->status().previous_connected; });
        settings.port = free_port();
        auto neighbour = GaelcoLink::open(game, settings);
        wait_until([&] { return paused->status().previous_connected && neighbour->status().next_connected; });
        return neighbour;
    };
    const auto send_from = [&](const std::unique_ptr<GaelcoLink>& neighbour, uint16_t word) {
        neighbour->send_word(word);
        return paused->wait_for_word(GaelcoLink::Clock::now() + std::chrono::minutes(1));
    };
    ASSERT_TRUE(send_from(start_neighbour(), 0x3101));
    ASSERT_TRUE(send_from(start_neighbour(), 0x4102));
    EXPECT_EQ(paused->take_word().value_or(LinkWord{}).value, 0x4102);
}

TEST(Gaelco3dLink, TellsWhetherItIsThere) {
    Game game;
    game.name = "race";
    const NetLinkSettings settings{
        .board = NetBoardMode::Ring, .port = free_port(), .next = "not:an:address"};
    EXPECT_FALSE(LinkPort(game, settings).status().wanted) << "a game that links nobody";
    game.link_cabinets = 2;
    EXPECT_FALSE(LinkPort(game, {}).status().wanted);
    const LinkStatus failed = LinkPort(game, settings).status();
    EXPECT_TRUE(failed.wanted && failed.failed && !failed.open);
}

}  // namespace
}  // namespace ivra::gaelco3d
