// The base class for tests that open a window.
#pragma once

#include <SDL3/SDL.h>
#include <gtest/gtest.h>

#include "host/screen/window_manager.h"

namespace ivra {

class WindowTest : public testing::Test {
protected:
    void SetUp() override {
        if (!XDisplay::is_there()) GTEST_SKIP() << "neither a display nor Xvfb";
        SDL_SetHint(SDL_HINT_VIDEO_X11_SCALING_FACTOR, "1");  // ignores the scale of the developer's desktop
        // SDL's video is started only once for all tests. Drivers leak memory each time they are loaded
        // again.
        static const bool has_video = SDL_InitSubSystem(SDL_INIT_VIDEO);
        ASSERT_TRUE(has_video) << SDL_GetError();
        WindowManager::is_there();
    }
};

}  // namespace ivra
