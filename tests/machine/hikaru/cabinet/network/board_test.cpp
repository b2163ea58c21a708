#include "machine/hikaru/cabinet/network/board.h"

#include <gtest/gtest.h>

#include <random>

#include "machine/hikaru/cabinet/network/program.h"

namespace ivra::hikaru {
namespace {

using enum NetStep::Kind;
using Bytes = std::vector<uint8_t>;

constexpr uint32_t mailbox_a = 0x10110, mailbox_b = 0x10114;

// A network board with a list of the frames that it has sent.
struct Machine : NetLink {
    explicit Machine(const NetSteps& steps, bool skips = true) : board(skips) {
        board.link = this;
        start(steps);
    }
    void start(const NetSteps& steps) {
        start_net_program(steps,
                          [&](uint32_t offset, uint32_t value) { board.window_write(offset, 4, value); });
    }
    void send(NetFrame frame) override { sent.push_back(std::move(frame)); }
    // Delivers a frame that ends now. The board receives it `delay` cycles later.
    void deliver(const Bytes& bytes, uint64_t delay = 0) { board.deliver({bytes, 0, board.time()}, delay); }
    void run(uint64_t time) { board.run(board.time() + time); }
    uint32_t ram(uint32_t address) const { return board.window_read(0x20000 + 2 * address, 4); }

    NetBoard837_13404 board;
    std::vector<NetFrame> sent;
};

// Long enough for any of the short programs below.
constexpr uint64_t soon = 5000;

TEST(NetworkBoard, SendsFromItsBank) {
    Machine machine(NetSteps{{Write16, 0x8FFFE, 0x0102}, {Write16, 0x80000, 0x0304}} +
                    net_send(0xFFFE, 0x104));
    machine.run(soon);
    ASSERT_EQ(machine.sent.size(), 1u);
    const NetFrame& frame = machine.sent[0];
    ASSERT_EQ(frame.bytes.size(), 0x104u);
    EXPECT_EQ((Bytes{frame.bytes.begin(), frame.bytes.begin() + 5}), (Bytes{1, 2, 3, 4, 0}));
    EXPECT_EQ(frame.end - frame.start, 8 * 0x104 + 16u);
    EXPECT_EQ(machine.ram(net_sent_count), 1u);

    Machine unready({{Write8, 0xC0047, 1}, {Write8, 0xC001B, 0}, {Write8, 0xC001D, 0x8C}});
    unready.run(soon);
    EXPECT_TRUE(unready.sent.empty());
}

TEST(NetworkBoard, TellsWhenAFrameHasLeft) {
    Machine machine(net_send(0, 1000));
    while (machine.sent.empty()) machine.run(1);
    machine.board.run(machine.sent[0].end - 1);
    EXPECT_EQ(machine.ram(net_sent_count), 0u);
    machine.run(200);
    EXPECT_EQ(machine.ram(net_sent_count), 1u);
}

TEST(NetworkBoard, TakesFramesWhenItIsReady) {
    Bytes frame(600);
    for (size_t i = 0; i < frame.size(); ++i) frame[i] = static_cast<uint8_t>(i);
    // After receiving a frame, the program swaps the banks, so that the SH-4s can read the frame.
    Machine machine(net_receive(0xFF, 2) + NetSteps{{WaitFor, net_received_count, 1}, {Write16, 0x40000, 1}});
    machine.run(soon);
    machine.deliver(frame, 100);
    machine.deliver({1}, 50);  // does not overtake the first frame
    machine.run(90);
    EXPECT_EQ(machine.board.counters().received, 0u);
    machine.run(soon);
    EXPECT_EQ(machine.board.counters().received, 1u);
    EXPECT_EQ(machine.board.counters().waited, 1u);
    EXPECT_EQ(machine.board.window_read(0xFF00, 4), 0x00010203u);
    EXPECT_EQ(machine.board.window_read(0x00FC, 4), 0xFCFDFEFFu);  // wraps at the bank's end
    EXPECT_EQ(machine.board.window_read(0x0100, 4), 0u);           // beyond the limit
}

TEST(NetworkBoard, FramesWaitForAMillisecond) {
    Machine machine(NetSteps{{WaitFor, 0xC0088, 1}} + net_receive(0, 1) +
                    NetSteps{{WaitFor, net_received_count, 1}, {Write16, 0x40000, 1}});
    machine.run(soon);
    machine.deliver({1});
    machine.run(2000);
    machine.deliver({2});
    machine.run(9000);
    machine.deliver({3});
    machine.board.window_write(mailbox_a, 4, 1);
    machine.run(soon);
    EXPECT_EQ(machine.board.window_read(0, 4), 0x02000000u);
    EXPECT_EQ(machine.board.counters().lost_waiting, 1u);
    machine.run(20'000);
    EXPECT_EQ(machine.board.counters().lost_waiting, 2u);  // the program never asked for the third frame

    machine.board.window_write(0x10180, 4, 0);
    machine.deliver({4});
    machine.run(1);
    EXPECT_EQ(machine.board.counters().lost_in_reset, 1u);
}

TEST(NetworkBoard, TimerFiresOnceAPeriod) {
    struct Case {
        NetSteps steps;
        uint64_t time;
        uint32_t count;  // the number of timer interrupts; the first comes at the start
    };
    // A restart begins a new period. It also causes an interrupt at once, unless the timer has already fired
    // since the last restart.
    const NetStep restart{Write16, 0x400E0, 0}, delay_100{Write16, 0x400C0, 100};
    const Case cases[] = {
        {{}, 0x28000 - 1, 1},
        {{}, 0x28000 + soon, 2},
        {{}, 10 * 0x28000 + soon, 11},
        {{delay_100}, soon, 2},
        {{delay_100}, 0x28000 + 499, 2},
        {{delay_100}, 0x28000 + soon, 3},
        {{{Write16, 0x400C0, 0x7000}}, 0x7000 * 5 - 1, 1},
        {{{Write16, 0x400C0, 0x7000}}, 0x7000 * 5 + soon, 2},
        {{restart}, soon, 2},
        {{delay_100, restart}, soon, 3},
        {{{WaitFor, net_timer_count, 2}, restart}, 0x28000 + soon, 2},
    };
    for (const Case& c : cases) {
        Machine machine(c.steps);
        machine.run(c.time);
        EXPECT_EQ(machine.ram(net_timer_count), c.count) << &c - cases;
    }
}

TEST(NetworkBoard, BothSidesSeeTheirBankAndTheMailboxes) {
    Machine machine({{Write16, 0x80000, 0x1234},
                     {Write16, 0x40000, 1},
                     {Read16, 0x80000},
                     {Read16, 0x80002},
                     {Read16, 0x40000},
                     {Read16, 0xC0010},
                     {Write16, 0xC008A, 0xABCD},
                     {WaitFor, 0xC0088, 0x5678},
                     {Read16, 0xC0088},
                     {Write8, 0xC0089, 0x99}});
    NetBoard837_13404& board = machine.board;
    board.window_write(0, 1, 0xAB);
    board.window_write(2, 2, 0xCDEF);
    machine.run(soon);
    EXPECT_EQ(board.window_read(0, 4), 0x12340000u);
    EXPECT_EQ(machine.ram(net_results), 0xCDEFu);
    EXPECT_EQ(machine.ram(net_results + 2), 0x00ABu);
    EXPECT_EQ(machine.ram(net_results + 4), 1u);
    EXPECT_EQ(machine.ram(net_results + 6), 5u);
    EXPECT_EQ(board.window_read(mailbox_b, 4), 0xABCDu);
    board.window_write(mailbox_a, 4, 0x5678);
    machine.run(soon);
    EXPECT_EQ(machine.ram(net_results + 8), 0x5678u);
    EXPECT_EQ(machine.ram(net_mailbox_count), 1u);
    EXPECT_EQ(board.window_read(mailbox_a, 4), 0x5699u);

    board.window_write(0x20004, 4, 0x4321);
    board.window_write(0x20006, 2, 0xFFFF);  // nothing is there
    EXPECT_EQ(board.window_read(0x20004, 4), 0x4321u);
    EXPECT_EQ(board.window_read(0x20006, 2), 0u);
}

// Receives a frame, changes banks, sends a frame and waits for the mailbox, 39 times.
NetSteps busy_steps() {
    NetSteps steps;
    for (uint16_t i = 1; i < 40; ++i) {
        steps = steps + net_receive(static_cast<uint8_t>(i), 1) +
                NetSteps{{WaitFor, net_received_count, i}, {Write16, 0x40000, i}} +
                net_send(static_cast<uint16_t>(i << 8), i) + NetSteps{{WaitFor, 0xC0088, i}};
    }
    return steps;
}

// `quick` skips idle loops, and `plain` does not. From time to time, `quick` is also reset and loads a state
// of `plain`.
TEST(NetworkBoard, SkippingAndStatesChangeNothing) {
    std::minstd_rand random;
    Machine quick(busy_steps()), plain(busy_steps(), false);
    uint64_t frames = 0;
    for (int i = 0; i < 5000; ++i) {
        const uint64_t time = random() % (i % 50 == 0 ? 100'000 : 3000);
        const uint32_t choice = random() % 8, length = random() % 300;
        const uint32_t asked = quick.ram(net_received_count);
        for (Machine* machine : {&quick, &plain}) {
            if (choice == 0) machine->deliver(Bytes(length, 7), length);
            if (choice == 1) machine->board.window_write(mailbox_a, 4, asked);
            if (asked >= 39) machine->start(busy_steps());
            machine->run(time);
        }
        ASSERT_EQ(state_of(quick.board), state_of(plain.board)) << i;
        if (i % 100 != 0) continue;
        auto from = plain.board.frames_under_way(), to = quick.board.frames_under_way();
        const Bytes board = state_of(plain.board), under_way = state_of(from);
        quick.board.reset();
        ASSERT_TRUE(restore_state(quick.board, board) && restore_state(to, under_way));
        frames += plain.sent.size();
    }
    EXPECT_EQ(quick.sent.size(), plain.sent.size());
    EXPECT_GT(frames, 100u);
    EXPECT_GT(plain.board.counters().lost_waiting, 10u);
}

TEST(NetworkBoard, RefusesStatesThatAreNone) {
    Machine machine(net_send(0, 1000));
    machine.run(soon);
    machine.deliver({1, 2, 3}, 100);
    const Bytes sound = state_of(machine.board);
    ASSERT_EQ(sound.size(), 197'272u);
    const std::pair<size_t, uint8_t> cases[] = {
        {0x3025F, 0xFF},  // time
        {0x30262, 0xFF},  // the end of the frame that is being sent
        {0x30277, 0x01},  // the timer's next event
        {0x30278, 0x02},  // the bank
    };
    for (const auto& [offset, value] : cases) {
        Bytes damaged = sound;
        damaged[offset] = value;
        EXPECT_FALSE(restore_state(machine.board, damaged)) << offset;
    }
    auto frames = machine.board.frames_under_way();
    Bytes far = state_of(frames);
    far[4 + 7] = 0x10;
    EXPECT_FALSE(restore_state(frames, far));
    EXPECT_EQ(state_of(machine.board), sound);
}

}  // namespace
}  // namespace ivra::hikaru
