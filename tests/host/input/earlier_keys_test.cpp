/*
 * Checks that keys which were already down when a window appeared do not count until they are
 * released. The test holds Ctrl and Q with xdotool, opens a window, waits for the focus, and then
 * passes key events to `EarlierKeys`.
 */
#include "host/input/earlier_keys.h"

#include "base/shell.h"
#include "host/screen/window_test.h"

namespace ivra {
namespace {

class EarlierKeysTest : public WindowTest {};

// Until the window gets one that fits.
SDL_Event next_event(const std::function<bool(const SDL_Event&)>& fits) {
    constexpr int longest = 60'000;  // ms
    SDL_Event event{};
    // Events that do not fit are dropped. After a timeout, the last event is returned, whether it
    // fits or not.
    while (SDL_WaitEventTimeout(&event, longest) && !fits(event)) {
    }
    return event;
}

TEST_F(EarlierKeysTest, KeyThatWasPressedBeforeTheWindowCameCountsAfterItsRelease) {
    if (!WindowManager::is_there() || !is_installed("xdotool")) GTEST_SKIP() << "no jwm or xdotool";
    const auto xdotool = [](const std::string& command) {
        EXPECT_EQ(std::system(("timeout 60 xdotool " + command).c_str()), 0);
    };
    xdotool("keydown ctrl keydown q");
    const std::unique_ptr<SDL_Window, decltype(&SDL_DestroyWindow)> window(
        SDL_CreateWindow("Keys", 320, 240, 0), SDL_DestroyWindow);
    const SDL_WindowID id = SDL_GetWindowID(window.get());
    next_event([](const SDL_Event& event) { return event.type == SDL_EVENT_WINDOW_FOCUS_GAINED; });
    EarlierKeys keys;
    keys.window_is_active(id);

    const auto is_q = [&](const SDL_Event& event) {
        const bool is_key = event.type == SDL_EVENT_KEY_DOWN || event.type == SDL_EVENT_KEY_UP;
        // Ctrl's events arrive while the test waits for Q. They would be lost if they were not
        // passed on here.
        if (is_key && event.key.key == SDLK_LCTRL) keys.take(event.key);
        return is_key && event.key.key == SDLK_Q;
    };
    SDL_Event repeated = next_event(is_q);
    EXPECT_TRUE(repeated.key.down && !repeated.key.repeat) << "SDL takes it for a new press";
    EXPECT_TRUE(keys.take(repeated.key));
    EXPECT_EQ(keys.modifiers(), SDL_KMOD_LCTRL);

    xdotool("keyup q keyup ctrl");
    // The test does not fetch the events of these releases, so `keys` has to find out by itself.
    keys.look_at_releases();
    EXPECT_EQ(keys.modifiers(), 0);
    EXPECT_FALSE(keys.take(repeated.key));
}

}  // namespace
}  // namespace ivra
