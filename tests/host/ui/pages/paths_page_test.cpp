// This test replaces the program that shows SDL's dialogs. SDL looks for the program only once, before the
// first dialog, so no other test in this executable may open a dialog.
#include <gtest/gtest.h>
#include <sys/stat.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>

#include "base/environment_variable.h"
#include "base/temporary_folder.h"
#include "host/ui/menus_fixture.h"

// Functions of the leak sanitizer. They are null if the tests are built without it.
extern "C" {
[[gnu::weak]] void __lsan_disable();
[[gnu::weak]] void __lsan_enable();
}

namespace ivra {
namespace {

constexpr int last_row = 7;

// SDL runs the program "zenity" to show the dialog. Here, a script takes its place: it waits until the test
// writes the chosen folder.
TEST_F(MenusTest, FocusComesBackFromTheDialogForAFolder) {
    const TemporaryFolder folder;
    const std::string answer = folder / "answer", program = folder / "zenity";
    folder.write("zenity",
                 "#!/bin/sh\n[ \"$1\" = --version ] && echo 4.0 || timeout 60 cat '" + answer + "'\n");
    std::filesystem::permissions(program, std::filesystem::perms::owner_all);
    ASSERT_EQ(mkfifo(answer.c_str(), 0600), 0);
    const EnvironmentVariable path("PATH", (folder.path() + ":" + std::getenv("PATH")).c_str());
    SDL_SetHint(SDL_HINT_FILE_DIALOG_DRIVER, "zenity");

    start(R"({"name": "drive", "title": "Drive", "mach": "hikaru", "sections": [{}]})");
    menus_->open(MenuTab::Paths);
    settle();
    // In the second round, the player moves the focus while the dialog is open. The focus must stay there
    // when the dialog closes.
    for (const bool goes_on : {false, true}) {
        while (focused() != 3) tap(SDLK_DOWN);
        if (__lsan_disable) __lsan_disable();  // SDL leaks the thread that waits for the dialog
        tap(SDLK_RETURN);
        if (__lsan_enable) __lsan_enable();
        ASSERT_TRUE(dialog_.is_open());
        EXPECT_EQ(menus_->menu().focus().help, "");    // so the footer can show a hint about the dialog
        for (int i = 0; i < 2; ++i) tap(SDLK_RETURN);  // a dialog may be slow to appear
        EXPECT_EQ(focused(), -1);
        EXPECT_FALSE(choices_.run().verbose);
        if (goes_on) tap(SDLK_DOWN);
        const std::string chosen = goes_on ? "/elsewhere" : "/somewhere";
        std::ofstream(answer) << chosen << "\n";
        while (dialog_.is_open()) settle();
        settle();
        EXPECT_EQ(focused(), goes_on ? last_row : 3);
        EXPECT_EQ(choices_.run().artwork_dir, chosen);
    }
}

}  // namespace
}  // namespace ivra
