/*
 * Plays the game on the complete emulated board and judges it by what comes out: pictures, sound,
 * a lamp and the backup RAM. `Player` feeds the inputs to the board frame by frame and gathers the
 * results over its whole life, so a test first runs or presses something and then looks at the
 * totals. Tests that compare two courses of play use a new `Player` for each, so nothing carries
 * over except what they restore themselves.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>
#include <numeric>

#include "base/bytes.h"
#include "base/shell.h"
#include "machine/hikaru/hikaru.h"
#include "machine/hikaru/own_game.h"

namespace ivra::hikaru {
namespace {

constexpr uint16_t start = 0x8000, paddle = 0x0200;

struct Player {
    // The board is built from the member `game`, not from `with`, which has been moved from by
    // then. Members are initialized in the order of their declaration, so `game` must stay before
    // `board`.
    explicit Player(Game with = own_game()) : game(std::move(with)), board(game, {}) {}

    void run(unsigned frames) {
        while (frames-- > 0) {
            board.run_frame(inputs);
            const auto& samples = board.sound_samples(0);
            for (const int16_t sample : samples) loudest = std::max(loudest, std::abs(int{sample}));
            // The samples of the two channels alternate, so the channel's previous samples are 2
            // and 4 places back. A straight slope such as 100, 200, 300 gives 300 - 400 + 100 = 0,
            // while a lone peak of 0, 1000, 0 gives 2000.
            for (size_t i = 4; i < samples.size(); ++i)
                roughest = std::max(roughest, std::abs(samples[i] - 2 * samples[i - 2] + samples[i - 4]));
            // The start value has 64 bits, and `std::accumulate` adds in the type of its start
            // value.
            sum = std::accumulate(samples.begin(), samples.end(), sum);
            heard += samples.size();
            const auto scene = std::static_pointer_cast<const Scene>(board.scene());
            // Not every frame finishes a picture, so the latest list is kept for the tests.
            if (scene->list) list = scene->list;
            // Stays true once the lamp has been lit in some frame, so a blinking lamp is found
            // too.
            lamp |= board.outputs()[0] & 0x80;
        }
    }
    // Holds the switches for four frames and releases them for four, so a press takes eight frames
    // and two presses in a row are separate.
    void press(uint16_t switches) {
        inputs.cabinet.switches[0] = switches;
        run(4);
        inputs.cabinet.switches[0] = 0;
        run(4);
    }
    std::vector<uint8_t> backup_ram() const {
        for (const KeptMemory& memory : board.kept_memories()) {
            if (memory.name == "nvram") return {memory.bytes.begin(), memory.bytes.end()};
        }
        return {};
    }
    uint32_t best_score() const { return load_le<uint32_t>(&backup_ram()[4]); }

    const Game game;
    Hikaru board;
    FrameInputs inputs;
    std::shared_ptr<const DisplayList> list;
    int loudest = 0;
    int roughest = 0;  // the sharpest bend in a channel's waveform; crackling makes it large
    int64_t sum = 0;   // the sum of all samples
    size_t heard = 0;
    bool lamp = false;
};

TEST(LanternRiver, ItsChipsAreBuiltFromItsSource) {
    const TemporaryFolder folder;
    const std::string build =
        shell_word(IVRA_SOURCE_DIR "/tests/guest/hikaru/build") + " " + shell_word(folder / "lantern.zip");
    const int status = std::system(build.c_str());
    // The build script reports a missing compiler with status 77. Any other failure is an error.
    if (WEXITSTATUS(status) == 77) GTEST_SKIP() << "a compiler is not installed";
    ASSERT_EQ(status, 0);
    const Game built = own_game(folder.path()), shipped = own_game();
    for (const char* chip : {"bootrom", "mie"}) {
        EXPECT_TRUE(std::ranges::equal(game_section_data(built, chip), game_section_data(shipped, chip)))
            << chip << " is not up to date: tests/guest/hikaru/build data/roms/lantern.zip";
    }
}

TEST(LanternRiver, EveryChipAnswersItsTestPage) {
    for (const char* io_board : {"837-13551", "837-13741"}) {
        Game game = own_game();
        game.io = io_board;
        Player player(std::move(game));
        player.run(100);
        player.inputs.cabinet.system = CabinetInputs::system_test;
        player.run(10);
        player.inputs.cabinet.system = 0;
        // The test page writes a report to this offset: first the number of tested chips, then a bit for each
        // chip that failed.
        constexpr uint32_t report = 0x2000;
        // Waits at most 300 frames for the report. Looking at the first byte is enough to see a
        // count below 256.
        for (unsigned i = 0; i < 60 && player.backup_ram()[report] == 0; ++i) player.run(5);
        EXPECT_EQ(load_le<uint32_t>(&player.backup_ram()[report]), 15u) << io_board;
        EXPECT_EQ(load_le<uint32_t>(&player.backup_ram()[report + 4]), 0u) << io_board;
    }
}

TEST(LanternRiver, IsSeenHeardAndSteered) {
    Player player;
    player.run(200);
    ASSERT_TRUE(player.list);
    for (const PolygonType type :
         {PolygonType::Background, PolygonType::Opaque, PolygonType::Transparent, PolygonType::Translucent})
        EXPECT_FALSE(player.list->meshes_of(0, type).empty()) << static_cast<int>(type);
    EXPECT_GT(player.loudest, 1000);
    // Both numbers become floating point before the division. Otherwise a negative sum would be
    // converted to the unsigned type of `heard` and become enormous.
    EXPECT_LT(std::abs(static_cast<double>(player.sum) / static_cast<double>(player.heard)), 100)
        << "the sound begins with a bang";
    EXPECT_TRUE(player.lamp);

    // The camera follows the boat, so turning the wheel changes the modelviews.
    const auto steer = [](uint16_t wheel) {
        Player steering;
        steering.run(60);
        steering.press(start);
        steering.inputs.cabinet.analog[0] = wheel;
        steering.run(60);
        return steering.list->modelviews;
    };
    EXPECT_NE(steer(0x0000), steer(0xFF00));
}

// If the game began two command lists within one picture, both would be drawn on top of each other.
TEST(LanternRiver, DrawsOneListAPicture) {
    Player player;
    size_t most = 0;
    for (int frame = 0; frame < 60; ++frame) {
        player.run(1);
        if (player.list) most = std::max(most, player.list->indices.size());
    }
    ASSERT_TRUE(player.list);
    // The view changes a little from frame to frame, so half as much again is allowed. If the last
    // picture has 1000 indices, a doubled one has about 2000 and exceeds the limit of 1500.
    EXPECT_LT(most, player.list->indices.size() * 3 / 2);
}

// Even if nobody steers, the boat passes enough gates for a record.
TEST(LanternRiver, KeepsARecordWhileThePowerIsOff) {
    Player player;
    player.run(60);
    player.press(start);
    // Taken after the start, so that only a change made during play ends the loop.
    const auto before = player.backup_ram();
    for (unsigned seconds = 0; seconds < 150 && player.backup_ram() == before; ++seconds) {
        // Together with the eight frames of the press, a round has 60 frames. The loop gives up
        // after 150 rounds.
        player.run(52);
        player.press(paddle);  // after the game, this chooses the letters of the player's name
    }
    const auto kept = player.backup_ram();
    ASSERT_NE(kept, before);
    Player next_day;
    // Must come before the first frame, so that the game finds the record when it starts.
    ASSERT_TRUE(next_day.board.restore_memory({"nvram", kept}));
    next_day.run(60);
    EXPECT_EQ(next_day.backup_ram(), kept);
    EXPECT_GE(player.best_score(), 2500u);
    EXPECT_LT(player.roughest, 4500) << "the sound crackles or clicks";
}

}  // namespace
}  // namespace ivra::hikaru
