// Plays Ivra's own game as a player does: in a window, with a keyboard.
#include <gmock/gmock.h>

#include <algorithm>
#include <array>
#include <cstdlib>
#include <optional>
#include <set>
#include <vector>

#include "app/program.h"
#include "host/screen/screenshot.h"

namespace ivra {
namespace {

using testing::HasSubstr;

// The number of pixels in which red, green or blue differs by more than 1.
int different_pixels(const Screenshot& a, const Screenshot& b) {
    // Shifts by 0, 8 and 16 take out the three colour parts, and the top byte is ignored. The
    // casts to int let the difference go below zero before std::abs. Parts 0x10 and 0x11 count as
    // equal, 0x10 and 0x12 do not.
    const auto differ = [&](uint32_t x, uint32_t y) {
        return std::ranges::any_of(std::array{0, 8, 16}, [&](int part) {
            return std::abs(static_cast<int>(a.at(x, y) >> part & 0xFF) -
                            static_cast<int>(b.at(x, y) >> part & 0xFF)) > 1;
        });
    };
    int count = 0;
    // The bounds come from `a` alone, so `b` must be at least as large.
    for (uint32_t y = 0; y < a.height(); ++y)
        for (uint32_t x = 0; x < a.width(); ++x) count += differ(x, y);
    return count;
}

// Clicks on the first menu of the window's menu bar, and chooses the first item.
bool choose_first_menu_item(const std::string& window) {
    // The title stands between single quotes in the shell command, so it must not contain one.
    // xdotool reads it as a pattern, waits for a match, and passes the window on as %1, which
    // makes 20 10 a position inside that window. If no window appears, timeout ends the wait with
    // a status other than 0.
    return std::system(("timeout 60 xdotool search --sync --onlyvisible --name '" + window +
                        "' windowactivate --sync mousemove --window %1 20 10 click 1 key Down Up Return")
                           .c_str()) == 0;
}

class Play : public testing::Test {
protected:
    void SetUp() override {
        // GTEST_SKIP returns from SetUp, and the body of the test is then not run.
        if (!XDisplay::is_there()) GTEST_SKIP() << "neither a display nor Xvfb";
        WindowManager::is_there();  // starts the window manager that all windows need
    }
    // Each test gets a new fixture and so a new folder, but all programs within one test share it.
    // That is how a later run finds what an earlier one has saved.
    const TemporaryFolder here_;
};

TEST_F(Play, MemoriesAreKeptFromRunToRun) {
    Program first(here_, "-r lantern -u -n 3");
    // The constructor of Program already starts Ivra. Only end() makes sure that the first run is
    // over before the second one starts in the same folder.
    EXPECT_EQ(first.end(), 0) << first.said();
    Program second(here_, "-r lantern -u -n 3");
    EXPECT_EQ(second.end(), 0);
    for (const char* memory : {"nvram", "mie_eeprom", "main_eeprom", "clock"}) {
        // The closing quote is left out, so the text matches whatever follows the path. The first
        // run must not print it, because nothing has been saved in the new folder yet.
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
    // Frames 20 to 24 give five lines. The loading run is searched from frame 0, so the comparison
    // also fails if it prints a picture from before the saved frame.
    const std::vector<std::string> pictures = pictures_from(20, saves.said());
    EXPECT_EQ(std::set(pictures.begin(), pictures.end()).size(), 5U) << "the game stands still";
    EXPECT_EQ(pictures_from(0, loads.said()), pictures);

    Program refuses(here_, "-r lantern -n 40 -l ivra-games.json");
    // end() returns -1 after a crash, so 1 means that the program itself gave up.
    EXPECT_EQ(refuses.end(), 1);
}

// Compares Vulkan's pictures with OpenGL's pictures: a game with a three-pass filter, and the menu in front
// of it.
TEST_F(Play, VulkanShowsWhatOpenGlShows) {
    // Program redirects the folders for settings and cache, but not the one for data. HOME is
    // therefore set to the test's folder below, which makes this the place where the player's own
    // filters lie.
    const std::string filters = here_ / ".local/share/ivra/filters";
    std::filesystem::create_directories(filters);
    std::filesystem::copy(IVRA_SOURCE_DIR "/data/filters", filters);
    // The preset names its shaders without a folder, so it is written next to the copied ones.
    here_.write(".local/share/ivra/filters/three.glslp",
                "shaders = 3\nshader0 = tube-glow.glsl\nscale0 = 0.5\nfilter_linear0 = true\n"
                "shader1 = tube.glsl\nfilter_linear1 = true\nshader2 = scanlines.glsl\n");
    // The name of the interface is both the `api` setting and the start of the screenshots' names.
    // The two runs can thus share a folder without overwriting each other's pictures.
    const auto play = [&](const std::string& interface) {
        std::filesystem::create_directories(here_ / "ivra");
        here_.write("ivra/ivra.ini",
                    "[display]\nfilter = three\nwindow = 800x600\napi = " + interface + "\n");
        // Vulkan drivers keep some memory until the program ends, which would be reported as a leak.
        Program program(
            here_, "-u -r lantern -n 31",
            "HOME='" + here_.path() + "' IVRA_MENU_TEST=30 IVRA_MENU_PAGE=2 IVRA_WINDOW_SHOT=" + interface +
                " IVRA_SCREENSHOT_EVERY=30" + (interface == "vulkan" ? " ASAN_OPTIONS=detect_leaks=0" : ""));
        EXPECT_EQ(program.end(), 0) << program.said();
        // Without these two checks, the comparison would also pass if both runs left out the
        // filter or drew with the same interface.
        EXPECT_THAT(program.said(), HasSubstr("three.glslp', 3 passes\n"));
        EXPECT_THAT(program.said(), HasSubstr(interface == "vulkan" ? "renderer: Vulkan" : "renderer: GL"));
    };
    play("opengl");
    play("vulkan");
    // OpenGL and Vulkan may round differently, so a few pixels at edges can differ.
    for (const std::string shown : {"-game-000030.ppm", "-menu-000030.ppm"})
        EXPECT_LT(
            different_pixels(Screenshot(here_ / ("opengl" + shown)), Screenshot(here_ / ("vulkan" + shown))),
            20)
            << shown;
}

// The games folder has a set of the same name. SDL runs the program "zenity" to let the player pick an
// archive. Here, a script takes its place.
TEST_F(Play, OpenedGameIsReadFromItsOwnFolder) {
    if (!can_press_keys()) GTEST_SKIP() << "no jwm or xdotool";
    // Both archives have the same name and content, so only the path in the output tells which one
    // was read.
    for (const char* folder : {"games", "elsewhere"}) {
        std::filesystem::create_directory(here_ / folder);
        std::filesystem::copy(IVRA_SOURCE_DIR "/data/roms/lantern.zip", here_ / folder);
    }
    const std::string archive = here_ / "elsewhere/lantern.zip";
    // The script answers a call with --version with 4.0, and any other call with the path of the
    // archive, just as zenity prints the player's choice. PATH below starts with this folder, so
    // the script is found before an installed zenity.
    const std::string picker =
        here_.write("zenity", "#!/bin/sh\n[ \"$1\" = --version ] && echo 4.0 || echo '" + archive + "'\n");
    std::filesystem::permissions(picker, std::filesystem::perms::owner_all);
    // SDL leaks the thread that waits for the dialog.
    Program program(here_, "-R games",
                    "ASAN_OPTIONS=detect_leaks=0 IVRA_LOG_REPEATS=1 SDL_FILE_DIALOG_DRIVER=zenity PATH='" +
                        here_.path() + "':$PATH");
    // says() blocks until the line arrives, which keeps the click from coming before the program
    // has got to its library.
    ASSERT_TRUE(program.says("library: ")) << program.said();
    ASSERT_TRUE(choose_first_menu_item("Ivra"));  // FILE, "Open game..."
    ASSERT_TRUE(program.says("Running")) << program.said();
    EXPECT_THAT(program.said(), HasSubstr(" bytes from '" + archive + ": "));
    EXPECT_THAT(program.said(), Not(HasSubstr(here_ / "games/lantern.zip")));
    program.signal(SIGHUP);
    EXPECT_EQ(program.end(), 0) << program.said();
}

TEST_F(Play, WindowIsAsLargeAsAllElseOnTheDesktopUntilThePlayerChooses) {
    std::filesystem::create_directories(here_ / "ivra");
    // At scale 2, a window without a setting is 2 * 640 = 1280 pixels wide. In the last row the
    // player's own `window = 1` wins over the desktop, and the width stays 640.
    const struct {
        const char *desktop, *setting;
        uint32_t width;
    } starts[] = {{"1", "# window =\n", 640}, {"2", "# window =\n", 1280}, {"2", "window = 1\n", 640}};
    for (const auto& [desktop, setting, width] : starts) {
        SCOPED_TRACE(desktop + std::string(", ") + setting);
        here_.write("ivra/ivra.ini", std::string("[display]\n") + setting);
        Program program(
            here_, "-r lantern -u -n 1",
            std::string("IVRA_WINDOW_SHOT=shot IVRA_SCREENSHOT_EVERY=1 SDL_VIDEO_X11_SCALING_FACTOR=") +
                desktop);
        EXPECT_EQ(program.end(), 0) << program.said();
        EXPECT_EQ(Screenshot(here_ / "shot-game-000001.ppm").width(), width);
        // The line must still be there unchanged after the run: a size taken from the desktop is
        // not written down as if the player had chosen it.
        EXPECT_THAT(here_.read("ivra/ivra.ini"), HasSubstr(std::string("\n") + setting));
    }
}

TEST_F(Play, FullScreenNeedsNoWindowManagerButIsLeftToASlowOne) {
    // This display belongs to the test alone, and the test starts no window manager on it.
    const Xvfb display;
    if (display.name().empty()) GTEST_SKIP() << "no Xvfb";
    const auto expect_size = [&](uint32_t width, uint32_t height) {
        Program program(here_, "-r lantern -f -u -n 1",
                        "IVRA_WINDOW_SHOT=shot IVRA_SCREENSHOT_EVERY=1 DISPLAY=" + display.name());
        EXPECT_EQ(program.end(), 0) << program.said();
        const Screenshot shot(here_ / "shot-game-000001.ppm");
        EXPECT_EQ(shot.width(), width);
        EXPECT_EQ(shot.height(), height);
    };
    expect_size(1920, 1200);
    // Sets the property with which a window manager announces that it supports full screen, though
    // none is running. Ivra then leaves the resizing to it, and the window keeps its 640x480. The
    // check without the promise must come first. Where xprop fails, the second check is left out.
    const std::string promise = "xprop -display " + display.name() +
                                " -root -f _NET_SUPPORTED 32a -set _NET_SUPPORTED _NET_WM_STATE_FULLSCREEN";
    if (std::system(promise.c_str()) == 0) expect_size(640, 480);
}

TEST_F(Play, BezelsLieInIvrasOwnFolder) {
    std::filesystem::create_directories(here_ / "ivra/artwork");
    // The text is not a valid PNG. The error with the full path proves that Ivra looked here, and
    // the exit status 0 that a bad bezel does not stop the game.
    const std::string bezel = here_.write("ivra/artwork/lantern_bezel.png", "no picture");
    Program program(here_, "-r lantern -u -n 1");
    EXPECT_EQ(program.end(), 0);
    EXPECT_THAT(program.said(), HasSubstr("ERROR: bezel: '" + bezel + "': "));
}

TEST_F(Play, ClosedTerminalEndsTheGameAsAClosedWindowDoes) {
    Program program(here_, "-r lantern");
    ASSERT_TRUE(program.says("Running")) << program.said();
    // The process number is that of timeout, which replaced the shell and passes the signal on to
    // Ivra. Without -n the game has no last frame, so end() would otherwise wait until the time
    // limit.
    program.signal(SIGHUP);
    EXPECT_EQ(program.end(), 0);
    EXPECT_TRUE(std::filesystem::exists(here_ / "ivra/saves/lantern/nvram"));
}

// When the computer shuts down, the display server may end before Ivra.
TEST_F(Play, MemoriesAreKeptWhereTheDisplayEndsFirst) {
    std::filesystem::create_directories(here_ / "ivra");
    for (const std::string interface : {"opengl", "vulkan"}) {
        here_.write("ivra/ivra.ini", "[display]\napi = " + interface + "\n");
        for (const bool is_asked : {false, true}) {
            SCOPED_TRACE(interface + (is_asked ? ", asked to end" : ""));
            // The optional lets reset() end the display while the program, declared after it, is
            // still running.
            std::optional<Xvfb> display(std::in_place);
            if (display->name().empty()) GTEST_SKIP() << "no Xvfb";
            Program program(here_, "-r lantern", "IVRA_PICTURE_FP=1 DISPLAY=" + display->name());
            // The space after 3 keeps frames such as 30 from matching. Waiting for this frame
            // makes sure that the game is running when its display goes away.
            ASSERT_TRUE(program.says("PICFP frame=3 ")) << program.said();
            if (is_asked) program.signal(SIGTERM);
            display.reset();
            // Any exit status will do here, as long as the program did not crash.
            EXPECT_NE(program.end(), -1) << program.said();
            // remove() returns true only if the file was there. It also clears the way for the
            // next round, which could otherwise pass with the memory of this one.
            EXPECT_TRUE(std::filesystem::remove(here_ / "ivra/saves/lantern/nvram")) << program.said();
        }
    }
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
    // The key F7 has changed a setting, which must have reached the file by the time the program
    // has ended.
    EXPECT_THAT(here_.read("ivra/ivra.ini"), HasSubstr("\nhide_cursor = on\n"));
}

}  // namespace
}  // namespace ivra
