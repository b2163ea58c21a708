// For tests that open the window of a game.
#pragma once

#include <SDL3/SDL.h>
#include <gtest/gtest.h>

#include "host/screen/window_manager.h"

namespace ivra {

class WindowTest : public testing::Test {
protected:
    void SetUp() override {
        if (!XDisplay::is_there()) GTEST_SKIP() << "neither a display nor Xvfb";
        SDL_SetHint(SDL_HINT_VIDEO_X11_SCALING_FACTOR, "1");  // whatever the scale of the developer's desktop
        // Video is started once for all windows, since some memory leaks whenever a driver is loaded again.
        static const bool has_video = SDL_InitSubSystem(SDL_INIT_VIDEO);
        ASSERT_TRUE(has_video) << SDL_GetError();
        WindowManager::is_there();
    }
};

}  // namespace ivra
