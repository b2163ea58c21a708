// Runs the whole program with the game that tests/guest/rollext builds for the Rolling Extreme board.
#include <gmock/gmock.h>

#include <filesystem>

#include "app/guest_game.h"
#include "base/bytes.h"

namespace ivra {
namespace {

using testing::HasSubstr;
using testing::StartsWith;

class ProvingSlopeProgram : public testing::Test {
protected:
    void SetUp() override {
        if (!XDisplay::is_there()) GTEST_SKIP() << "neither a display nor Xvfb";
    }
    // The members are set up before SetUp runs, so the folder and the game are prepared even for a
    // test that is then skipped.
    const GuestFolder here_{"rollext"};
    const std::string game_ = guest_game("rollext", "slope");
};

TEST_F(ProvingSlopeProgram, LooksTheSameWhoeverDrawsIt) {
    const Screenshot board = guest_picture("rollext", "slope");
    // Three times the board's 640 pixels make 1920.
    const Screenshot card = guest_picture("rollext", "slope -x 3");
    const Screenshot wide = guest_picture("rollext", "slope", "[display]\naspect = 16:9\n");
    EXPECT_EQ(board.width(), 640U);
    EXPECT_EQ(card.width(), 1920U);
    EXPECT_EQ(wide.width(), 850U);
    EXPECT_LT(difference(board, card), 6);
    EXPECT_LT(difference(board, wide), 6);
    // The mask drops the lowest colour part and the top byte. The wide picture has 850 - 640 = 210
    // more columns. Shared between both sides, that is 105 each, so column 5 lies where the board
    // itself draws nothing.
    EXPECT_EQ(board.at(5, 2) & 0xFFFF00, wide.at(5, 2) & 0xFFFF00) << "the sky reaches the edge";
}

// The game plays a tone of 440 Hz on the left, then a tone of 660 Hz on the right.
TEST_F(ProvingSlopeProgram, IsHeardOnTheRightSides) {
    Program program(here_, game_ + " -o main -n 100", "IVRA_WAV=sound.wav");
    EXPECT_EQ(program.end(), 0) << program.said();
    constexpr size_t header = 44, pair = 4;
    const std::string sound = here_.read("sound.wav");
    ASSERT_GT(sound.size(), header);
    const size_t pairs = (sound.size() - header) / pair;
    // Keeps the highest count of any part for each side. A part that lies wholly within the tone
    // gives the full count, so the test need not know when the tones start.
    unsigned most[2] = {};
    for (const size_t side : {0, 1}) {
        for (size_t part = 0; part < 20; ++part) {  // each part is five frames long
            unsigned swings = 0;
            // Starting from 0 means that a rise exactly at the start of a part is not counted.
            // This costs at most one wave, which the tolerance of 2 allows for.
            int16_t before = 0;
            for (size_t i = pairs * part / 20; i < pairs * (part + 1) / 20; ++i) {
                const auto sample =
                    static_cast<int16_t>(load_le<uint16_t>(&sound[header + pair * i + 2 * side]));
                swings += before < 0 && sample >= 0;
                before = sample;
            }
            most[side] = std::max(most[side], swings);
        }
    }
    // Five frames last 0.0874 seconds. That makes 38.5 waves at 440 Hz, so 37 to 40 pass, and 57.7
    // at 660 Hz, so 56 to 59 pass. The ranges do not overlap, so swapped sides would fail.
    constexpr double seconds = 5 * 0.01748;
    EXPECT_NEAR(most[0], 440 * seconds, 2);
    EXPECT_NEAR(most[1], 660 * seconds, 2);
}

TEST_F(ProvingSlopeProgram, StateGoesOnWithTheSamePictures) {
    Program saves(here_, game_ + " -n 26 -s 20", "IVRA_PICTURE_FP=1");
    EXPECT_EQ(saves.end(), 0) << saves.said();
    Program loads(here_, game_ + " -n 26 -l slope-000020.ivrastate", "IVRA_PICTURE_FP=1");
    EXPECT_EQ(loads.end(), 0) << loads.said();
    const std::vector<std::string> pictures = pictures_from(20, saves.said());
    // Frames 20 to 26 make seven lines. Without this check, two runs that print no fingerprints at
    // all would count as equal.
    EXPECT_EQ(pictures.size(), 7U);
    EXPECT_EQ(pictures_from(0, loads.said()), pictures);
}

TEST_F(ProvingSlopeProgram, TellsWhatItsChipsWereGiven) {
    // Program changes to the test's folder before it starts Ivra, so these names without a path
    // lead to files in here_.
    Program program(here_, game_ + " -n 25 -v",
                    "IVRA_D3PLUS_DUMP=pieces.txt IVRA_SOUND_DUMP=sound.txt IVRA_D3PLUS_FRAMES=shot "
                    "IVRA_DUMPS=1 IVRA_ROLLEXT_OUTPUTS=1");
    EXPECT_EQ(program.end(), 0) << program.said();
    // The number of clocks is compared exactly, so any change to the time that the configuration
    // takes shows up here.
    EXPECT_THAT(program.said(), HasSubstr("rollext: the FLEX chips are configured (1977256 clocks)\n"));
    EXPECT_THAT(program.said(), HasSubstr("rollext: frame 25, MP at 0xFF00"));
    EXPECT_THAT(program.said(), HasSubstr(" outputs 0 motor 0 jolt 0.0 pad 0000\n"));
    // Read after end(), when the program has finished writing its files.
    const std::string pieces = here_.read("pieces.txt"), sound = here_.read("sound.txt");
    EXPECT_THAT(pieces, StartsWith("F 0 0 0\n"));
    EXPECT_THAT(pieces, HasSubstr(" 50100000 80000000 8007F800 00000000 600A0000 "));
    EXPECT_THAT(pieces, HasSubstr("\nM "));
    EXPECT_THAT(sound, StartsWith("F 0 0 00000000 00000000 "));
    for (const char* const line : {"\nX 1366 ", "\nA ", "\nD "}) EXPECT_THAT(sound, HasSubstr(line));
    // The shifts give sizes in bytes: 16U << 20 is 16 MiB, or 16777216, and 32U << 10 is 32 KiB,
    // or 32768. A dump that was cut short fails here.
    EXPECT_EQ(std::filesystem::file_size(here_ / "slope-sdram.bin"), 16U << 20);
    EXPECT_EQ(std::filesystem::file_size(here_ / "slope-c82ram.bin"), 32U << 10);
    EXPECT_EQ(std::filesystem::file_size(here_ / "slope-palette.bin"), 64U << 10);
    EXPECT_EQ(std::filesystem::file_size(here_ / "slope-table.bin"), 512U << 10);
    // The name starts with the value of IVRA_D3PLUS_FRAMES above.
    EXPECT_TRUE(std::filesystem::exists(here_ / "shot-f000000-m000001.ppm"));
    EXPECT_EQ(here_.read("ivra/saves/slope/kept.bin").size(), 512U);
}

}  // namespace
}  // namespace ivra
