// A real window with a real OpenGL context, for tests of everything that draws:
//
//     class MyTest : public OpenGlTest {};
//     INSTANTIATE_TEST_SUITE_P(OpenGl, MyTest, each_gl_version, gl_version_name);
//
//     TEST_P(MyTest, DrawsSomething) {
//         const HostTexture picture = drawing().make_picture(TexelFormat::Rgba8, 64, 48);
//         ...
//         EXPECT_EQ(pixel(picture, 10, 20), 0xFF0000FF);
//     }
//
// Each test runs at OpenGL 4.3 and 4.1. A test of something else may hold a GlWindow instead.
#pragma once

#include <SDL3/SDL.h>
#include <gtest/gtest.h>

#include <memory>
#include <string>

#include "base/bytes.h"
#include "host/gl/gl_graphics.h"
#include "host/gl/x_display.h"

namespace ivra {

class GlWindow {
public:
    explicit GlWindow(GlVersion newest = GlVersion::V4_3, int width = 640, int height = 480) {
        // Once for all windows: a driver that is loaded anew each time leaves some of its memory behind.
        static const bool has_video = XDisplay::is_there() && SDL_InitSubSystem(SDL_INIT_VIDEO);
        if (!has_video) return;
        set_gl_window_attributes();
        window_ = SDL_CreateWindow("Ivra's tests", width, height, SDL_WINDOW_OPENGL | SDL_WINDOW_RESIZABLE);
        if (window_) graphics_ = make_gl_graphics(window_, newest);
        if (graphics_) drawing_ = graphics_->make_drawing();
    }
    ~GlWindow() {
        drawing_.reset();
        graphics_.reset();
        if (window_) SDL_DestroyWindow(window_);
    }
    GlWindow(const GlWindow&) = delete;
    GlWindow& operator=(const GlWindow&) = delete;

    explicit operator bool() const { return drawing_ != nullptr; }
    SDL_Window* window() { return window_; }
    HostGraphics& graphics() { return *graphics_; }
    Drawing& drawing() { return *drawing_; }

private:
    SDL_Window* window_ = nullptr;
    std::unique_ptr<HostGraphics> graphics_;
    std::unique_ptr<Drawing> drawing_;
};

class OpenGlTest : public testing::TestWithParam<GlVersion> {
protected:
    void SetUp() override {
        if (!XDisplay::is_there()) GTEST_SKIP() << "neither a display nor Xvfb";
        ASSERT_TRUE(window_) << SDL_GetError();
    }
    void TearDown() override { EXPECT_FALSE(window_ && drawing().take_errors()); }

    GlWindow& window() { return window_; }
    Drawing& drawing() { return window_.drawing(); }

    // 0xAABBGGRR, rows from the bottom.
    uint32_t pixel(HostTexture picture, uint32_t width, uint32_t x, uint32_t y) {
        const std::vector<uint8_t> pixels = drawing().read_picture(picture);
        return load_le<uint32_t>(&pixels.at(4 * (size_t{width} * y + x)));
    }

private:
    GlWindow window_{GetParam()};
};

inline const auto each_gl_version = testing::Values(GlVersion::V4_3, GlVersion::V4_1);
inline std::string gl_version_name(const testing::TestParamInfo<GlVersion>& info) {
    return info.param == GlVersion::V4_3 ? "4_3" : "4_1";
}

}  // namespace ivra
