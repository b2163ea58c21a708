/*
 * Checks which key presses are meant for a window and which began before it had the focus. The
 * fixture calls `watch_windows` before a window exists. Each test then opens one, reports it as
 * active, and asks `take` about key events, which returns true for a key that was held earlier.
 */
#include "host/input/keys_held_before_focus.h"

#include "base/shell.h"
#include "host/screen/window_test.h"
#include "platform/c_pointer.h"

namespace ivra {
namespace {

void xdotool(const std::string& command) {
    EXPECT_EQ(std::system(("timeout 60 xdotool " + command).c_str()), 0);
}

class KeysHeldBeforeFocusTest : public WindowTest {
protected:
    void SetUp() override {
        WindowTest::SetUp();
        // A skip or a fatal failure in the base class only leaves that class's SetUp, so this one
        // has to ask for it.
        if (IsSkipped() || HasFatalFailure()) return;
        if (!WindowManager::is_there() || !is_installed("xdotool")) GTEST_SKIP() << "no jwm or xdotool";
        KeysHeldBeforeFocus::watch_windows();
    }

    // Waits for an event that `fits` accepts, and returns it.
    static SDL_Event next_event(const std::function<bool(const SDL_Event&)>& fits) {
        constexpr int longest = 60'000;  // ms
        SDL_Event event{};
        while (SDL_WaitEventTimeout(&event, longest) && !fits(event)) {
        }
        return event;
    }
    void open_window() {
        window_.reset(SDL_CreateWindow("Keys", 320, 240, 0));
        next_event([](const SDL_Event& event) { return event.type == SDL_EVENT_WINDOW_FOCUS_GAINED; });
    }
    SDL_Event next_q() {
        return next_event([this](const SDL_Event& event) {
            const bool is_key = event.type == SDL_EVENT_KEY_DOWN || event.type == SDL_EVENT_KEY_UP;
            // Passes on Ctrl's events, which would otherwise be lost during the wait for Q.
            if (is_key && event.key.key == SDLK_LCTRL) keys_.take(event.key);
            return is_key && event.key.key == SDLK_Q;
        });
    }

    CPointer<SDL_Window, SDL_DestroyWindow> window_;
    KeysHeldBeforeFocus keys_;
};

TEST_F(KeysHeldBeforeFocusTest, KeyThatWasPressedBeforeTheWindowCameCountsAfterItsRelease) {
    xdotool("keydown ctrl keydown q");
    open_window();
    keys_.window_is_active(SDL_GetWindowID(window_.get()));
    SDL_Event repeated = next_q();
    EXPECT_TRUE(repeated.key.down && !repeated.key.repeat) << "SDL takes it for a new press";
    EXPECT_TRUE(keys_.take(repeated.key));
    EXPECT_EQ(keys_.modifiers(), SDL_KMOD_LCTRL);

    xdotool("keyup q keyup ctrl");
    // Nobody fetches the events of these releases, so `keys_` must notice them by itself.
    keys_.look_at_releases();
    EXPECT_EQ(keys_.modifiers(), 0);
    EXPECT_FALSE(keys_.take(repeated.key));
}

TEST_F(KeysHeldBeforeFocusTest, KeyThatIsPressedForAWindowCountsHoweverLateItLooks) {
    open_window();
    xdotool("keydown q");
    // Q is already down at this call, but it was pressed after the window had the focus. So being
    // down now is not enough for a key to be ignored.
    keys_.window_is_active(SDL_GetWindowID(window_.get()));
    EXPECT_FALSE(keys_.take(next_q().key));
    // Without this, the key would stay down on the X server for whatever runs next.
    xdotool("keyup q");
}

}  // namespace
}  // namespace ivra
