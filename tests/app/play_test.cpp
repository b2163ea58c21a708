// Plays Ivra's own game as a player does: in a window, with a keyboard.
#include <gmock/gmock.h>

#include <set>
#include <vector>

#include "app/program.h"

namespace ivra {
namespace {

using testing::HasSubstr;

class Play : public testing::Test {
protected:
    void SetUp() override {
        if (!XDisplay::is_there()) GTEST_SKIP() << "neither a display nor Xvfb";
        WindowManager::is_there();  // for each of the windows
    }
    const TemporaryFolder here_;
};

TEST_F(Play, MemoriesAreKeptFromRunToRun) {
    Program first(here_, "-r lantern -u -n 3");
    EXPECT_EQ(first.end(), 0) << first.said();
    Program second(here_, "-r lantern -u -n 3");
    EXPECT_EQ(second.end(), 0);
    for (const char* memory : {"nvram", "mie_eeprom", "main_eeprom", "clock"}) {
        const std::string loaded = std::string(memory) + ": '" + (here_ / "ivra/saves/lantern/") + memory;
        EXPECT_THAT(first.said(), Not(HasSubstr(loaded)));
        EXPECT_THAT(second.said(), HasSubstr(loaded));
    }
}

TEST_F(Play, StateGoesOnWithTheSamePictures) {
    Program saves(here_, "-r lantern -u -n 24 -s 20", "IVRA_PICTURE_FP=1");
    EXPECT_EQ(saves.end(), 0) << saves.said();
    Program loads(here_, "-r lantern -u -n 24 -l lantern-000020.ivrastate", "IVRA_PICTURE_FP=1");
    EXPECT_EQ(loads.end(), 0) << loads.said();
    const std::vector<std::string> pictures = pictures_from(20, saves.said());
    EXPECT_EQ(std::set(pictures.begin(), pictures.end()).size(), 5U) << "the game stands still";
    EXPECT_EQ(pictures_from(0, loads.said()), pictures);

    Program refuses(here_, "-r lantern -n 40 -l ivra-games.json");
    EXPECT_EQ(refuses.end(), 1);
}

TEST_F(Play, BezelsLieInIvrasOwnFolder) {
    std::filesystem::create_directories(here_ / "ivra/artwork");
    const std::string bezel = here_.write("ivra/artwork/lantern_bezel.png", "no picture");
    Program program(here_, "-r lantern -u -n 1");
    EXPECT_EQ(program.end(), 0);
    EXPECT_THAT(program.said(), HasSubstr("ERROR: bezel: '" + bezel + "': "));
}

TEST_F(Play, ClosedTerminalEndsTheGameAsAClosedWindowDoes) {
    Program program(here_, "-r lantern");
    ASSERT_TRUE(program.says("Running")) << program.said();
    program.signal(SIGHUP);
    EXPECT_EQ(program.end(), 0);
    EXPECT_TRUE(std::filesystem::exists(here_ / "ivra/saves/lantern/nvram"));
}

TEST_F(Play, KeysReachTheWindow) {
    if (!can_press_keys()) GTEST_SKIP() << "no jwm or xdotool";
    Program program(here_, "-r lantern");
    ASSERT_TRUE(program.says("Running")) << program.said();
    ASSERT_TRUE(press_key("Lantern River", "F2"));
    EXPECT_TRUE(program.says("saved state '" + (here_ / "ivra/states/lantern.ivrastate"))) << program.said();
    ASSERT_TRUE(press_key("Lantern River", "F7"));
    EXPECT_TRUE(program.says("Cursor hidden")) << program.said();
    ASSERT_TRUE(press_key("Lantern River", "ctrl+q"));
    EXPECT_EQ(program.end(), 0);
    EXPECT_THAT(here_.read("ivra/ivra.ini"), HasSubstr("\nhide_cursor = on\n"));
}

}  // namespace
}  // namespace ivra
