// Takes the place of the system's dialogs for files and folders.
#pragma once

#include <SDL3/SDL_hints.h>
#include <gtest/gtest.h>
#include <sys/stat.h>

#include <cstddef>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <string>

#include "base/environment_variable.h"
#include "base/temporary_folder.h"

// Functions of the leak sanitizer. They are null if the tests are built without it.
extern "C" {
[[gnu::weak]] void __lsan_disable();
[[gnu::weak]] void __lsan_enable();
}

namespace ivra {

// SDL runs the program "zenity" to show a dialog. While this object exists, a script takes its place: it
// waits until the test answers. SDL looks for the program only once, before the first dialog, so every test
// of an executable that opens a dialog needs this. SDL leaks the threads that wait for the dialogs, so leaks
// are ignored, too.
class SystemDialogs {
public:
    SystemDialogs() {
        folder_.write("zenity", "#!/bin/sh\ncd '" + folder_.path() + R"('
[ "$1" = --version ] && exec echo 4.0
printf . >> opened
answer=$(timeout 60 head -n 1 answers)
[ "$answer" != fail ] || exit 2
echo "$answer" | grep .
)");
        std::filesystem::permissions(folder_ / "zenity", std::filesystem::perms::owner_all);
        EXPECT_EQ(mkfifo((folder_ / "answers").c_str(), 0600), 0);
        answers_.open(folder_ / "answers", std::ios::in | std::ios::out);  // doesn't wait for a reader
        SDL_SetHint(SDL_HINT_FILE_DIALOG_DRIVER, "zenity");
        if (__lsan_disable) __lsan_disable();
    }
    ~SystemDialogs() {
        if (__lsan_enable) __lsan_enable();
    }
    SystemDialogs(const SystemDialogs&) = delete;
    SystemDialogs& operator=(const SystemDialogs&) = delete;

    // Closes the open dialog. `path` is what the player has chosen, or empty.
    void answer(const std::string& path) { answers_ << path << std::endl; }
    void fail() { answer("fail"); }
    size_t opened() const { return folder_.read("opened").size(); }

private:
    const TemporaryFolder folder_;
    const EnvironmentVariable path_{"PATH", (folder_.path() + ":" + std::getenv("PATH")).c_str()};
    std::fstream answers_;
};

}  // namespace ivra
