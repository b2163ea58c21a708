// Plays our own game, which records in its memory what the cabinet's controls do.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <random>

#include "base/bytes.h"
#include "base/files.h"
#include "base/shell.h"
#include "base/state_file.h"
#include "base/state_items.h"
#include "machine/pixel_scene.h"
#include "machine/rollext/rollext.h"
#include "machine/rollext/test_game.h"
#include "machine/tone.h"

namespace ivra {
namespace {

// How many frames most tests let the game run before they use its controls, counters or sound.
constexpr unsigned frames_to_start = 3;

// A board that plays the game, with inputs that stay as they are from frame to frame until a test
// changes them.
struct Player {
    explicit Player(const rollext::Options& options = {}) : board(game, options) {}

    // Must stay above `board`, which is built from it: members are initialised in the order of
    // their declaration.
    const Game game = slope_game();
    Rollext board;
    FrameInputs inputs;

    void run(unsigned frames) {
        while (frames-- > 0) board.run_frame(inputs);
    }
    // The order is that of the game's 32-bit words in memory from 0x200000 on, so `Gas`, the
    // fifth, is at 0x200010.
    enum Place { Starts, Switches, MoreSwitches, Wheel, Gas };
    uint32_t seen(Place place) const {
        return load_be<uint32_t>(&board.memories().front().bytes[0x200000 + 4 * place]);
    }
    // Returns a copy, so a test can run on and still compare. The cast throws if the scene is of
    // another kind.
    std::vector<uint32_t> pixels() const { return dynamic_cast<const PixelScene&>(*board.scene()).pixels; }
    std::vector<uint8_t> state() {
        StateFile state;
        EXPECT_TRUE(board.save_state(state, nullptr));
        return std::move(state).take_memory();
    }
};

TEST(ProvingSlope, ItsChipsAreBuiltFromItsSource) {
    const TemporaryFolder folder;
    const std::string command = shell_word(IVRA_SOURCE_DIR "/tests/guest/rollext/build") + " " +
                                shell_word(folder / "slope.zip") + " " + shell_word(IVRA_ASSEMBLE_C82);
    // A failed build ends the test here, before it looks for chips in the new archive.
    ASSERT_EQ(std::system(command.c_str()), 0);
    const Game shipped = slope_game(), built = slope_game(folder.path());
    // Without any chips, the loop below would compare nothing and the test would pass.
    ASSERT_FALSE(shipped.roms.empty());
    for (const auto& [chip, bytes] : shipped.roms)
        EXPECT_TRUE(std::ranges::equal(game_section_data(built, chip), bytes))
            << chip << " is not up to date: tests/guest/rollext/build tests/guest/rollext/roms/slope.zip";
}

// Holds one set of controls for two frames, then another, and checks what the game wrote to memory
// as well as what it sends back to the cabinet.
TEST(ProvingSlope, SeesEveryControl) {
    Player player;
    player.run(frames_to_start);
    auto& cabinet = player.inputs.cabinet;
    cabinet.switches[0] = 0x8000 | 0x0200 | 0x0100 | 0x0080;
    cabinet.coins[0] = true;
    cabinet.analog = {0xFFFF, 0x0000};
    player.run(2);
    EXPECT_EQ(player.board.outputs()[0], 0x80) << "the start button's lamp";
    // Replaces all the earlier switches, so they are released and the lamp has to go out. The coin
    // and the analog controls keep their values from the first step.
    cabinet.switches[0] = 0x4000;
    cabinet.system = CabinetInputs::system_test;
    player.run(2);
    EXPECT_EQ(player.seen(Player::Switches), 0x000B0080u);
    EXPECT_EQ(player.seen(Player::MoreSwitches), 0x00080021u);
    EXPECT_EQ(player.seen(Player::Wheel), 255u);
    EXPECT_EQ(player.seen(Player::Gas), 16u);
    EXPECT_EQ(player.board.wheel_force(), -63);
    EXPECT_EQ(player.board.outputs()[0], 0);
}

// The first round has nothing to restore, so restore_memory() must return false and the game must
// count 0 earlier starts. The second round gets the first one's memory and must count 1.
TEST(ProvingSlope, KeepsHowOftenItWasStarted) {
    std::vector<uint8_t> kept;
    for (unsigned starts = 0; starts < 2; ++starts) {
        Player player;
        EXPECT_EQ(player.board.restore_memory({"kept", kept}), starts != 0);
        player.run(frames_to_start);
        EXPECT_EQ(player.seen(Player::Starts), starts);
        const KeptMemory memory = player.board.kept_memories().front();
        // Copied, because the board that owns this memory is gone when the next round starts.
        kept.assign(memory.bytes.begin(), memory.bytes.end());
    }
}

TEST(ProvingSlope, MovesPacketsOfManyKinds) {
    Player player;
    player.run(1);
    constexpr uint8_t moved[] = {0x00, 0x01, 0x08, 0x09, 0x10, 0x11, 0x18, 0x19, 0x02, 0x03, 0x0A,
                                 0x0B, 0x12, 0x13, 0x1A, 0x1B, 0x00, 0x01, 0x02, 0x03, 0x04, 0x05,
                                 0x06, 0x07, 0x15, 0x16, 0x17, 0x18, 0x19, 0x1A, 0x1B, 0x1C};
    // The packets' target begins at 0x200020, behind the five words that Player::seen() reads.
    EXPECT_TRUE(std::ranges::equal(player.board.memories().front().bytes.subspan(0x200020, 32), moved));
}

// Channels 0 and 1 are the left and right side of output 0, and channels 2 and 3 those of output
// 1. A tone need not sound all the time: one part of four frames in which it is heard is enough.
TEST(ProvingSlope, PlaysAToneOnEachChannel) {
    Player player;
    player.run(frames_to_start);
    constexpr double tones[] = {440, 660, 110, 165};
    std::array<unsigned, 4> heard{};
    for (unsigned part = 0; part < 10; ++part) {
        std::vector<int16_t> outputs[2];
        for (unsigned frame = 0; frame < 4; ++frame) {
            player.run(1);
            for (const uint8_t output : {0, 1}) {
                // Collected after every frame, since a single frame is too short to measure the
                // low tones well.
                const auto& samples = player.board.sound_samples(output);
                outputs[output].insert(outputs[output].end(), samples.begin(), samples.end());
            }
        }
        for (unsigned channel = 0; channel < 4; ++channel) {
            const Tone tone = tone_in(outputs[channel / 2], channel % 2, 43945.3125);
            // Four frames hold about 3072 samples for each side, so one rise more or less changes
            // the result by 43945.3125 / 3072, about 14.3 Hz. The limit of 15 allows for that. The
            // loudness keeps out silent parts.
            if (tone.loudness > 3000 && std::abs(tone.hertz - tones[channel]) < 15) ++heard[channel];
        }
    }
    for (unsigned channel = 0; channel < 4; ++channel) EXPECT_GE(heard[channel], 1u) << channel;
}

TEST(ProvingSlope, ShowsItsPicture) {
    Player player;
    player.run(frames_to_start + 2);
    const auto pixels = player.pixels();
    ASSERT_EQ(pixels.size(), 512u * 384);
    const auto count = [&](uint32_t mask, uint32_t colour) {
        return std::ranges::count_if(pixels, [=](uint32_t pixel) { return (pixel & mask) == colour; });
    };
    // Both points are in the third row, near its left and right ends.
    EXPECT_EQ(pixels[512 * 2 + 10], pixels[512 * 2 + 500]) << "the sky";
    EXPECT_EQ(pixels[512 * 2 + 10] & 0xFFFF00, 0xFFFF00u);
    // Red is the lowest byte of a pixel. The mask takes the two highest bits of each colour, so
    // red must be at least 0xC0 and the others below 0x40.
    EXPECT_GT(count(0xC0C0C0, 0xC0), 100) << "a red letter";
}

TEST(ProvingSlope, GoesOnFromAState) {
    Player player, other;
    player.run(frames_to_start + 5);
    // A different number of frames, so that the two boards differ before the state is loaded.
    other.run(3);
    const TemporaryFolder folder;
    StateFile saved;
    ASSERT_TRUE(player.board.save_state(saved, nullptr));
    ASSERT_TRUE(saved.save(folder / "state"));
    auto loaded = StateFile::load(folder / "state");
    ASSERT_TRUE(loaded);
    ASSERT_TRUE(other.board.load_state(*loaded, nullptr));
    EXPECT_EQ(other.board.frame_count(), frames_to_start + 5);
    // Checked before another frame runs: loading alone must bring the picture back.
    EXPECT_TRUE(other.pixels() == player.pixels()) << "shown at once";
    for (Player* const each : {&player, &other}) each->run(5);
    EXPECT_TRUE(other.state() == player.state());
    EXPECT_TRUE(other.pixels() == player.pixels());
}

// If a size changes, Ivra refuses the states that players have saved before. The last item is the 3D chip,
// which has no pieces yet.
TEST(ProvingSlope, StateHasTheSizesOfItsFormat) {
    Player player;
    std::vector<size_t> sizes;
    for (const auto& [at, size] : state_items(player.state())) sizes.push_back(size);
    // The fifth item, 16 << 20, is the RAM. BearsDamagedStates relies on this order and on the
    // four items before it, 34,643 bytes together, staying below its `chip_end`.
    EXPECT_EQ(sizes, (std::vector<size_t>{32, 34'039, 560, 12, 16 << 20, 598'153}));
}

// Compares the pictures, sound, states and traces of two boards. Every five frames, each board loads the
// other board's state.
TEST(ProvingSlope, PlaysTheSameWithoutShortcuts) {
    const TemporaryFolder folder;
    const auto make_player = [&](const std::string& name) {
        return std::make_unique<Player>(rollext::Options{.picture_trace = folder / (name + ".picture"),
                                                         .sound_trace = folder / (name + ".sound")});
    };
    std::unique_ptr<Player> players[] = {make_player("quick"), make_player("plain")};
    const auto& [quick, plain] = players;
    plain->board.chip().set_shortcuts({false, false, false});
    std::mt19937 random(24);
    // Stops at the first frame with a difference, since later frames would just repeat it. States
    // are exchanged after frames 4 and 9.
    for (unsigned frame = 0; frame < 12 && !HasFailure(); ++frame) {
        const auto any = [&] { return static_cast<uint16_t>(random()); };
        quick->inputs.cabinet.switches[0] = any();
        quick->inputs.cabinet.analog = {any(), any()};
        plain->inputs = quick->inputs;
        for (const auto& player : players) player->run(1);
        EXPECT_TRUE(quick->pixels() == plain->pixels()) << frame;
        for (const uint8_t output : {0, 1})
            EXPECT_TRUE(quick->board.sound_samples(output) == plain->board.sound_samples(output)) << frame;
        if (frame % 5 != 4) continue;
        EXPECT_TRUE(quick->state() == plain->state()) << frame;
        for (const auto& player : players) {
            StateFile state;
            ASSERT_TRUE(player->board.save_state(state, nullptr) && state.save(folder / "state"));
            auto loaded = StateFile::load(folder / "state");
            // The index is 1 for the quick board and 0 for the plain one, so each state goes to
            // the other board.
            ASSERT_TRUE(loaded && players[player == quick]->board.load_state(*loaded, nullptr));
        }
    }
    // Destroys the boards first, so that their trace files are complete when they are read.
    players[0].reset();
    players[1].reset();
    for (const std::string trace : {".picture", ".sound"})
        EXPECT_TRUE(read_file(folder / ("quick" + trace)) == read_file(folder / ("plain" + trace))) << trace;
}

TEST(ProvingSlope, TakesAsManySamplesAsTheLatchHas) {
    Player player;
    size_t samples = 0;
    for (int frame = 0; frame < 7; ++frame) {
        player.run(1);
        samples += player.board.sound_samples(0).size() / 2;
    }
    // 5377 is one more than 7 * 768, so the frames can't all give the same number of samples. That
    // is why the test adds up several.
    EXPECT_EQ(samples, 5377u);
}

// The board either refuses a damaged state and stays unchanged, or runs on with that state.
TEST(ProvingSlope, BearsDamagedStates) {
    Player player;
    player.run(frames_to_start);
    const TemporaryFolder folder;
    const std::string file = folder / "state";
    const auto save = [&] {
        StateFile state;
        EXPECT_TRUE(player.board.save_state(state, nullptr) && state.save(file));
        return read_file(file).value();
    };
    std::vector<uint8_t> state = save();
    // Files without a checksum can still load, so the damage gets as far as the items themselves.
    state.resize(state.size() - 16);  // without the checksum
    // The RAM is left out as a target, because it makes up most of the file and would take most of
    // the hits. The margins leave room for what the file stores around the items.
    const size_t chip_end = 40'000, ram_begin = chip_end + 1000, ram_end = ram_begin + (16 << 20);
    std::mt19937 random(23);
    unsigned refused = 0;
    testing::internal::CaptureStderr();
    for (unsigned round = 0; round < 12; ++round) {
        std::vector<uint8_t> damaged = state;
        for (unsigned i = 0; i < 1 + round % 6; ++i) {
            // Odd rounds damage the items before the RAM, even rounds the 3D chip's item at the
            // end. One to six bytes change, each time in a fresh copy of the good state.
            const size_t at = round % 2 ? random() % chip_end : ram_end + random() % (state.size() - ram_end);
            damaged[at] = static_cast<uint8_t>(random());
        }
        EXPECT_TRUE(replace_file(file, damaged));
        const uint32_t before = player.board.frame_count();
        auto loaded = StateFile::load(file);
        if (!loaded || !player.board.load_state(*loaded, nullptr)) {
            EXPECT_EQ(player.board.frame_count(), before);
            ++refused;
        }
        player.run(1);
    }
    testing::internal::GetCapturedStderr();
    // At least one damaged state must be accepted, or the test would never have run a board with
    // one.
    EXPECT_LT(refused, 12u);
}

// Damaged programs may jump to missing memory, halt each other and request any packet. Each frame must still
// end.
TEST(RollextBoard, RunsWhateverItsChipsHold) {
    std::mt19937 random(23);
    testing::internal::CaptureStderr();
    for (unsigned round = 0; round < 4; ++round) {
        Game game = slope_game();
        for (auto& [chip, bytes] : game.roms) {
            // Round 0 changes nothing and shows that the undamaged game runs. Rounds 1 to 3 write
            // 400, 800 and 1200 bytes into each chip, which must have at least 8192.
            for (unsigned i = 0; i < 400 * round; ++i)
                bytes[random() % 8192] = static_cast<uint8_t>(random());
        }
        Rollext board(game, {});
        for (unsigned frame = 1; frame <= 8; ++frame) {
            board.run_frame({});
            EXPECT_EQ(board.frame_count(), frame);
        }
    }
    testing::internal::GetCapturedStderr();
}

}  // namespace
}  // namespace ivra
