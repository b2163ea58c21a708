// The menu and the library in the whole program.
#include <gtest/gtest.h>

#include "app/program.h"
#include "host/screen/window_manager.h"

namespace ivra {
namespace {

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
    ASSERT_TRUE(press_key("Ivra", "Return"));  // Ivra's own game waits to be played
    ASSERT_TRUE(program.says("Running")) << program.said();
    ASSERT_TRUE(press_key("Lantern River", "ctrl+c"));
    ASSERT_TRUE(program.says("Finalizing")) << program.said();
    ASSERT_TRUE(press_key("Ivra", "ctrl+q"));
    EXPECT_EQ(program.end(), 0) << program.said();
}

TEST_F(MenuInProgram, GameGoesOnAsIfThereHadBeenNoMenu) {
    Program plain(here_, "-u -r lantern -n 60", "IVRA_PICTURE_FP=1");
    EXPECT_EQ(plain.end(), 0) << plain.said();
    Program with_menu(here_, "-u -r lantern -n 60", "IVRA_PICTURE_FP=1 IVRA_MENU_TEST=20");
    EXPECT_EQ(with_menu.end(), 0) << with_menu.said();
    EXPECT_EQ(pictures_from(0, with_menu.said()), pictures_from(0, plain.said()));
}

}  // namespace
}  // namespace ivra
