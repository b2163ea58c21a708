// A menu in a real window, without any graphics interface.
#pragma once

#include <SDL3/SDL.h>
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <functional>
#include <optional>

#include "host/menu_kit/menu_kit.h"
#include "host/screen/window_test.h"

namespace ivra {

class MenuTest : public WindowTest {
protected:
    void SetUp() override {
        WindowTest::SetUp();
        if (IsSkipped()) return;
        window_ = SDL_CreateWindow("Ivra's tests", 640, 480, 0);
        ASSERT_TRUE(window_) << SDL_GetError();
        testing::internal::CaptureStderr();
        kit_.emplace(window_);
        kit_->rest_pointer();  // the last test may have left the mouse anywhere
    }
    void TearDown() override {
        if (!kit_) return;
        kit_.reset();
        SDL_DestroyWindow(window_);
        const std::string told = testing::internal::GetCapturedStderr();
        EXPECT_THAT(told, testing::HasSubstr(complaint_));
        EXPECT_EQ(std::ranges::count(told, '\n'), !complaint_.empty()) << told;
    }

    // A frame in which `draw` fills the whole window.
    std::shared_ptr<const MenuPicture> frame(const std::function<void(WidgetContext&)>& draw,
                                             const MenuSteps& steps = {}) {
        WidgetContext widgets = kit_->begin_frame({.focus = &focus_, .steps = steps});
        ImGui::SetNextWindowPos({0, 0});
        ImGui::SetNextWindowSize(ImGui::GetIO().DisplaySize);
        ImGui::Begin("test", nullptr, ImGuiWindowFlags_NoDecoration);
        draw(widgets);
        ImGui::End();
        return kit_->end_frame();
    }
    // Draws enough frames for a change to show.
    void settle(const std::function<void(WidgetContext&)>& draw) {
        for (int i = 0; i < 3; ++i) frame(draw);
    }

    // Gives the focus to the item with this index.
    void focus_on(size_t place, const std::function<void(WidgetContext&)>& draw) {
        focus_.start_at(place);
        frame(draw);
    }

    void move_mouse(float x, float y, const std::function<void(WidgetContext&)>& draw) {
        SDL_WarpMouseInWindow(window_, x, y);
        for (SDL_Event event; SDL_PollEvent(&event);) kit_->handle_event(event);
        settle(draw);
    }
    void press_mouse(bool down, const std::function<void(WidgetContext&)>& draw) {
        send_button(down);
        settle(draw);
    }
    void send_button(bool down) {
        SDL_Event event{};
        event.type = down ? SDL_EVENT_MOUSE_BUTTON_DOWN : SDL_EVENT_MOUSE_BUTTON_UP;
        event.button.windowID = SDL_GetWindowID(window_);
        event.button.button = SDL_BUTTON_LEFT;
        event.button.down = down;
        kit_->handle_event(event);
    }

    SDL_Window* window_ = nullptr;
    std::optional<MenuKit> kit_;
    MenuFocus focus_;
    std::string complaint_;  // text of the only error line that the test expects; empty if it expects none
};

}  // namespace ivra
