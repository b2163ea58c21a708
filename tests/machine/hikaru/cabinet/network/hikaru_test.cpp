// Tests the network board within a whole Hikaru.
#include <gtest/gtest.h>

#include "base/state_file.h"
#include "base/temporary_folder.h"
#include "machine/hikaru/cabinet/network/program.h"
#include "machine/hikaru/scripted_board.h"

namespace ivra::hikaru {
namespace {

using enum Step::Kind;

// The network board's window in the master SH-4's address space. The master must select bank 0E first.
constexpr uint32_t window = 0xA2000000;

Options with_link(NetBoardMode board, uint16_t port = 1) {
    Options options;
    options.link.board = board;
    options.link.port = port;
    return options;
}

// The master SH-4 starts a program on the network board. This program makes the board send a frame to itself.
// The master then waits until the frame has arrived.
Script send_in_a_loop() {
    Script script = {{Write8, 0xA400001A, 0x0E}};
    const NetSteps steps =
        NetSteps{{NetStep::Write16, 0x80000, 0xABCD}} + net_receive(1, 1) + net_send(0, 2) +
        NetSteps{{NetStep::WaitFor, net_received_count, 1}, {NetStep::Write16, 0x40000, 1}};
    start_net_program(steps, [&](uint32_t offset, uint32_t value) {
        script.push_back({Write32, window + offset, value});
    });
    return script +
           Script{{WaitFor, window + 0x100, 0xABCD0000}, {Read32, window + 0x100}, {Read16, window + 0x102}};
}

TEST(NetworkBoard, IsReachedThroughItsBank) {
    ScriptedBoard test(send_in_a_loop(), {}, with_link(NetBoardMode::Loop));
    test.run_frames(3);
    EXPECT_EQ(test.results("ram-m", 2), (std::vector<uint32_t>{0xABCD0000, 0xABCD}));
    EXPECT_EQ(test.board.network_board_state().size(), 197'272u);
    EXPECT_TRUE(test.board.link_status().wanted);
}

TEST(NetworkBoard, TravelsInAState) {
    const TemporaryFolder folder;
    const auto save = [&](ScriptedBoard& test) {
        StateFile file;
        EXPECT_TRUE(test.board.save_state(file, nullptr) && file.save(folder / "state"));
    };
    const auto load = [&](ScriptedBoard& test) {
        auto file = StateFile::load(folder / "state");
        return file && test.board.load_state(*file, nullptr);
    };
    const Game game = scripted_game(send_in_a_loop());
    ScriptedBoard with(game, with_link(NetBoardMode::Loop)), other(game, with_link(NetBoardMode::Loop)),
        without(game);
    with.run_frames(2);
    save(with);
    EXPECT_TRUE(load(other));
    EXPECT_TRUE(load(without));
    with.run_frames(3);
    other.run_frames(3);
    EXPECT_EQ(with.board.network_board_state(), other.board.network_board_state());

    save(without);
    EXPECT_TRUE(load(other));  // the state has no network board, so the board restarts
    EXPECT_EQ(other.board.network_board_state()[0x30292], 0);
}

TEST(NetworkBoard, SeatIsTakenWhenTheGameHasSettings) {
    Game game = scripted_game({{Write32, 0xA0C003FC, 0x00038AD1},  // the settings "abc" with their copy
                               {Write32, 0xA0C00400, 0x61636261},
                               {Write16, 0xA0C00404, 0x6362}});
    game.link_seat = {.in = SeatStore::Backup, .byte = 1, .first = 1};
    Options options = with_link(NetBoardMode::None);
    options.link.cabinet = 3;
    for (const bool by_itself : {false, true}) {
        ScriptedBoard test(game, options);
        EXPECT_FALSE(test.board.netboard_set_seat());
        test.board.set_seat_later();
        if (by_itself) test.board.restart_by_itself();
        EXPECT_FALSE(test.board.wants_restart());
        test.run_frames(1);
        EXPECT_EQ(test.board.wants_restart(), !by_itself);
        EXPECT_EQ(test.board.frame_count(), by_itself ? 0u : 1u);
        EXPECT_EQ(test.memory("bram")[1025], 3);
        EXPECT_EQ(test.memory("bram")[1028], 3);
    }
}

}  // namespace
}  // namespace ivra::hikaru
