/*
 * Checks that the geometry from shown_picture() agrees with what the window really shows, so that
 * aiming hits the spot the player sees. The fixture opens a window of 1000 by 600, shows a test
 * card and reads the window's screenshot back, and the tests compare its pixels with aim_at().
 * Other tests move the window or switch full screen and compare display_area() with the display's
 * bounds. In the fixture, make_bezel() must come before show(), and so must open(). The last test
 * starts its own program again to get a process without a window manager.
 */
#include "host/run/shown_picture.h"

#include <cstdlib>
#include <filesystem>
#include <functional>

#include "base/shell.h"
#include "host/render/png_file.h"
#include "host/screen/screenshot.h"
#include "host/screen/test_card.h"
#include "host/screen/window_test.h"
#include "platform/window_manager.h"

namespace ivra {
namespace {

// The display is declared last and so destroyed first, while the folder for its screenshots and
// the call records used by its picture still exist.
class ShownPictureTest : public WindowTest {
protected:
    // Shows a frame and returns a screenshot of the window.
    Screenshot show(uint32_t wide_columns) {
        display_->attach({"Test Card", std::make_unique<TestPicture>(calls_), wide_columns});
        if (has_bezel_) display_->set_bezel(Bezel::Image, folder_ / "bezel.png");
        // The frame number 1 becomes part of the screenshot's name below. A second show() in the
        // same test writes the same file again.
        display_->show(std::make_shared<TestScene>(uint8_t{0}), 1, false);
        display_->pictures();  // waits for the drawing thread
        return Screenshot(folder_ / "window-game-000001.ppm");
    }
    void open(Aspect aspect) {
        RunOptions options;
        options.display.window_width = 1000;
        options.display.window_height = 600;
        options.display.aspect = aspect;
        ScreenSwitches switches;
        switches.window_screenshots = folder_ / "window";
        switches.screenshot_every = 1;
        display_ = make_display(options, switches);
        ASSERT_TRUE(display_);
    }
    void make_bezel() {
        // The bezel has the window's shape, so one of its pixels covers 10 by 10 window pixels.
        // The hole spans columns 20 to 59 and rows 10 to 49, and its middle is left of the
        // window's middle, so a geometry that merely centres the picture fails. Only alpha is set:
        // the opaque part is black, which the hit test needs in order to read it as outside the
        // picture.
        Image bezel{100, 60, std::vector<uint8_t>(size_t{4} * 100 * 60)};
        for (uint32_t i = 0; i < 100 * 60; ++i)
            bezel.pixels[4 * i + 3] =
                i % 100 >= 20 && i % 100 < 60 && i / 100 >= 10 && i / 100 < 50 ? 0 : 255;
        write_png(folder_ / "bezel.png", bezel);
        has_bezel_ = true;
    }
    // Waits for the window manager, which may take its time on a busy computer.
    static bool becomes_true(const std::function<bool()>& condition) {
        constexpr uint64_t patience = 60'000;  // ms
        for (const uint64_t end = SDL_GetTicks() + patience; SDL_GetTicks() < end; SDL_Delay(1)) {
            // SDL learns of moves and size changes from events, so without this the condition
            // could stay false until the time runs out.
            SDL_PumpEvents();
            if (condition()) return true;
        }
        return false;
    }
    const TemporaryFolder folder_;
    TestPicture::Calls calls_;
    std::unique_ptr<Display> display_;
    bool has_bezel_ = false;
};

TEST_F(ShownPictureTest, PlayersHitWhatTheySee) {
    for (const bool has_bezel : {false, true}) {
        if (has_bezel) make_bezel();
        open(Aspect::Standard);
        const Screenshot seen = show(0);
        const PictureGeometry shown = shown_picture(*display_);
        for (uint32_t x = 0; x < 1000; ++x) {
            // Walks down the window's diagonal, from the top left corner to the bottom right: x =
            // 500 gives y = 300. Black means that no picture is there, so this relies on a test
            // card without black on this line.
            const uint32_t y = x * 600 / 1000;
            EXPECT_EQ(aim_at(shown, x, y, {}).off_screen, seen.at(x, y) == 0) << x << ", " << y;
        }
    }
}

TEST_F(ShownPictureTest, OnlyTheGamesOwnColumnsOfAWidePictureAreHit) {
    open(Aspect::Wide);
    const Screenshot seen = show(640);
    const PictureGeometry shown = shown_picture(*display_);
    // Aim runs from 0 to 1 over the game's own 640 columns, so the added columns lie below 0 and
    // above 1. If 80 were added on each side, the window's edges would be at about -0.125 and
    // 1.125.
    const double widened = calls_.settings.widen / 640.0;
    ASSERT_GT(widened, 0);
    EXPECT_NE(seen.at(0, 300), 0U);
    EXPECT_NEAR(aim_at(shown, 0, 300, {}).x, -widened, 0.002);
    EXPECT_NEAR(aim_at(shown, 999, 300, {}).x, 1 + widened, 0.002);
}

// After full screen, SDL reports a wrong position until the window is moved.
TEST_F(ShownPictureTest, LightGunsAimAtTheWholeDisplayWhereverTheWindowIs) {
    if (!WindowManager::is_there()) GTEST_SKIP() << "no window manager";
    open(Aspect::Standard);
    SDL_Rect bounds{};
    SDL_GetDisplayBounds(SDL_GetPrimaryDisplay(), &bounds);
    // Two different corners show that the position is read anew and not kept from the first round.
    for (const SDL_Point corner : {SDL_Point{300, 200}, SDL_Point{500, 100}}) {
        const auto aims_from_corner = [&] {
            // The display's area is measured from the window's own corner. With the window at
            // (300, 200) on a display that starts at (0, 0), the area starts at (-300, -200).
            const PictureGeometry::Area display = shown_picture(*display_).display_area();
            return display.x == bounds.x - corner.x && display.y == bounds.y - corner.y &&
                   display.width == bounds.w && display.height == bounds.h;
        };
        SDL_SetWindowPosition(display_->sdl_window(), corner.x, corner.y);
        // The window manager moves the window in its own time, so the test must wait before it
        // goes on.
        ASSERT_TRUE(becomes_true(aims_from_corner));
        display_->toggle_full_screen();
        ASSERT_TRUE(becomes_true([&] { return display_->is_full_screen(); }));
        EXPECT_EQ(shown_picture(*display_).display_area().x, 0);
        display_->toggle_full_screen();
        ASSERT_TRUE(becomes_true(aims_from_corner)) << "after full screen";
    }
}

TEST_F(ShownPictureTest, ClosedWindowHasNoPosition) {
    open(Aspect::Standard);
    // Both handles must be fetched while the window exists, because its properties go away with
    // it.
    const SDL_PropertiesID properties = SDL_GetWindowProperties(display_->sdl_window());
    void* const x_display = SDL_GetPointerProperty(properties, SDL_PROP_WINDOW_X11_DISPLAY_POINTER, nullptr);
    const auto x_window =
        static_cast<unsigned long>(SDL_GetNumberProperty(properties, SDL_PROP_WINDOW_X11_WINDOW_NUMBER, 0));
    EXPECT_TRUE(window_position(x_display, x_window));
    display_.reset();
    EXPECT_FALSE(window_position(x_display, x_window));
    // Under Wayland, SDL sets no X11 display property, so the lookup above would return its
    // default, a null pointer.
    EXPECT_FALSE(window_position(nullptr, x_window)) << "Wayland";
}

// Without a window manager, SDL does not notice that the window has moved into the display's corner. This
// test needs a process of its own, because the other tests start a window manager.
TEST(ShownPicture, FullScreenIsTheWholeDisplayWithoutAWindowManager) {
    constexpr const char* is_alone = "IVRA_TEST_ALONE";
    // The first run only starts the child and checks its exit status. The child finds the variable
    // set and goes on to the real test; without this check it would start children without end.
    // The filter's dot keeps out the tests of ShownPictureTest.
    if (!std::getenv(is_alone)) {
        const std::string program = shell_word(std::filesystem::read_symlink("/proc/self/exe"));
        const std::string command = is_alone + ("=1 " + program) + " --gtest_filter=ShownPicture.*";
        EXPECT_EQ(std::system(command.c_str()), 0);
        return;
    }
    if (!XDisplay::is_there()) GTEST_SKIP() << "neither a display nor Xvfb";
    // SDL reads this hint when its video subsystem starts, so it must be set first.
    SDL_SetHint(SDL_HINT_VIDEO_X11_SCALING_FACTOR, "1");
    ASSERT_TRUE(SDL_InitSubSystem(SDL_INIT_VIDEO)) << SDL_GetError();
    RunOptions options;
    options.display.fullscreen = true;
    const std::unique_ptr<Display> display = make_display(options, {});
    ASSERT_TRUE(display);
    const PictureGeometry full = shown_picture(*display);
    EXPECT_GT(full.window_width, 640);
    EXPECT_EQ(full.display_area().width, full.window_width);
    EXPECT_EQ(full.display_area().x, 0);
    EXPECT_EQ(full.display_area().y, 0);
    display->toggle_full_screen();
    const PictureGeometry windowed = shown_picture(*display);
    // The window has left the display's corner, so the display now begins to the left of it and
    // above it.
    EXPECT_LT(windowed.display_area().x, 0);
    EXPECT_LT(windowed.display_area().y, 0);
}

}  // namespace
}  // namespace ivra
