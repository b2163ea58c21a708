// Tests the menu and the library in the whole program.
#include <gmock/gmock.h>

#include <filesystem>
#include <sstream>
#include <vector>

#include "app/program.h"
#include "host/screen/window_manager.h"

namespace ivra {
namespace {

using testing::Ge;
using testing::SizeIs;

class MenuInProgram : public testing::Test {
protected:
    void SetUp() override {
        if (!can_press_keys()) GTEST_SKIP() << "no jwm or xdotool";
    }
    const TemporaryFolder here_;
};

TEST_F(MenuInProgram, GameIsChosenPlayedAndClosed) {
    Program program(here_, "");
    ASSERT_TRUE(program.says("library: ")) << program.said();
    ASSERT_TRUE(press_key("Ivra", "Return"));  // starts Ivra's own game, which is selected
    ASSERT_TRUE(program.says("Running")) << program.said();
    ASSERT_TRUE(press_key("Lantern River", "ctrl+c"));
    ASSERT_TRUE(program.says("Finalizing")) << program.said();
    ASSERT_TRUE(press_key("Ivra", "ctrl+q"));
    EXPECT_EQ(program.end(), 0) << program.said();
}

// Adds a broken picture while the library is open. The library logs an error when it finds the picture.
TEST_F(MenuInProgram, LibraryLooksAgainWhenItsWindowIsActiveAgain) {
    std::filesystem::create_directories(here_ / "ivra/artwork");
    here_.write("ivra/artwork/lantern_title.png", "no picture");
    Program program(here_, "");
    ASSERT_TRUE(program.says("lantern_title.png': Not a PNG file\n")) << program.said();
    here_.write("ivra/artwork/lantern_logo.png", "no picture");
    ASSERT_EQ(std::system("timeout 60 xdotool search --sync --onlyvisible --name Ivra windowminimize --sync"
                          " windowactivate --sync"),
              0);
    EXPECT_TRUE(program.says("lantern_logo.png': Not a PNG file\n")) << program.said();
    ASSERT_TRUE(press_key("Ivra", "ctrl+q"));
    EXPECT_EQ(program.end(), 0) << program.said();
    EXPECT_EQ(program.said().find("lantern_title.png"), program.said().rfind("lantern_title.png"));
}

TEST_F(MenuInProgram, GameGoesOnAsIfThereHadBeenNoMenu) {
    Program plain(here_, "-u -r lantern -n 60", "IVRA_PICTURE_FP=1");
    EXPECT_EQ(plain.end(), 0) << plain.said();
    Program with_menu(here_, "-u -r lantern -n 60", "IVRA_PICTURE_FP=1 IVRA_MENU_TEST=20");
    EXPECT_EQ(with_menu.end(), 0) << with_menu.said();
    EXPECT_EQ(pictures_from(0, with_menu.said()), pictures_from(0, plain.said()));
}

// Adds a woofer to the game, so that there are several sound modes to choose from.
TEST_F(MenuInProgram, ChoicesChangeNoMemory) {
    const TemporaryFolder there;
    std::filesystem::copy(IVRA_SOURCE_DIR "/data/ivra-games.json", here_.path());
    std::string games = here_.read("ivra-games.json");
    const std::string name = R"("name": "lantern",)";
    games.insert(games.find(name), R"("woofer": true, )");
    here_.write("ivra-games.json", games);
    there.write("ivra-games.json", games);
    Program plain(here_, "-r lantern -n 20", "IVRA_DUMPS=1");
    EXPECT_EQ(plain.end(), 0) << plain.said();

    std::string keys =
        "Down Right Right Down Left Escape "         // changes the mode on the Audio page
        "Down Down Down Return Down Return Escape "  // changes the sound device on the same page
        "Up Up Up Up Left ";
    // Then changes various settings on the Display page. Return selects a setting's next value, or opens a
    // list. In a list, Up and Return choose an item.
    for (int visit = 0; visit < 6; ++visit) keys += "Up Return Up Return Up Return Escape ";
    // Runs without Vulkan, because its driver leaks some memory. The menu would use Vulkan only to list the
    // graphics cards.
    Program changed(there, "-r lantern -n 20",
                    "VK_ICD_FILENAMES=none IVRA_DUMPS=1 IVRA_MENU_TEST=2 IVRA_MENU_KEYS='" + keys + "'");
    EXPECT_EQ(changed.end(), 0) << changed.said();
    std::istringstream settings(there.read("ivra/ivra.ini"));
    std::vector<std::string> chosen;
    for (std::string line; std::getline(settings, line);)
        if (line.find('=') != line.npos && !line.starts_with('#')) chosen.push_back(line);
    EXPECT_THAT(chosen, SizeIs(Ge(15)));
    int memories = 0;
    for (const auto& file : std::filesystem::directory_iterator(here_.path())) {
        if (file.path().extension() != ".bin") continue;
        const std::string memory = file.path().filename();
        EXPECT_TRUE(here_.read(memory) == there.read(memory)) << memory;
        ++memories;
    }
    EXPECT_GT(memories, 5);
}

}  // namespace
}  // namespace ivra
