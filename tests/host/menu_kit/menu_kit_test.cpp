/*
 * Checks the menu's size for several windows, and then drives a MenuKit frame by frame in a real
 * window. Each of those tests hands a drawing function to the fixture, which runs it between
 * begin_frame() and end_frame(). The test then looks at the returned picture, at SDL's cursor, at
 * the kit or at variables that the widgets changed. Events are handed in between frames, and
 * several frames follow where a change needs time to show.
 */
#include "host/menu_kit/menu_kit.h"

#include <algorithm>

#include "host/menu_kit/menu_pointer.h"
#include "host/menu_kit/menu_test.h"

namespace ivra {
namespace {

TEST(MenuSize, FollowsTheWindow) {
    // The menu takes 88 % of each side, but at least 640 × 480 where the window has that much
    // room. In 700 × 700, the width of 616 is thus raised to 640, while the height stays 616. The
    // scale does not fall below 1, even at 600 × 400.
    const struct {
        float width, height;
        MenuSize size;
    } cases[] = {{640, 480, {640, 480, 1}},
                 {700, 700, {640, 616, 1}},
                 {800, 600, {704, 528, 1.1f}},
                 {600, 400, {600, 400, 1}},
                 {1280, 720, {1126.4f, 633.6f, 1.17333f}},
                 {1280, 960, {1126.4f, 844.8f, 1.76f}},
                 {1920, 1080, {1689.6f, 950.4f, 1.76f}}};
    for (const auto& [width, height, size] : cases) {
        const MenuSize found = menu_size(width, height);
        EXPECT_NEAR(found.width, size.width, 0.01) << width;
        EXPECT_NEAR(found.height, size.height, 0.01) << width;
        EXPECT_NEAR(found.scale, size.scale, 0.001) << width;
    }
}

class MenuKitTest : public MenuTest {};

TEST_F(MenuKitTest, PicturesAreWhole) {
    const auto shown = std::make_shared<MenuImage>(MenuImage{{1, 1, {1, 2, 3, 4}}});
    const auto picture = frame([&](WidgetContext& widgets) {
        draw_text(window_list(), {10, 10}, 0xFFFFFFFF, "Text");
        widgets.draw_image({{0, 0}, {64, 48}}, shown);
    });
    EXPECT_EQ(picture->window, (WindowSize{640, 480}));
    EXPECT_NE(std::ranges::find(picture->images, shown), picture->images.end());
    // A draw has one image, so the text and the image can't share a draw.
    ASSERT_GE(picture->draws.size(), 2U);
    for (const MenuDraw& draw : picture->draws) {
        ASSERT_LT(draw.image, picture->images.size());
        ASSERT_LE(draw.first_index + draw.index_count, picture->indices.size());
    }
    for (const uint32_t index : picture->indices) ASSERT_LT(index, picture->vertices.size());
}

// All letters are in one picture, which must not change until new letters are needed. Otherwise it would be
// sent to the graphics card again.
TEST_F(MenuKitTest, LettersStayUntilNewOnesAreShown) {
    const auto say = [&](const char* text) {
        return frame([&](WidgetContext&) { draw_text(window_list(), {10, 10}, 0xFFFFFFFF, text); })->images;
    };
    // The first call may have to add the letters, so only the second one gives the images to
    // compare with. The comparison is between shared pointers: equal lists mean that no image was
    // replaced.
    say("Lantern");
    const auto letters = say("Lantern");
    EXPECT_EQ(say("Lantern"), letters);
    EXPECT_NE(say("Лантерн"), letters);
}

TEST_F(MenuKitTest, PointerOverATextIsTheGamesAsBefore) {
    std::optional<MenuPointer> pointer(window_);
    frame([](WidgetContext&) { ImGui::SetMouseCursor(ImGuiMouseCursor_TextInput); });
    // The cursor is asked for while a frame is drawn, so one more frame lets it take effect.
    frame([](WidgetContext&) {});
    EXPECT_NE(SDL_GetCursor(), SDL_GetDefaultCursor());
    pointer.reset();
    EXPECT_EQ(SDL_GetCursor(), SDL_GetDefaultCursor());
}

// In full screen the pointer is always over some item. That item must not light up while keys or a pad are
// used.
TEST_F(MenuKitTest, PointerRestsUntilTheMouseIsUsedAgain) {
    int32_t index = 0, volume = 50;
    bool is_pointed_at = false;
    WidgetContext::Row row{};
    const auto draw = [&](WidgetContext& widgets) {
        row = widgets.begin_row({.label = "Sound"}, {200, 40});
        widgets.segmented(row.control, {"Off", "On"}, index);
        widgets.track_slider({row.control.x, row.control.y + 24}, volume, {0, 100}, "50 %", false);
        widgets.end_row(row);
        is_pointed_at = widgets.row_is_pointed_at();
    };
    const auto rest = [&] {
        kit_->rest_pointer();
        settle(draw);
    };
    settle(draw);
    const ImVec2 corner = row.control;
    move_mouse(corner.x + 50, corner.y + 8, draw);
    EXPECT_TRUE(is_pointed_at);
    rest();
    EXPECT_FALSE(is_pointed_at);
    move_mouse(corner.x + 51, corner.y + 8, draw);
    EXPECT_TRUE(is_pointed_at);

    rest();
    // Each button event is followed by rest_pointer() before any frame has seen it. The click must
    // still reach "On", where the mouse was last moved.
    for (const bool down : {true, false}) {
        send_button(down);
        rest();  // as if a key or pad was used right after the click
    }
    EXPECT_EQ(index, 1);

    // Half of the track's width of 64, which is the value 50.
    move_mouse(corner.x + 32, corner.y + 32, draw);
    press_mouse(true, draw);
    rest();
    EXPECT_EQ(volume, 50);  // the drag continues
    press_mouse(false, draw);
}

TEST_F(MenuKitTest, FieldsTakeTextAndListsClose) {
    char text[9] = "";
    const auto draw = [&](WidgetContext&) {
        if (ImGui::IsWindowAppearing()) ImGui::SetKeyboardFocusHere();
        ImGui::InputText("##name", text, sizeof text);
    };
    settle(draw);
    EXPECT_TRUE(kit_->takes_text());
    SDL_Event event{};
    event.type = SDL_EVENT_TEXT_INPUT;
    event.text.windowID = SDL_GetWindowID(window_);
    event.text.text = "Ivra";
    kit_->handle_event(event);
    settle(draw);
    EXPECT_STREQ(text, "Ivra");

    const auto popup = [](WidgetContext&) {
        if (!ImGui::IsPopupOpen("menu")) ImGui::OpenPopup("menu");
        if (ImGui::BeginPopup("menu")) ImGui::EndPopup();
    };
    frame(popup);
    EXPECT_TRUE(kit_->has_popup());
    kit_->close_popups();
    // Drawing `popup` again would open it anew, so this frame draws nothing.
    frame([](WidgetContext&) {});
    EXPECT_FALSE(kit_->has_popup());
}

}  // namespace
}  // namespace ivra
