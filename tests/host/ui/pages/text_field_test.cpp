/*
 * Types into a text field with simulated events and checks when the text counts as finished. It
 * reaches its owner in one of two ways: draw() returns true in some frame, or the owner calls
 * leave(), which returns true while typed text is still pending, and then reads text().
 */
#include "host/ui/pages/text_field.h"

#include "host/menu_kit/menu_test.h"

namespace ivra {
namespace {

class TextFieldTest : public MenuTest {
protected:
    // Clicks on the field, at the row's right end, and types.
    void click_and_type(const char* text) {
        move_mouse(560, 24, draw_);
        press_mouse(true, draw_);
        press_mouse(false, draw_);
        SDL_Event event{};
        event.type = SDL_EVENT_TEXT_INPUT;
        event.text.windowID = SDL_GetWindowID(window_);
        event.text.text = text;
        kit_->handle_event(event);
        settle(draw_);
    }

    TextField field_;
    std::string taken_;
    const std::function<void(WidgetContext&)> draw_ = [this](WidgetContext& widgets) {
        // An empty taken_ means that no frame has reported a finished text yet.
        if (field_.draw(widgets, {.label = "Next cabinet"}, "", "192.168.1.20")) taken_ = field_.text();
    };
};

TEST_F(TextFieldTest, EndsWithAClickBesideIt) {
    click_and_type("10.0.0.2");
    EXPECT_EQ(taken_, "");
    move_mouse(100, 300, draw_);
    press_mouse(true, draw_);
    settle(draw_);
    EXPECT_EQ(taken_, "") << "the page may move what is clicked";
    press_mouse(false, draw_);
    settle(draw_);
    EXPECT_EQ(taken_, "10.0.0.2");
    EXPECT_FALSE(field_.leave());
}

TEST_F(TextFieldTest, EndsWhenAPadGoesOn) {
    click_and_type("10.0.0.2");
    EXPECT_TRUE(kit_->takes_text());
    frame(draw_, {.down = 1});
    settle(draw_);
    EXPECT_EQ(taken_, "10.0.0.2");
    EXPECT_FALSE(kit_->takes_text());
}

TEST_F(TextFieldTest, WhatIsBeingTypedIsNotLostWhenTheMenuCloses) {
    EXPECT_FALSE(field_.leave());
    click_and_type("10.0.0.2");
    // No frame has reported the text at this point, so without this call a closing menu would lose
    // it.
    EXPECT_TRUE(field_.leave());
    EXPECT_EQ(field_.text(), "10.0.0.2");
    settle(draw_);
    EXPECT_FALSE(kit_->takes_text());
}

TEST_F(TextFieldTest, WhatWasTypedIsNotLostWhenTheClickBesideItLeavesThePage) {
    click_and_type("10.0.0.2");
    move_mouse(100, 300, draw_);
    press_mouse(true, draw_);
    settle(draw_);
    EXPECT_TRUE(field_.leave());
    EXPECT_EQ(field_.text(), "10.0.0.2");
}

}  // namespace
}  // namespace ivra
