// A real window and the graphics card behind it, for tests of everything that draws:
//
//     class MyTest : public GraphicsCardTest {};
//     INSTANTIATE_TEST_SUITE_P(Cards, MyTest, each_card, tested_card_name);
//
//     TEST_P(MyTest, DrawsSomething) {
//         const HostTexture picture = drawing().make_picture(TexelFormat::Rgba8, 64, 48);
//         ...
//         EXPECT_EQ(pixel(picture, 10, 20), 0xFF0000FF);
//     }
//
// Each test runs once for every graphics interface in `each_card`. A test that needs only one interface can
// create a CardWindow instead.
#pragma once

#include <SDL3/SDL.h>
#include <gtest/gtest.h>

#include <memory>
#include <string>

#include "base/bytes.h"
#include "host/gl/gl_graphics.h"
#include "host/gl/x_display.h"
#include "host/vk/validated_vulkan.h"

namespace ivra {

class CardWindow {
public:
    explicit CardWindow(const GraphicsInterface& graphics = open_gl(), int width = 640, int height = 480) {
        // Starts SDL's video only once for all windows, because loading a driver again leaks some memory.
        static const bool has_video = XDisplay::is_there() && SDL_InitSubSystem(SDL_INIT_VIDEO);
        if (!has_video) return;
        graphics.set_window_attributes();
        window_ =
            SDL_CreateWindow("Ivra's tests", width, height, graphics.window_flags | SDL_WINDOW_RESIZABLE);
        if (window_) graphics_ = graphics.make(window_);
        if (graphics_) drawing_ = graphics_->make_drawing();
    }
    ~CardWindow() {
        drawing_.reset();
        graphics_.reset();
        if (window_) SDL_DestroyWindow(window_);
    }
    CardWindow(const CardWindow&) = delete;
    CardWindow& operator=(const CardWindow&) = delete;

    explicit operator bool() const { return drawing_ != nullptr; }
    SDL_Window* window() { return window_; }
    HostGraphics& graphics() { return *graphics_; }
    Drawing& drawing() { return *drawing_; }

private:
    SDL_Window* window_ = nullptr;
    std::unique_ptr<HostGraphics> graphics_;
    std::unique_ptr<Drawing> drawing_;
};

struct TestedCard {
    const char* name;
    GraphicsInterface (*graphics)();
};
inline const auto each_card =
    testing::Values(TestedCard{"OpenGl_4_3", [] { return open_gl(); }},
                    TestedCard{"OpenGl_4_1", [] { return open_gl(GlVersion::V4_1); }},
                    TestedCard{"Vulkan", validated_vulkan});
inline std::string tested_card_name(const testing::TestParamInfo<TestedCard>& info) {
    return info.param.name;
}

class GraphicsCardTest : public testing::TestWithParam<TestedCard> {
protected:
    void SetUp() override {
        if (!XDisplay::is_there()) GTEST_SKIP() << "neither a display nor Xvfb";
        ASSERT_TRUE(window_) << SDL_GetError();
    }
    void TearDown() override { EXPECT_FALSE(window_ && drawing().take_errors()); }

    CardWindow& window() { return window_; }
    Drawing& drawing() { return window_.drawing(); }

    // Returns the colour as 0xAABBGGRR. Row 0 is at the bottom.
    uint32_t pixel(HostTexture picture, uint32_t width, uint32_t x, uint32_t y) {
        const std::vector<uint8_t> pixels = drawing().read_picture(picture);
        return load_le<uint32_t>(&pixels.at(4 * (size_t{width} * y + x)));
    }

private:
    CardWindow window_{GetParam().graphics()};
};

}  // namespace ivra
