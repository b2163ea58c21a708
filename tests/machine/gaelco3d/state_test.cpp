/*
 * Saves a running board to a state file and loads it again, to check that the board goes on
 * exactly as before, that the file's layout stays fixed, and that unusable states are refused. The
 * inputs are computed from the frame number alone, and the frame count is part of what is
 * restored, so two boards at the same frame receive the same inputs. The fixture passes states
 * through a real file but gives the tests plain bytes, which they can compare or change.
 */
#include <gmock/gmock.h>

#include <algorithm>
#include <cstring>

#include "base/files.h"
#include "base/state_file.h"
#include "base/state_items.h"
#include "base/temporary_folder.h"
#include "machine/gaelco3d/gaelco3d.h"
#include "machine/gaelco3d/test_game.h"
#include "machine/pixel_scene.h"

namespace ivra {
namespace {

using Bytes = std::vector<uint8_t>;

// The player turns the wheel with the accelerator pressed.
FrameInputs driving(uint32_t frame) {
    FrameInputs inputs;
    // The cast makes the wheel wrap around: frame 93 gives 65100, and frame 94 gives 65800 - 65536
    // = 264.
    inputs.cabinet.analog[0] = static_cast<uint16_t>(frame * 700);
    inputs.cabinet.analog[1] = 0xF000;
    return inputs;
}
void run(Gaelco3d& board, unsigned frames) {
    for (unsigned i = 0; i < frames; ++i) board.run_frame(driving(board.frame_count()));
}

std::vector<uint32_t> pixels_of(const Gaelco3d& board) {
    // The cast throws if the scene is not a finished picture, as when the drawing is left to the
    // graphics card.
    return dynamic_cast<const PixelScene&>(*board.scene()).pixels;
}

class Gaelco3dState : public testing::Test {
protected:
    Bytes save(Gaelco3d& board) {
        StateFile state;
        EXPECT_TRUE(board.save_state(state, nullptr));
        EXPECT_TRUE(state.save(file_));
        Bytes bytes = *read_file(file_);
        bytes.resize(bytes.size() - 16);  // removes the checksum, so that tests can change the state
        return bytes;
    }
    // Returns false if either the file or the board refuses the state. The file is written without
    // a checksum, which StateFile::load accepts.
    bool load(Gaelco3d& board, const Bytes& bytes) {
        EXPECT_TRUE(replace_file(file_, bytes));
        auto state = StateFile::load(file_);
        return state && board.load_state(*state, nullptr);
    }

private:
    // Has to stay above file_, whose path is made from it.
    const TemporaryFolder folder_;
    const std::string file_ = folder_ / "state";
};

TEST_F(Gaelco3dState, GoesOnAsTheRunDid) {
    for (const char* name : {"provball", "provfast"}) {
        SCOPED_TRACE(name);
        const Game game = test_game(name);
        ASSERT_FALSE(game.name.empty());
        // The second board does not skip idle loops, so this also shows that skipping leaves no
        // trace in the state.
        Gaelco3d board(game, {}), other(game, {.skip_idle_loops = false});
        run(board, 60);
        const Bytes state = save(board);
        const auto picture = pixels_of(board);
        EXPECT_LT(state.size(), board.state_size());
        run(board, 5);

        ASSERT_TRUE(load(other, state));
        // Saving right after loading must give the same bytes, so nothing is lost or recomputed
        // differently.
        EXPECT_EQ(save(other), state);
        EXPECT_TRUE(pixels_of(other) == picture) << "shown at once";
        run(other, 5);
        EXPECT_EQ(other.sound_samples(0), board.sound_samples(0));
        EXPECT_EQ(save(other), save(board));
    }
}

TEST_F(Gaelco3dState, HasTheItemsOfItsFormat) {
    constexpr size_t ram = 65536, frame = 576 * 432 * 8, depths = 288 * 432 * 2;
    const std::vector<size_t> with_68020 = {32,  4,   72,  24,  25,    120,    8472, 5616,
                                            256, 532, ram, ram, frame, depths, 308,  8};
    // The 68000 takes two items, of 84 and 8 bytes, where the 68020 takes one of 120. All later
    // items therefore move up by one.
    const std::vector<size_t> with_68000 = {32,  4,   72,  24,  25,    84,     8,   8472, 5616,
                                            256, 532, ram, ram, frame, depths, 308, 8};
    for (const auto& [name, expected] : {std::pair{"provball", with_68020}, {"provfast", with_68000}}) {
        const Game game = test_game(name);
        Gaelco3d board(game, {});
        std::vector<size_t> sizes;
        for (const auto& [at, size] : state_items(save(board))) sizes.push_back(size);
        EXPECT_EQ(sizes, expected);
    }
}

TEST_F(Gaelco3dState, IsTheSameWhoeverDraws) {
    const Game game = test_game("proving");
    Gaelco3d board(game, {}), on_card(game, {});
    for (unsigned i = 0; i < 60; ++i) {
        FrameInputs inputs = driving(i);
        board.run_frame(inputs);
        inputs.picture.scale = 3;
        on_card.run_frame(inputs);
    }
    const Bytes state = save(board);
    // The picture is part of the state, so the board that left its drawing to the card must still
    // save the same pixels.
    EXPECT_EQ(save(on_card), state);
    EXPECT_TRUE(load(on_card, state));
    EXPECT_EQ(pixels_of(on_card), pixels_of(board)) << "shown at once, as the board draws it";
}

// The board would hang or stop working with any of these values.
TEST_F(Gaelco3dState, IsRefusedWhereTheBoardCouldNotGoOn) {
    const Game game = test_game("provball"), another = test_game("proving");
    Gaelco3d board(game, {}), third(another, {});
    run(board, 20);
    const Bytes state = save(board);
    run(board, 5);
    const Bytes before = save(board);
    const auto items = state_items(state);

    struct Case {
        const char* what;
        size_t item, offset;
        uint64_t value;
    };
    // A time far beyond anything that this short run reaches.
    constexpr uint64_t year = uint64_t{1} << 50;
    // The item numbers count in the layout of the 68020 boards, to which provball belongs. Item 5
    // is its processor with 120 bytes, so offset 112 is the last eight bytes.
    for (const auto& [what, item, offset, value] : {Case{"slices before", 2, 0, 0},
                                                    {"no period", 2, 8, 0},
                                                    {"samples long due", 2, 16, 1},
                                                    {"samples due in a year", 2, 16, year},
                                                    {"no such register", 2, 32, 8},
                                                    {"no step", 2, 48, 0},
                                                    {"68020 behind", 5, 112, 0},
                                                    {"TMS32031 ahead", 6, 8448, year},
                                                    {"ADSP-2115 behind", 7, 5608, 0},
                                                    {"PIC16C71 ahead", 8, 128, year},
                                                    {"no such address", 9, 516, ~uint64_t{0}},
                                                    {"words of no polygon", 15, 0, 78}}) {
        Bytes changed = state;
        // Overwrites eight bytes of a fresh copy, so each case has just one change.
        store_le<uint64_t>(&changed[items[item].first + offset], value);
        EXPECT_FALSE(load(board, changed)) << what;
    }
    const Bytes of_another = save(third);
    testing::internal::CaptureStderr();
    EXPECT_FALSE(load(board, of_another));
    EXPECT_THAT(testing::internal::GetCapturedStderr(),
                testing::EndsWith("state' is not a state of provball\n"));
    Bytes half = state;
    half.resize(half.size() / 2);
    EXPECT_FALSE(load(board, half));
    // None of the refused states may have altered the board, not even in part.
    EXPECT_EQ(save(board), before);
    // The unchanged state still loads, so the refusals above were due to the changes.
    EXPECT_TRUE(load(board, state));
}

}  // namespace
}  // namespace ivra
