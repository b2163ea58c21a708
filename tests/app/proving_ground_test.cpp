// Runs the whole program with the game that tests/guest/gaelco3d builds for the Gaelco 3D board.
#include <gmock/gmock.h>

#include <algorithm>
#include <set>

#include "app/guest_game.h"
#include "base/bytes.h"
#include "machine/link/this_computer.h"

namespace ivra {
namespace {

using testing::HasSubstr;

struct PlayersFolder : GuestFolder {
    // The constructor without arguments lets the tests declare constant folders by name alone,
    // even two in one line.
    PlayersFolder() : GuestFolder("gaelco3d") {}
};

std::string game(const std::string& name) {
    return guest_game("gaelco3d", name);
}

class ProvingGroundProgram : public testing::Test {
protected:
    void SetUp() override {
        if (!XDisplay::is_there()) GTEST_SKIP() << "neither a display nor Xvfb";
    }
};

TEST_F(ProvingGroundProgram, LooksTheSameWhoeverDrawsIt) {
    for (const char* name : {"proving", "provfast"}) {
        SCOPED_TRACE(name);
        // Options can follow the name of the game in the same text. With -x 3 the picture is three
        // times as wide: 3 * 640 = 1920.
        const Screenshot board = guest_picture("gaelco3d", name),
                         card = guest_picture("gaelco3d", std::string(name) + " -x 3");
        EXPECT_EQ(board.width(), 640U);
        EXPECT_EQ(card.width(), 1920U);
        EXPECT_LT(difference(board, card), 4);
        // Comparing with a std::string compares the letters, where two plain pointers would
        // compare addresses. Only "proving" is also drawn in 16:9.
        if (name != std::string("proving")) continue;
        const Screenshot wide = guest_picture("gaelco3d", name, "[display]\naspect = 16:9\n");
        EXPECT_EQ(wide.width(), 854U);
        EXPECT_LT(difference(board, wide), 4);
    }
}

// The game plays its first tone on the left and its second tone on the right.
TEST_F(ProvingGroundProgram, IsHeardOnTheRightSides) {
    const PlayersFolder here;
    Program program(here, game("proving") + " -o main -n 75", "IVRA_WAV=sound.wav");
    EXPECT_EQ(program.end(), 0) << program.said();
    // The samples follow a header of 44 bytes. A pair is one 16-bit sample for the left and one
    // for the right, so sample 10 on the right starts at byte 44 + 4 * 10 + 2 = 86.
    constexpr size_t header = 44, pair = 4;
    const std::string sound = here.read("sound.wav");
    ASSERT_GT(sound.size(), header);
    const size_t pairs = (sound.size() - header) / pair;
    // Counts the sound waves between two frames. `side` is 0 for the left channel, and 1 for the right.
    const auto swings = [&](size_t side, size_t first_frame, size_t end_frame) {
        unsigned count = 0;
        int16_t before = 0;
        // Frames are turned into positions by their share of the whole recording, so the sample
        // rate is not needed. The 75 must match the -n above.
        for (size_t i = pairs * first_frame / 75; i < pairs * end_frame / 75; ++i) {
            const auto sample = static_cast<int16_t>(load_le<uint16_t>(&sound[header + pair * i + 2 * side]));
            // Each wave rises from below zero once, and that step is counted. Silence made of
            // zeros gives 0, since `before` never falls below zero.
            count += before < 0 && sample >= 0;
            before = sample;
        }
        return count;
    };
    // Ten frames last 0.16672 seconds. At 440 Hz that makes 73.4 waves, so 71 to 76 pass; at 661
    // Hz it makes 110.2, so 108 to 113 pass.
    constexpr double seconds = 10 * 0.016672;
    EXPECT_NEAR(swings(0, 42, 52), 440 * seconds, 3);
    EXPECT_EQ(swings(1, 42, 52), 0U);
    EXPECT_EQ(swings(0, 58, 68), 0U);
    EXPECT_NEAR(swings(1, 58, 68), 661 * seconds, 3);
}

TEST_F(ProvingGroundProgram, StateGoesOnWithTheSamePictures) {
    const PlayersFolder here;
    Program saves(here, game("provfast") + " -n 46 -s 40", "IVRA_PICTURE_FP=1");
    EXPECT_EQ(saves.end(), 0) << saves.said();
    Program loads(here, game("provfast") + " -n 46 -l provfast-000040.ivrastate", "IVRA_PICTURE_FP=1");
    EXPECT_EQ(loads.end(), 0) << loads.said();
    // Frames 40 to 46, the last one included, give seven lines.
    const std::vector<std::string> pictures = pictures_from(40, saves.said());
    EXPECT_EQ(std::set(pictures.begin(), pictures.end()).size(), 7U) << "the game stands still";
    EXPECT_EQ(pictures_from(0, loads.said()), pictures);
}

TEST_F(ProvingGroundProgram, LinkedCabinetsTakeTheirSeats) {
    const PlayersFolder here, there;
    // The two ports close a ring: each cabinet listens on its own port and has the other's port as
    // its next.
    const uint16_t port = free_port(), other_port = free_port();
    const auto linked_as = [](int cabinet, uint16_t own, uint16_t next) {
        return "IVRA_NETBD=ring IVRA_NETBD_CABINET=" + std::to_string(cabinet) +
               " IVRA_NETBD_PORT=" + std::to_string(own) + " IVRA_NETBD_NEXT=:" + std::to_string(next);
    };
    // A new folder needs one complete start before the cabinet number is taken over. These starts
    // come one after the other, so both can use the same port, and both can say cabinet 1: the
    // numbers checked at the end are those of the second start.
    for (const PlayersFolder* folder : {&here, &there}) {
        Program new_cabinet(*folder, game("proving") + " -n 40", linked_as(1, port, other_port));
        EXPECT_EQ(new_cabinet.end(), 0);
        EXPECT_THAT(new_cabinet.said(), HasSubstr("it gets its cabinet number at its next start"));
    }
    Program first(here, game("proving"), linked_as(1, port, other_port));
    // Both programs must run at the same time, because each waits for the other to link. The
    // constructors return without waiting for the game.
    Program second(there, game("proving"), linked_as(2, other_port, port));
    for (Program* program : {&first, &second})
        EXPECT_TRUE(program->says("the previous cabinet is linked")) << program->said();
    for (Program* program : {&first, &second}) {
        program->signal(SIGHUP);
        // The first cabinet has ended before the second gets its signal, so the second must also
        // end properly without its neighbour.
        EXPECT_EQ(program->end(), 0) << program->said();
    }
    const std::string kept = "ivra/saves/proving/kept.bin";
    constexpr size_t seat = 0x1F1;
    // The files are read only after both programs have ended. at() throws if a file is too short
    // to hold the seat.
    EXPECT_EQ(here.read(kept).at(seat), 1);
    EXPECT_EQ(there.read(kept).at(seat), 2);
}

}  // namespace
}  // namespace ivra
