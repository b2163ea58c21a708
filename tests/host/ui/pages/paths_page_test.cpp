#include <gtest/gtest.h>

#include "host/ui/menus_fixture.h"
#include "host/ui/system_dialogs.h"

namespace ivra {
namespace {

constexpr int last_row = 7;

TEST_F(MenusTest, FocusComesBackFromTheDialogForAFolder) {
    SystemDialogs dialogs;
    start(R"({"name": "drive", "title": "Drive", "mach": "hikaru", "sections": [{}]})");
    menus_->open(MenuTab::Paths);
    settle();
    // In the second round, the player moves the focus while the dialog is open. The focus must stay there
    // when the dialog closes.
    for (const bool goes_on : {false, true}) {
        while (focused() != 3) tap(SDLK_DOWN);
        tap(SDLK_RETURN);
        ASSERT_TRUE(dialog_.is_open());
        EXPECT_EQ(menus_->menu().focus().help, "");    // so the footer can show a hint about the dialog
        for (int i = 0; i < 2; ++i) tap(SDLK_RETURN);  // a dialog may be slow to appear
        EXPECT_EQ(focused(), -1);
        EXPECT_FALSE(choices_.run().verbose);
        if (goes_on) tap(SDLK_DOWN);
        const std::string chosen = goes_on ? "/elsewhere" : "/somewhere";
        dialogs.answer(chosen);
        while (dialog_.is_open()) settle();
        settle();
        EXPECT_EQ(focused(), goes_on ? last_row : 3);
        EXPECT_EQ(choices_.run().artwork_dir, chosen);
    }

    // After a dialog that fails, the row's button can be pressed again.
    while (focused() != 3) tap(SDLK_DOWN);
    tap(SDLK_RETURN);
    dialogs.fail();
    while (dialog_.is_open()) settle();
    EXPECT_TRUE(dialog_.folder_dialog_failed());
    for (int i = 0; i < 2; ++i) tap(SDLK_RETURN);

    // The player leaves the menu, and cancels the dialog after that.
    ASSERT_TRUE(dialog_.is_open());
    tap(SDLK_ESCAPE);
    dialogs.answer("");
    while (dialog_.is_open()) settle();
    menus_->open(MenuTab::Paths);
    settle();
    EXPECT_EQ(focused(), 3);
}

}  // namespace
}  // namespace ivra
