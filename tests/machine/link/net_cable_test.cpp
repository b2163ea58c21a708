/*
 * Tests the network cable between cabinets with real sockets on this computer. Most tests open a
 * NetCable whose next cabinet is itself, so that sent frames come back to an Inbox, which collects
 * them under a lock until the test asks for them. A Caller plays the previous cabinet and sends
 * raw bytes, built by hello() and frame_header(), which can also be wrong on purpose. Time limits
 * mostly follow a test clock that moves only on request, while wait_until() waits for the cable to
 * react. The last test sends words through a GaelcoLink on top of such a cable.
 */
#include "machine/link/net_cable.h"

#include <gtest/gtest.h>

#include <condition_variable>

#include "base/bytes.h"
#include "base/log.h"
#include "machine/link/gaelco_link.h"
#include "machine/link/this_computer.h"

namespace ivra {
namespace {

using Bytes = std::vector<uint8_t>;

// A clock that only moves when a test calls pass_two_seconds().
std::atomic<LinkTime> time_now{LinkTime(std::chrono::hours(1))};
// All cables with this clock share one time, which is never set back, not even between tests. Only
// differences of time matter.
LinkTime test_clock() {
    return time_now;
}
void pass_two_seconds() {
    time_now = time_now.load() + std::chrono::seconds(2);
}

// Collects what arrives, so that tests can wait for it.
class Inbox : public NetArrivals {
public:
    void begin_connection() override { note({}, true); }
    void arrive(NetFrame frame) override { note(std::move(frame), false); }

    // Returns everything collected so far, which can be more than `count`, and empties the inbox.
    // The next call therefore waits for new frames.
    std::vector<NetFrame> wait_for_frames(size_t count) {
        wait([&] { return frames_.size() >= count; });
        return std::exchange(frames_, {});
    }
    // `count` is the total since the inbox was made, not the number of new connections. That is
    // why the tests pass growing numbers.
    void wait_for_connections(int count) {
        wait([&] { return connections_ >= count; });
    }

private:
    void note(NetFrame frame, bool connection) {
        const std::lock_guard hold(lock_);
        connections_ += connection;
        if (!connection) frames_.push_back(std::move(frame));
        changed_.notify_all();
    }
    // The condition is checked before waiting, so an arrival that came earlier is not missed.
    // After two minutes the assertion fails, but it only leaves this function: the caller goes on,
    // perhaps with fewer frames than it asked for.
    void wait(const std::function<bool()>& ready) {
        std::unique_lock hold(lock_);
        ASSERT_TRUE(changed_.wait_for(hold, std::chrono::minutes(2), ready));
    }

    std::mutex lock_;
    std::condition_variable changed_;
    std::vector<NetFrame> frames_;
    int connections_ = 0;
};

// A previous cabinet that sends whatever bytes a test wants.
class Caller {
public:
    // Tries again if the system refuses the connection because too many others wait to be accepted.
    explicit Caller(uint16_t port) {
        wait_until([&] {
            socket_ = socket_connect("127.0.0.1", port, stop_);
            return static_cast<bool>(socket_);
        });
    }

    bool say(const Bytes& bytes) { return socket_send_all(socket_, bytes, stop_); }
    // A closed connection counts as readable too, so the wait ends in both cases, and a receive
    // that yields nothing means that the cable hung up. Each call takes at most one byte, so tests
    // repeat it until any answer is used up.
    bool is_hung_up() {
        Bytes answer(1);
        sockets_wait_readable({&socket_});
        return !socket_receive(socket_, answer);
    }

private:
    // Never set here, so nothing cancels a caller's connecting or sending.
    std::atomic<bool> stop_ = false;
    Descriptor socket_;
};

Bytes joined(Bytes first, const Bytes& second) {
    first.insert(first.end(), second.begin(), second.end());
    return first;
}

// The message has 44 bytes: the tag, the length 36, and the 36 bytes it counts. The name is filled
// up with zeros to byte 39, which leaves it 31 bytes. Then come one byte for the cabinet's number
// and four for the version.
Bytes hello(const std::string& game, uint8_t version = 2, uint8_t cabinet = 0) {
    Bytes bytes{'H', 'E', 'L', 'O', 36, 0, 0, 0};
    bytes.insert(bytes.end(), game.begin(), game.end());
    bytes.resize(39);
    return joined(bytes, {cabinet, version, 0, 0, 0});
}

// The length counts what follows the first eight bytes: 4 bytes for the duration, 8 for the start,
// and then the frame's data. So 12 means a frame without data. It starts at 7 and lasts 5, which
// makes its end 12.
Bytes frame_header(uint32_t length) {
    Bytes bytes{'F', 'R', 'A', 'M', 0, 0, 0, 0, 5, 0, 0, 0, 7, 0, 0, 0, 0, 0, 0, 0};
    store_le<uint32_t>(&bytes[4], length);
    return bytes;
}

// Also counts a `part` that is the beginning of a longer line. Where that matters, the tests
// include the line's end.
int count(const std::string& text, const std::string& part) {
    int times = 0;
    for (size_t at = 0; (at = text.find(part, at)) != text.npos; ++at) ++times;
    return times;
}

// The cable's next cabinet is its own port, so it receives what it sends. The inbox is declared
// before the cable because the cable uses it, and so it also outlives the cable.
class Cable : public testing::Test {
protected:
    const uint16_t port = free_port();
    Inbox inbox;
    std::unique_ptr<NetCable> cable = NetCable::open(
        inbox,
        {.game = "race", .cabinet = 1, .port = port, .next = {"127.0.0.1", port}, .clock = test_clock});

    // Waits for both ends: the status covers the outgoing one, the inbox the incoming one. This
    // uses up the first connection, so later ones count from 2.
    void wait_for_link() {
        wait_until([&] { return cable->status().next_connected; });
        inbox.wait_for_connections(1);
    }
};

TEST_F(Cable, FramesArriveAsTheyWereSent) {
    wait_for_link();
    // Covers a frame without data, times that don't fit in 32 bits, and the largest frame, which
    // ends when it starts.
    const std::vector<NetFrame> sent = {{{}, 1, 17},
                                        {{1, 2, 3}, uint64_t{1} << 40, (uint64_t{1} << 40) + 40},
                                        {Bytes(NetFrame::most_bytes, 9), 5, 5}};
    for (const NetFrame& frame : sent) cable->send(frame);
    const auto arrived = inbox.wait_for_frames(sent.size());
    ASSERT_EQ(arrived.size(), sent.size());
    for (size_t i = 0; i < sent.size(); ++i) {
        EXPECT_EQ(arrived[i].bytes, sent[i].bytes);
        EXPECT_EQ(arrived[i].start, sent[i].start);
        EXPECT_EQ(arrived[i].end, sent[i].end);
    }
}

TEST_F(Cable, CabinetThatStallsHoldsUpNobody) {
    wait_for_link();
    std::vector<std::unique_ptr<Caller>> stalled;
    for (int i = 0; i < 20; ++i) {
        stalled.push_back(std::make_unique<Caller>(port));
        EXPECT_TRUE(stalled.back()->say({'H', 'E'}));
    }
    cable->send({{1}});
    EXPECT_EQ(inbox.wait_for_frames(1).size(), 1u);  // the stalled connections don't affect the linked one

    Caller other(port);
    // A complete hello replaces the cable's link to itself, which makes this the second
    // connection. The stalled callers never get that far and are not counted.
    EXPECT_TRUE(other.say(joined(hello("race"), frame_header(12))));
    inbox.wait_for_connections(2);
    const auto frames = inbox.wait_for_frames(1);
    ASSERT_EQ(frames.size(), 1u);
    EXPECT_EQ(frames[0].start, 7u);
    EXPECT_EQ(frames[0].end, 12u);

    Caller newest(port);  // connects while `other` is in the middle of a frame
    // Announces 88 bytes of data that never come. The newer cabinet must still be able to take
    // over.
    EXPECT_TRUE(other.say(frame_header(100)));
    EXPECT_TRUE(newest.say(hello("race")));
    inbox.wait_for_connections(3);
    EXPECT_TRUE(newest.say(frame_header(12)));
    EXPECT_EQ(inbox.wait_for_frames(1).size(), 1u);
    wait_until([&] { return other.is_hung_up(); });
    // The stalled callers are only sent away once the time for their hello is over.
    pass_two_seconds();
    for (const auto& caller : stalled) wait_until([&] { return caller->is_hung_up(); });
}

TEST_F(Cable, StrangersAreSentAway) {
    wait_for_link();
    // "races" checks that the whole name is compared, not just its beginning. The wrong version
    // comes with the right name, so it must not be reported as another game.
    const struct {
        const char* what;
        Bytes bytes;
        bool is_another_game;
    } cases[] = {
        {"another cable", hello("race", 1), false},
        {"another game", hello("races"), true},
        {"a name with commands", hello("\x1B[2Jrace"), true},
        {"another protocol", {'G', 'E', 'T', ' ', '/', ' ', 'H', 'T'}, false},
        {"a frame first", frame_header(12), false},
    };
    log_once_reset(false);
    testing::internal::CaptureStderr();
    for (const auto& [what, bytes, is_another_game] : cases) {
        Caller stranger(port);
        EXPECT_TRUE(stranger.say(bytes));
        // The clock stands still here, so these callers are sent away for what they said and not
        // for being late.
        wait_until([&] { return stranger.is_hung_up(); });
        EXPECT_EQ(cable->status().previous_runs_another_game, is_another_game) << what;
        // The status remembers the other game only for a while.
        pass_two_seconds();
        EXPECT_FALSE(cable->status().previous_runs_another_game) << what;
    }
    const std::string told = testing::internal::GetCapturedStderr();
    EXPECT_NE(told.find("the previous cabinet runs race (cable 1), this one race (cable 2)\n"), told.npos);
    // The escape character is replaced, so that a name from the network cannot control the
    // terminal.
    EXPECT_NE(told.find("runs ?[2Jrace (cable 2)"), told.npos);
    // The cable's own link has survived all of these callers.
    cable->send({{1}});
    EXPECT_EQ(inbox.wait_for_frames(1).size(), 1u);
}

// A name that is too long is cut, so the cabinet's number keeps its place behind it.
TEST(CableMessages, HelloEndsItsNameWithTheCabinetsNumber) {
    const Bytes message = hello(std::string(Hello::longest_name, 'r'), 2, 3);
    EXPECT_EQ(hello_message({.game = std::string(40, 'r'), .cabinet = 3}), message);
}

// Two cabinets with the same number can still be linked. Each time they connect, the log says that they have
// the same number. Older versions of Ivra send 0 instead of a number.
TEST_F(Cable, PreviousCabinetOfTheSameNumberIsToldEachTime) {
    // The cable notices that it is linked to itself and is then no longer open. Its own number
    // must not count as a shared one.
    wait_until([&] { return !cable->status().open; });
    EXPECT_EQ(cable->status().shared_number, 0) << "it is this cabinet itself";
    testing::internal::CaptureStdout();
    for (const uint8_t number : {1, 2, 1, 0}) {
        SCOPED_TRACE(number);
        Caller previous(port);
        EXPECT_TRUE(previous.say(joined(hello("race", 2, number), frame_header(12))));
        EXPECT_EQ(inbox.wait_for_frames(1).size(), 1u);
        wait_until([&] {
            const LinkStatus status = cable->status();
            return status.previous_connected && status.shared_number == (number == 1 ? 1 : 0);
        });
        // Keeps these connections far enough apart that they don't count as cabinets pushing each
        // other out.
        pass_two_seconds();
    }
    // The last caller is closed at the end of the loop. Its departure is awaited before the log is
    // read.
    wait_until([&] { return !cable->status().previous_connected; });
    const std::string told = testing::internal::GetCapturedStdout();
    EXPECT_EQ(count(told, "the previous cabinet is linked, but has the same number as this one\n"), 2);
    // The line's end keeps the longer message about the same number out of this count. The numbers
    // 2 and 0 give these two lines, and the two callers with number 1 give the others.
    EXPECT_EQ(count(told, "the previous cabinet is linked\n"), 2);
}

// While two cabinets keep replacing each other's connection, the status says so. The log says it only once.
TEST_F(Cable, CabinetsThatPushEachOtherOutAreToldOnce) {
    wait_for_link();
    testing::internal::CaptureStdout();
    testing::internal::CaptureStderr();
    std::optional<Caller> callers[2];
    for (int i = 0; i < 6; ++i) {
        // emplace() closes the caller that was in this place and connects a new one. The link to
        // itself was connection 1, so caller i is connection i + 2. The status reports a contest
        // from the third caller on.
        callers[i % 2].emplace(port);
        EXPECT_TRUE(callers[i % 2]->say(hello("race")));
        inbox.wait_for_connections(i + 2);
        wait_until([&] { return cable->status().previous_is_contested == (i >= 2); });
    }
    // The last caller, callers[1], stays connected. Once nobody has replaced it for two seconds,
    // the contest is over.
    pass_two_seconds();
    wait_until([&] { return !cable->status().previous_is_contested; });
    EXPECT_TRUE(cable->status().previous_connected);
    callers[1].reset();
    wait_until([&] { return !cable->status().previous_connected; });
    const std::string told = testing::internal::GetCapturedStdout();
    EXPECT_EQ(count(testing::internal::GetCapturedStderr(), "push each other out"), 1);
    // Six callers connected, but the log mentions only one link and one departure.
    EXPECT_EQ(count(told, "the previous cabinet is linked"), 1);
    EXPECT_EQ(count(told, "the previous cabinet is gone"), 1);
}

TEST_F(Cable, WrongLengthsEndTheConnection) {
    // 0 and 11 are too short for the 12 bytes of times. 0x1000D would be 65,537 bytes of data
    // after them. The hello is valid, so only the length can end the connection.
    for (const uint32_t length : {0u, 11u, 0x1000Du, 0xFFFFFFFFu}) {
        Caller caller(port);
        EXPECT_TRUE(caller.say(joined(hello("race"), frame_header(length))));
        wait_until([&] { return caller.is_hung_up(); });
    }
}

TEST(Ring, EndWaitsForNobody) {
    Inbox inbox;
    const uint16_t port = free_port();
    // The system completes connections to a listening socket even though nobody accepts them here.
    const Descriptor silent = socket_listen(ReachableFrom::ThisComputer, port);
    const HostPort cases[] = {{"127.0.0.1", port},  // accepts every connection and never reads
                              {"a.name.that.takes.long.invalid", 1}};
    for (const HostPort& next : cases) {
        auto cable = NetCable::open(inbox, {.game = "race", .port = free_port(), .next = next});
        ASSERT_TRUE(cable);
        if (next.port == port) wait_until([&] { return cable->status().next_connected; });
        // Far more than the socket's buffers hold, so the cable still has unsent frames when it is
        // closed.
        for (int i = 0; i < 300; ++i) cable->send({Bytes(NetFrame::most_bytes)});
        // Only the closing is timed. It must not wait for the reader that never reads or for the
        // name that is still being looked up.
        const auto start = std::chrono::steady_clock::now();
        cable.reset();
        EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(4));
    }
}

// Cabinets find each other no matter which one starts first. They also find each other after a restart.
TEST(Ring, CabinetComesBack) {
    const uint16_t ports[] = {free_port(), free_port()};
    Inbox inboxes[2];
    // Each cabinet's next one is the other, so the two form a ring. A reopened cabinet gets the
    // same port and the same inbox, whose connection count goes on.
    const auto open = [&](int i) {
        return NetCable::open(inboxes[i], {.game = "race",
                                           .cabinets = 2,
                                           .port = ports[i],
                                           .next = {"localhost", ports[1 - i]},
                                           .clock = test_clock});
    };
    testing::internal::CaptureStdout();
    auto first = open(0), second = open(1);
    ASSERT_TRUE(first && second);
    EXPECT_FALSE(open(0));  // the port is taken
    for (int times = 1; times <= 2; ++times) {
        wait_until([&] { return first->status().next_connected && second->status().next_connected; });
        inboxes[0].wait_for_connections(times);
        inboxes[1].wait_for_connections(times);
        EXPECT_TRUE(first->status().open && second->status().open);
        second->send({{2}});
        EXPECT_EQ(inboxes[0].wait_for_frames(1)[0].bytes, Bytes{2});
        pass_two_seconds();
        second.reset();
        // `first` has to notice the loss in both directions before it sends, or the frame might
        // still go out.
        wait_until([&] { return !first->status().next_connected && !first->status().previous_connected; });
        first->send({{1}});  // lost
        second = open(1);
        ASSERT_TRUE(second);
    }
    first.reset();
    const std::string told = testing::internal::GetCapturedStdout();
    // Only `first` has this port as its next cabinet, so these lines come from it.
    EXPECT_EQ(count(told, "linked to the next cabinet at localhost:" + std::to_string(ports[1])), 2);
    EXPECT_EQ(count(told, "the next cabinet is gone"), 2);
    EXPECT_EQ(count(told, "the previous cabinet is gone"), 2);
}

// A cabinet notices when it is linked to itself, whichever of its names or addresses is used. Another cabinet
// can still connect.
TEST(Ring, CabinetThatIsItsOwnNextOneIsLoopedBack) {
    for (const char* address : {"127.0.0.1", "localhost", "127.0.1.1"}) {
        SCOPED_TRACE(address);
        Inbox inbox;
        const uint16_t port = free_port();
        const auto cable = NetCable::open(inbox, {.game = "race", .port = port, .next = {address, port}});
        ASSERT_TRUE(cable);
        wait_until([&] { return !cable->status().open; });
        // A link to itself doesn't count as a previous cabinet.
        EXPECT_FALSE(cable->status().previous_connected);

        std::optional<Caller> neighbour(port);
        EXPECT_TRUE(neighbour->say(hello("race")));
        wait_until([&] { return cable->status().previous_connected; });
        cable->send({{1}});  // comes back here, but is ignored while the neighbour is connected
        EXPECT_TRUE(neighbour->say(frame_header(12)));
        EXPECT_EQ(inbox.wait_for_frames(1)[0].start, 7u);
        EXPECT_FALSE(cable->status().open);

        neighbour.reset();
        // The third connection is the cable's link to itself again, after its first one and the
        // neighbour.
        inbox.wait_for_connections(3);
        cable->send({{2}});
        wait_until([&] { return inbox.wait_for_frames(1).back().bytes == Bytes{2}; });
    }
}

// The next cabinet closes the connection if it runs another game, or if a third cabinet connects to it.
TEST(Ring, NextCabinetThatHangsUpIsWaitedFor) {
    Inbox inbox;
    const uint16_t port = free_port();
    const Descriptor next = socket_listen(ReachableFrom::ThisComputer, port);
    testing::internal::CaptureStdout();
    auto cable = NetCable::open(
        inbox, {.game = "race", .port = free_port(), .next = {"127.0.0.1", port}, .clock = test_clock});
    ASSERT_TRUE(cable);
    // The accepted connection is a temporary object and closes at once. Three accepted connections
    // show that the cable keeps trying.
    for (int times = 0; times < 3; ++times) wait_until([&] { return bool{socket_accept(next)}; });
    cable.reset();
    const std::string told = testing::internal::GetCapturedStdout();
    // Links that end immediately are not reported, so retrying doesn't fill the log.
    EXPECT_EQ(count(told, "waiting for the next cabinet"), 1);
    EXPECT_EQ(count(told, "linked to the next") + count(told, "is gone"), 0);
}

TEST(Ring, PortIsOpenToTheNetworkOnlyWhereItHasToBe) {
    // The setup's own port is left at its default. If two cabinets are linked through this
    // computer, the next one is also the previous one, so nobody outside needs the port. With
    // three, the previous one may be another computer.
    const std::tuple<HostPort, uint32_t, ReachableFrom> cases[] = {
        {{"127.0.0.1", 13404}, 4, ReachableFrom::ThisComputer},  // the cabinet is linked to itself
        {{"localhost", 13405}, 2, ReachableFrom::ThisComputer},
        {{"127.0.1.1", 13405}, 2, ReachableFrom::Network},  // some computers' names resolve to this address
        {{"127.0.0.1", 13405}, 3, ReachableFrom::Network},
        {{"192.168.0.127", 13404}, 2, ReachableFrom::Network},
    };
    for (const auto& [next, cabinets, reach] : cases)
        EXPECT_EQ((CableSetup{.game = "", .cabinets = cabinets, .next = next}.reachable_from()), reach);
}

TEST(GaelcoWords, ArriveInOrderAndDoNotPileUp) {
    Game game;
    game.name = "race";
    NetLinkSettings settings;
    settings.next = "no:address";
    EXPECT_FALSE(GaelcoLink::open(game, settings));
    settings.next = "";
    settings.port = free_port();
    const auto link = GaelcoLink::open(game, settings);
    ASSERT_TRUE(link);
    wait_until([&] { return link->status().next_connected; });
    // Nothing has been sent yet, so there is no word, and the call returns without waiting.
    EXPECT_FALSE(link->take_word());
    link->send_word(0x1234);
    std::optional<LinkWord> word;
    wait_until([&] { return (word = link->take_word()).has_value(); });
    EXPECT_EQ(word->value, 0x1234);

    Caller caller(settings.port);
    // 10,001 bytes are 5,000 words of two bytes and one odd byte. With the odd byte at size - 1,
    // the last word starts at size - 3 and the one before it at size - 5.
    Bytes words = joined(joined(hello("race", 2, 1), frame_header(12 + 10'001)), Bytes(10'001));
    words[words.size() - 5] = 1;  // the second-to-last word; the odd byte at the end is ignored
    EXPECT_TRUE(caller.say(words));
    wait_until([&] { return (word = link->take_word()).has_value(); });
    int count = 1, last = 0;
    while ((word = link->take_word())) {
        ++count;
        if (word->value != 0) last = count;
    }
    // Only 4,096 of the 5,000 words are kept. The marked word was number 4,999 and is now number
    // 4,095, so the 904 oldest words were dropped and not the newest.
    EXPECT_EQ(count, 4096);
    EXPECT_EQ(last, 4095);
    wait_until([&] { return link->status().shared_number == 1; });
}

}  // namespace
}  // namespace ivra
