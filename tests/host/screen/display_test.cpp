/*
 * Opens real windows and checks, pixel by pixel, what a display puts into them: the game's
 * picture, bezels, glow, borders, filters, menus and the title. A test changes the options if it
 * needs to, calls open(), shows numbered frames of a test card and reads the screenshots that the
 * display writes for them. Drawing runs on another thread, so window() first waits for it through
 * pictures(). The test card also records what was asked of it in calls_, from which the tests tell
 * when frames were taken, drawn, restored or released.
 */
#include "host/screen/display.h"

#include <SDL3/SDL.h>
#include <gmock/gmock.h>

#include "base/environment_variable.h"
#include "base/temporary_folder.h"
#include "host/gl/gl_graphics.h"
#include "host/render/png_file.h"
#include "host/screen/screenshot.h"
#include "host/screen/test_card.h"
#include "host/screen/window_test.h"
#include "host/vk/validated_vulkan.h"

namespace ivra {
namespace {

using testing::HasSubstr;

// In the 0xRRGGBB order of Screenshot::at(). The test card is blue at its left edge, yellow at its
// right, red at the top and green at the bottom, each in the middle of that edge.
constexpr uint32_t red = 0xFF0000, green = 0x00FF00, blue = 0x0000FF, yellow = 0xFFFF00, white = 0xFFFFFF;

// Options and switches take effect in open(), so a test sets them before it. The display is
// declared last and so destroyed first, while its folder and call records still exist.
class DisplayTest : public WindowTest {
protected:
    void SetUp() override {
        WindowTest::SetUp();
        options_.display.window_width = 1280;
        options_.display.window_height = 720;
        // These are the beginnings of file names, not folders: frame 7 gives
        // window-game-000007.ppm and picture-000007.ppm.
        switches_.window_screenshots = folder_ / "window";
        switches_.screenshots = folder_ / "picture";
        switches_.screenshot_every = 1;
    }

    // A test may call this again. The new display then replaces the old one, and its picture
    // writes to the same call records.
    void open(uint32_t wide_columns = 0) {
        display_ = make_display(options_, switches_);
        ASSERT_TRUE(display_);
        display_->attach({"Test Card", std::make_unique<TestPicture>(calls_), wide_columns});
    }
    void show(uint32_t frame, uint8_t number = 0, bool late = false) {
        display_->show(std::make_shared<TestScene>(number), frame, late);
    }
    // Returns the screenshot that was taken when this frame was shown.
    Screenshot window(uint32_t frame, const char* name = "game") {
        display_->pictures();  // waits for the drawing thread
        char file[64];
        std::snprintf(file, sizeof file, "window-%s-%06u.ppm", name, frame);
        return Screenshot(folder_ / file);
    }
    std::string title() const { return SDL_GetWindowTitle(display_->sdl_window()); }

    const TemporaryFolder folder_;
    RunOptions options_;
    ScreenSwitches switches_;
    TestPicture::Calls calls_;
    std::unique_ptr<Display> display_;
};

TEST_F(DisplayTest, GamesPictureStandsInTheMiddleOfTheWindow) {
    options_.display.scale = 2;
    open();
    EXPECT_EQ(display_->picture_inputs().scale, 2U);
    // The picture has the shape 4:3, so 720 rows need 960 columns, and (1280 - 960) / 2 = 160 stay
    // free on each side. Columns 160 to 1119 are therefore the picture, and 159 and 1120 are
    // black.
    EXPECT_EQ(display_->picture_place(), (Area{160, 0, 960, 720}));
    show(7);
    const Screenshot shot = window(7);
    ASSERT_EQ(shot.width(), 1280U);
    EXPECT_EQ(shot.at(159, 360), 0U);
    EXPECT_EQ(shot.at(160, 360), blue);
    EXPECT_EQ(shot.at(1119, 360), yellow);
    EXPECT_EQ(shot.at(1120, 360), 0U);
    EXPECT_EQ(shot.at(640, 0), red);
    EXPECT_EQ(shot.at(640, 719), green);
    // The picture's own screenshot has the size at which it was drawn, 640 by 480 times the scale
    // of 2, whatever the size of the window.
    const Screenshot picture(folder_ / "picture-000007.ppm");
    EXPECT_EQ(picture.width(), 1280U);
    EXPECT_EQ(picture.height(), 960U);
    EXPECT_EQ(picture.at(640, 0), red);
}

TEST_F(DisplayTest, VulkanShowsTheSame) {
    keep_vulkan();
    const EnvironmentVariable beside_ivras_data("APPIMAGE", IVRA_SOURCE_DIR "/Ivra.AppImage");
    std::vector<Screenshot> windows;
    options_.display.filter = "tube";
    for (const bool vulkan : {false, true}) {
        options_.display.vulkan = vulkan;
        testing::internal::CaptureStdout();
        open();
        EXPECT_NE(title().find(vulkan ? "[Vulkan]" : "[OpenGL]"), std::string::npos);
        display_->set_bezel(Bezel::Blur, "");
        display_->set_border({.enabled = true, .size = 4});
        show(1);
        show(2, 1);
        // window() waits for the drawing thread, so the screenshot is complete and the filter's
        // message has been captured before the next line reads it.
        windows.push_back(window(2));
        EXPECT_THAT(testing::internal::GetCapturedStdout(), HasSubstr("tube.glslp', 2 passes\n"));
        display_.reset();
    }
    // The loops below read 1280 by 720 pixels from both screenshots, so they make sense only for
    // windows of one size.
    ASSERT_EQ(windows[0].width(), windows[1].width());
    int most = 0;
    for (uint32_t y = 0; y < 720; ++y)
        for (uint32_t x = 0; x < 1280; ++x)
            for (const unsigned shift : {0U, 8U, 16U})
                most = std::max(most, std::abs(static_cast<int>(windows[0].at(x, y) >> shift & 0xFF) -
                                               static_cast<int>(windows[1].at(x, y) >> shift & 0xFF)));
    // The limit holds for each colour channel on its own: 0x50 beside 0x52 passes, and 0x50 beside
    // 0x53 does not.
    EXPECT_LE(most, 2) << "each pass rounds";
}

TEST_F(DisplayTest, WithoutVulkanOpenGlPlays) {
    // The Vulkan loader knows the list of drivers under an older and a newer name. Both point to a
    // path that does not exist, so it finds no driver even where one is installed.
    const EnvironmentVariable old_drivers("VK_ICD_FILENAMES", "/nowhere"),
        drivers("VK_DRIVER_FILES", "/nowhere");
    options_.display.vulkan = true;
    testing::internal::CaptureStderr();
    open();
    const std::string told = testing::internal::GetCapturedStderr();
    EXPECT_THAT(told, HasSubstr("ERROR: Vulkan does not work on this computer: using OpenGL\n"));
    EXPECT_EQ(title(), "Ivra - Test Card [OpenGL]");
}

TEST_F(DisplayTest, WideGamesFillTheWindowAndHaveNoBezel) {
    options_.display.aspect = Aspect::Wide;
    open(640);
    display_->set_bezel(Bezel::Image, "");
    // A 16:9 window has room for 480 * 16 / 9 = 853.3 columns. With 108 more on each side, the 640
    // columns become 856, which is enough to fill it.
    EXPECT_EQ(display_->picture_inputs().widen, 108U);
    show(1);
    EXPECT_EQ(window(1).at(1, 360), blue);
    EXPECT_EQ(calls_.settings.widen, 108U);

    // While a game is paused, its picture keeps its shape even if the player changes the aspect ratio.
    options_.display.aspect = Aspect::Standard;
    display_->set_options(options_);
    display_->show_again();
    EXPECT_EQ(window(1, "again").at(1, 360), blue);
    show(2);
    EXPECT_EQ(window(2).at(1, 360), 0U);
    display_->detach();
    EXPECT_EQ(display_->picture_inputs().widen, 0U);
}

TEST_F(DisplayTest, SidesShowABezelOrAGlowAndABorderLiesWithin) {
    open();
    show(1);
    EXPECT_EQ(window(1).at(100, 360), 0U);

    display_->set_bezel(Bezel::Blur, "");
    show(2);
    const Screenshot glow = window(2);
    EXPECT_EQ(glow.at(160, 360), blue);
    // On the left the glow takes the blue of the picture's edge and fades outwards. It has almost
    // no red there, while the right side, next to yellow, has plenty.
    const uint32_t near = glow.at(155, 360) & 0xFF, far = glow.at(5, 360) & 0xFF;
    EXPECT_GT(near, 60U);
    EXPECT_LT(far, near / 2);
    EXPECT_LT(glow.at(155, 360) >> 16, 10U);
    EXPECT_GT(glow.at(1125, 360) >> 16, 60U);

    // The bezel is grey, with a hole in its middle.
    constexpr uint32_t grey = 0x505050;
    Image artwork{160, 90, std::vector<uint8_t>(size_t{4} * 160 * 90, 0x50)};
    for (uint32_t i = 0; i < 160 * 90; ++i) {
        const uint32_t x = i % 160, y = i / 160;
        // Every byte was 0x50, alpha included, so alpha is set here to make the artwork opaque
        // outside the hole. The hole is 80 by 60 at (40, 10). The window is 8 times as large as
        // the artwork, which puts the picture at (320, 80) with 640 by 480 pixels.
        artwork.pixels[4 * i + 3] = x >= 40 && x < 120 && y >= 10 && y < 70 ? 0 : 255;
    }
    write_png(folder_ / "bezel.png", artwork);
    display_->set_bezel(Bezel::Image, folder_ / "bezel.png");
    display_->set_border({.enabled = true, .window_style = false, .size = 4});
    EXPECT_EQ(display_->picture_place(), (Area{320, 80, 640, 480}));
    show(3);
    const Screenshot bezel = window(3);
    EXPECT_EQ(bezel.at(0, 0), grey);
    EXPECT_EQ(bezel.at(310, 300), grey);
    // The border of 4 pixels covers the picture's own edge and not the bezel: columns 320 to 323
    // are white and the picture shows from 324. At the top, rows 80 to 83 are white.
    EXPECT_EQ(bezel.at(323, 300), white);
    EXPECT_EQ(bezel.at(324, 300), blue);
    EXPECT_EQ(bezel.at(640, 84), red);
    EXPECT_EQ(bezel.at(640, 83), white);
}

TEST_F(DisplayTest, FiltersShowPicturesThatAreNotWidened) {
    // The filters are looked up below the home folder, so this must be set before open().
    const EnvironmentVariable home("HOME", folder_.path().c_str());
    const std::string filters = folder_ / ".local/share/ivra/filters/";
    std::filesystem::create_directories(filters);
    std::ofstream(filters + "white.glslp") << "shaders = 1\nshader0 = white.glsl\n";
    // One source holds both shader stages, told apart by VERTEX. The fragment stage ignores the
    // picture and paints white, so a white pixel proves that the filter ran.
    std::ofstream(filters + "white.glsl") << R"(#version 330
#if defined(VERTEX)
in vec4 VertexCoord;
void main() { gl_Position = VertexCoord; }
#else
out vec4 colour;
void main() { colour = vec4(1); }
#endif
)";
    options_.display.filter = "white";
    open();
    show(1);
    EXPECT_EQ(window(1).at(640, 360), white);
    EXPECT_EQ(window(1).at(100, 360), 0U);

    options_.display.aspect = Aspect::Wide;
    open(640);
    show(1);
    EXPECT_EQ(window(1).at(1, 360), blue);

    const std::pair<const char*, const char*> wrong[] = {
        {"missing", "ERROR: filter: 'missing' not found (filters/missing.glslp)\n"},
        {"~/mine/soft.glslp", "ERROR: filter: '~/mine/soft.glslp' is a file, not a filter's name: "},
        {"/mine/soft.glslp", "/.local/share/ivra/filters, and choose 'soft'\n"},
    };
    // A wrong filter name is reported but does not stop the display: open() still expects to get
    // one.
    for (const auto& [name, line] : wrong) {
        options_.display.filter = name;
        testing::internal::CaptureStderr();
        open();
        EXPECT_THAT(testing::internal::GetCapturedStderr(), HasSubstr(line));
    }
}

TEST_F(DisplayTest, FullScreenAndBackKeepsThePlayersSize) {
    if (!WindowManager::is_there()) GTEST_SKIP() << "no window manager";
    open();
    show(1);
    ASSERT_TRUE(SDL_SetWindowSize(display_->sdl_window(), 1000, 700));
    // A window manager changes sizes in its own time. Without this wait, full screen could begin
    // before the new size is known, and there would be no 1000 by 700 to return to.
    SDL_SyncWindow(display_->sdl_window());
    display_->toggle_full_screen();
    const WindowSize full = display_->window_pixels();
    EXPECT_GT(full.width, 1280U);
    display_->show_again();  // redraws the window without a new frame, as in a paused game
    EXPECT_EQ(window(1, "again").width(), full.width);
    // The window was drawn again in its new size, but the game's picture was drawn just once, for
    // frame 1.
    EXPECT_EQ(calls_.drawn, 1U);
    display_->toggle_full_screen();
    EXPECT_EQ(display_->window_pixels(), (WindowSize{1000, 700}));
}

TEST_F(DisplayTest, MaximisedWindowTakesAChosenSize) {
    if (!WindowManager::is_there()) GTEST_SKIP() << "no window manager";
    open();
    SDL_MaximizeWindow(display_->sdl_window());
    SDL_SyncWindow(display_->sdl_window());
    EXPECT_GT(display_->window_pixels().width, 1280U);
    display_->set_windowed_size({800, 600});
    EXPECT_EQ(display_->window_pixels(), (WindowSize{800, 600}));
    // The wanted size follows the choice too, and not the size the window had while maximised.
    EXPECT_EQ(display_->wanted_size(), (WindowSize{800, 600}));
}

TEST_F(DisplayTest, DrawsOneFrameWhileTheNextIsMade) {
    for (const bool late : {false, true}) {
        switches_.late_draw = late;
        open();
        // Clears the counts of the round before. The picture writes to this same object, so it is
        // emptied in place after open().
        calls_ = {};
        show(1);
        // With late drawing, frame 1 must still be waiting here. Without it, the drawing thread
        // may or may not have finished, so nothing is checked.
        EXPECT_TRUE(!late || calls_.drawn == 0);
        show(2);
        show(3);
        EXPECT_EQ(calls_.taken, 3U);
        // Waits until the drawing thread has caught up, which makes the count of 3 certain in both
        // modes.
        const std::unique_ptr<ScreenPictures> held = display_->pictures();
        EXPECT_EQ(calls_.drawn, 3U);
        show(4);
        display_->restore(held.get());
        // The pictures were held before frame 4 was shown, so the state that comes back is the one
        // after three frames.
        EXPECT_EQ(calls_.restored, 3U);
        calls_.traced = true;
        show(5);
        // Nothing waits for the drawing thread here, so a traced picture must be drawn by the time
        // show() returns, even with late drawing.
        EXPECT_EQ(calls_.drawn, 5U);
        display_.reset();
        EXPECT_TRUE(calls_.released);
    }
}

TEST_F(DisplayTest, TellsFingerprints) {
    switches_.picture_fingerprints = switches_.window_fingerprints = true;
    open();
    testing::internal::CaptureStderr();
    display_->show(std::make_shared<TestScene>(0, true), 12, false);
    // The fingerprints are told while drawing, so the drawing must end before the captured text is
    // read.
    display_->pictures();
    const std::string told = testing::internal::GetCapturedStderr();
    EXPECT_THAT(told, HasSubstr("PICFP frame=12 fp=4bd87a07a4536325\n"));  // a black picture of 640 by 480
    EXPECT_THAT(told, HasSubstr("WINFP game frame=12 size=1280x720 fp="));
    EXPECT_EQ(window(12).at(640, 360), 0U);
}

TEST_F(DisplayTest, SaysOnceWhetherFramesWaitForTheDisplay) {
    options_.display.vsync = Vsync::Adaptive;
    testing::internal::CaptureStdout();
    testing::internal::CaptureStderr();
    open();
    // Frames 1 and 3 are late, and 2 and 4 are on time, so the display switches between waiting
    // and not waiting several times.
    for (uint32_t frame = 1; frame <= 4; ++frame) show(frame, 0, frame % 2);
    // Closing the display first makes sure that the drawing is over before the text is collected.
    display_.reset();
    const std::string told = testing::internal::GetCapturedStdout() + testing::internal::GetCapturedStderr();
    const auto times = [&](std::string_view text) {
        size_t count = 0;
        for (size_t at = told.find(text); at != told.npos; at = told.find(text, at + 1)) ++count;
        return count;
    };
    // Whether vsync works depends on the driver, so either message will do, but only one of them
    // and only once in four frames.
    EXPECT_EQ(times("screen: the frames on time wait for the display") + times("ERROR: screen: no vsync"), 1U)
        << told;
}

TEST_F(DisplayTest, TroubleWithTheCardReachesTheMainThread) {
    open();
    calls_.in_trouble = true;
    show(1);
    // Frame 1 fails on the drawing thread after its show() has returned, so the next call on the
    // main thread is the one that throws. Once the trouble is over, frame 3 goes through.
    EXPECT_THROW(show(2), RendererFailed);
    calls_.in_trouble = false;
    show(3);

    struct Unprepared : TestPicture {
        using TestPicture::TestPicture;
        // Preparing belongs to attach(), so a failure here comes out of that call and not out of a
        // later show().
        void prepare(Drawing&, const Progress&) override { renderer_fatal("no program"); }
    };
    EXPECT_THROW(display_->attach({"Test Card", std::make_unique<Unprepared>(calls_), 0}), RendererFailed);
}

TEST_F(DisplayTest, ClosingTheWindowEndsThePreparations) {
    struct Endless : TestPicture {
        using TestPicture::TestPicture;
        void prepare(Drawing&, const Progress& progress) override {
            while (progress(1, 1000)) continue;
        }
    };
    open();
    SDL_Event closed{.type = SDL_EVENT_QUIT};
    SDL_PushEvent(&closed);
    // The preparation ends only when progress() returns false, so attach() would never return if
    // the queued event went unnoticed.
    display_->attach({"Test Card", std::make_unique<Endless>(calls_), 0});
    EXPECT_TRUE(SDL_HasEvent(SDL_EVENT_QUIT));  // the event stays in the queue for the run loop
    // Without this, a later test in the same process would find the event and take its window for
    // closed.
    SDL_FlushEvent(SDL_EVENT_QUIT);
}

TEST_F(DisplayTest, AnotherGraphicsInterfaceGetsAWindowOfItsOwn) {
    bool has_met_window = false;
    // The interfaces are tried in order. The first one is given a window but makes nothing of it,
    // so the second must follow.
    const GraphicsInterface interfaces[] = {{.name = "Paint",
                                             .make =
                                                 [&](SDL_Window* window) {
                                                     has_met_window = window != nullptr;
                                                     return nullptr;
                                                 }},
                                            open_gl()};
    testing::internal::CaptureStderr();
    display_ = make_display(interfaces, options_, switches_);
    EXPECT_EQ(testing::internal::GetCapturedStderr(),
              "ERROR: Paint does not work on this computer: using OpenGL\n");
    EXPECT_TRUE(has_met_window);
    ASSERT_TRUE(display_);
    // SDL takes this flag when it creates a window, so OpenGL needs one made for it.
    EXPECT_TRUE(SDL_GetWindowFlags(display_->sdl_window()) & SDL_WINDOW_OPENGL);
    // With the failing interface alone there is nothing to fall back on, and the result is null.
    EXPECT_FALSE(make_display(std::span(interfaces, 1), options_, switches_));
}

// A menu that fills `place` with a single colour.
std::shared_ptr<const MenuPicture> plain_menu(const Area& place, uint32_t colour) {
    auto menu = std::make_shared<MenuPicture>();
    menu->window = {1280, 720};
    // The image is a single white pixel, read at its centre, so the menu's colour comes from the
    // vertices alone.
    menu->images = {std::make_shared<MenuImage>(MenuImage{{1, 1, {255, 255, 255, 255}}})};
    // Two triangles, 0 1 2 and 1 2 3, make up the rectangle. The remainder picks left or right and
    // the quotient picks top or bottom: corner 3 is the bottom right.
    for (const int corner : {0, 1, 2, 1, 2, 3})
        menu->vertices.push_back({{static_cast<float>(place.x + corner % 2 * place.width),
                                   static_cast<float>(place.y + corner / 2 * place.height)},
                                  {0.5f, 0.5f},
                                  colour});
    menu->indices = {0, 1, 2, 3, 4, 5};
    menu->draws = {{0, {0, 0, 1280, 720}, 0, 6}};
    return menu;
}

TEST_F(DisplayTest, MenuStandsOverTheGameOrHasTheWindowForItself) {
    open();
    display_->set_overlay(plain_menu({0, 0, 1280, 20}, 0xFFFFFFFF));
    show(1);
    EXPECT_EQ(window(1).at(640, 19), white);
    EXPECT_EQ(window(1).at(640, 719), green);
    display_->show_again();
    // The overlay stays set until it is replaced, so it also appears when the window is drawn
    // again without a new frame.
    EXPECT_EQ(window(1, "again").at(640, 19), white);

    display_->begin_menu();
    EXPECT_THAT(title(), HasSubstr("(paused)"));
    display_->show_menu(plain_menu({0, 0, 640, 720}, 0xFFFFFFFF));
    const Screenshot menu = window(1, "menu");
    EXPECT_EQ(menu.at(639, 360), white);
    // The game's red increases from left to right, and its green from bottom to top.
    EXPECT_NEAR(menu.at(960, 360) >> 16, 0.55 * 255 * 0.75, 3);
    // Behind the menu, the picture is dimmed to 0.55 and fills the window: 1280 by 960, with 120
    // rows cut off at the top and at the bottom. Column 960 is thus at 960 / 1280 = 0.75 of its
    // width, and row 168 is at (168 + 120) / 960 = 0.3 from the top, or 0.7 from the bottom.
    EXPECT_NEAR(menu.at(960, 168) >> 8 & 0xFF, 0.55 * 255 * 0.7, 3);
    display_->end_menu();
    EXPECT_THAT(title(), testing::Not(HasSubstr("(paused)")));

    display_->set_overlay(nullptr);
    show(2);
    EXPECT_EQ(window(2).at(640, 0), red);

    // Without a game, the window shows the library, which then becomes the menu's background.
    display_->detach();
    display_->show_menu(plain_menu({0, 0, 1280, 720}, 0xFFFFFFFF));
    // The library has no frames of its own, so its screenshot carries the number of the last frame
    // shown, 2.
    EXPECT_EQ(Screenshot(folder_ / "window-library-000002.ppm").at(0, 0), white);
    display_->begin_menu();
    display_->show_menu(plain_menu({0, 0, 640, 720}, 0xFF0000FF));
    const Screenshot over_library(folder_ / "window-menu-000002.ppm");
    // Menu colours have red in their lowest byte, so 0xFF0000FF is opaque red here, while a
    // screenshot gives the same red as 0xFF0000.
    EXPECT_EQ(over_library.at(639, 360), red);
    // The white library is dimmed like a game: 0.55 * 255 is about 140.
    EXPECT_NEAR(over_library.at(1279, 0) & 0xFF, 0.55 * 255, 1);
    display_->end_menu();
}

// set_options() must not resize the window or make it full screen. set_windowed_size() and
// toggle_full_screen() do this.
TEST_F(DisplayTest, TakesChangedOptionsWhileAGameRuns) {
    open(640);
    show(1);
    RunOptions changed = options_;
    changed.display.scale = 3;
    changed.display.anisotropy = 8;
    changed.display.aspect = Aspect::Wide;
    changed.display.fullscreen = true;
    changed.display.bezel = Bezel::Blur;
    display_->set_options(changed);
    // The new scale and width are reported at once, before another frame is shown.
    EXPECT_EQ(display_->picture_inputs().scale, 3U);
    EXPECT_EQ(display_->picture_inputs().widen, 108U);
    EXPECT_FALSE(display_->is_full_screen());
    show(2);
    // The screenshot itself is not needed. The call waits for the drawing thread, so that the
    // settings checked next are those of frame 2.
    window(2);
    EXPECT_EQ(calls_.settings.anisotropy, 8U);

    changed.display.aspect = Aspect::Standard;
    display_->set_options(changed);
    show(3);
    // Column 150 lies left of the picture, which starts at 160 again. It is lit because the
    // blurred bezel came with the options, without a call to set_bezel().
    EXPECT_NE(window(3).at(150, 360), 0U) << "the glow";
    display_->set_windowed_size({800, 600});
    EXPECT_EQ(display_->window_pixels(), (WindowSize{800, 600}));
}

TEST_F(DisplayTest, TitleNamesTheGame) {
    open();
    EXPECT_EQ(title(), "Ivra - Test Card [OpenGL]");
    display_->set_paused(true);
    EXPECT_EQ(title(), "Ivra - Test Card [OpenGL] (paused)");
    display_->set_paused(false);
    EXPECT_EQ(title(), "Ivra - Test Card [OpenGL]");
    display_->detach();
    // Without a game, the title loses the name of the graphics interface as well, and the game's
    // picture has been released by then.
    EXPECT_EQ(title(), "Ivra");
    EXPECT_TRUE(calls_.released);
}

}  // namespace
}  // namespace ivra
