/*
 * Plays keys, pads and a mouse against the widgets and reads what they did. A test keeps its
 * values in local variables, and its drawing function passes them to the widgets again in every
 * frame. focus_on() sets the focus by an item's place in the order of drawing, and frame() then
 * hands in the steps. Where a list opens or a part scrolls, settle() draws further frames before
 * the next step.
 */
#include "host/menu_kit/widgets.h"

#include <array>

#include "host/menu_kit/menu_test.h"
#include "host/menu_kit/sample_page.h"

namespace ivra {
namespace {

class WidgetsTest : public MenuTest {};

TEST_F(WidgetsTest, TextsKeepTheirWidthAndTheirLetters) {
    frame([](WidgetContext&) {
        const float size = ImGui::GetFontSize();
        const auto letters = [](std::string_view text) { return text_width(text); };
        // The width of these symbols follows from the font size: 0.75 of it for ▲, and all of it
        // for ①. Spacing goes between letters only, so three letters get 2 × 2 = 4. At a size of
        // 0.3, the text has no width.
        EXPECT_FLOAT_EQ(text_width("A▲B"), letters("A") + 0.75f * size + letters("B"));
        EXPECT_FLOAT_EQ(text_width("①", {.size = 30}), 30);
        EXPECT_FLOAT_EQ(text_width("ABC", {.spacing = 2}), letters("A") + letters("B") + letters("C") + 4);
        EXPECT_EQ(text_width(""), 0);
        EXPECT_EQ(text_width("A", {.size = 0.3f}), 0);
        EXPECT_FLOAT_EQ(draw_text(window_list(), {0, 0}, 0xFFFFFFFF, "A▲é"), text_width("A▲é"));

        const float dots = letters("...");
        // A text that misses the room by 0.01 is still shown whole. Letters are not cut apart: é
        // has two bytes, and with room for half of it only the dots remain. The dots are shown
        // even if there is no room at all. shorten_middle() gives the odd letter to the end: room
        // for five digits shows 01 and 789.
        const struct {
            std::string_view text;
            float room;
            std::string shown;
            std::string (*shorten)(std::string_view text, float width) = ellipsize_text;
        } cases[] = {{"Lantern", letters("Lantern") - 0.01f, "Lantern"},
                     {"Lantern", letters("Lan") + dots + 0.1f, "Lan..."},
                     {"éaaaaaaaaa", letters("é") + dots + 0.1f, "é..."},
                     {"éaaaaaaaaa", letters("é") / 2 + dots, "..."},
                     {"Lantern", -5, "..."},
                     {"0123456789", letters("0123456789") - 0.01f, "0123456789", shorten_middle},
                     {"0123456789", letters("00000") + dots + 0.1f, "01...789", shorten_middle},
                     {"éééééééééé", letters("éé") + dots + 0.1f, "é...é", shorten_middle},
                     {"éééééééééé", letters("é") / 2 + dots, "...", shorten_middle},
                     {"0123456789", -5, "...", shorten_middle}};
        for (const auto& [text, room, shown, shorten] : cases)
            EXPECT_EQ(shorten(text, room), shown) << text << ", " << room;

        // Lines are split at spaces. A word is only split if it is longer than a line.
        const float room = letters("one 1,2...") - 1;
        // The text is 1 too wide and breaks at its space, not within "1,2...". An empty line
        // between two others counts as a line, but an empty text has no height.
        EXPECT_FLOAT_EQ(wrapped_height("one 1,2...", room), 2 * size);
        EXPECT_FLOAT_EQ(wrapped_height("one\n\ntwo", room), 3 * size);
        EXPECT_FLOAT_EQ(wrapped_height("", room), 0);
    });
}

// Left, right and press change the choice in the focused row, unless the row is disabled.
TEST_F(WidgetsTest, RowsFollowKeysAndPads) {
    // A press leads from the last choice back to the first, while a step to the right stops at the
    // last. With an index of -1, nothing is chosen yet: a press then takes choice 0, and a step to
    // the right takes choice 1, as if it had started from 0. A row with a note is as fixed as a
    // disabled one.
    const struct {
        RowText text;
        int32_t choices, index;
        MenuSteps steps;
        int32_t next;
    } cases[] = {{{.label = "a"}, 3, 2, {.press = true}, 0},
                 {{.label = "b"}, 3, 2, {.right = 1}, 2},
                 {{.label = "c"}, 3, 2, {.right = -1}, 1},
                 {{.label = "d"}, 5, -1, {.right = 1}, 1},
                 {{.label = "e"}, 5, -1, {.press = true}, 0},
                 {{.label = "f", .note = "set on the command line: -x"}, 3, 1, {.right = 1}, 1},
                 {{.label = "g", .disabled = true}, 3, 1, {.press = true}, 1}};
    constexpr std::string_view names[] = {"1", "2", "3", "4", "5"};
    for (const auto& c : cases) {
        int32_t index = c.index;
        bool changed = false;
        const auto draw = [&](WidgetContext& widgets) {
            changed =
                widgets.row_choice(c.text, std::span(names).first(static_cast<size_t>(c.choices)), index);
        };
        // Steps act on the focused item, so the row has to be drawn with the focus before they
        // come.
        focus_on(0, draw);
        frame(draw, c.steps);
        EXPECT_EQ(index, c.next) << c.text.label;
        EXPECT_EQ(changed, c.next != c.index) << c.text.label;
    }
}

TEST_F(WidgetsTest, SlidersGoInTwentiethsAndStayInTheirRange) {
    // A step is a twentieth of the range, but at least 1. From 0 to 100 that is 5, so 98 ends at
    // 100 and not at 103. From 0 to 10 a twentieth is only 0.5, and 5 goes to 4.
    const struct {
        Range range;
        int32_t value, right, next;
    } cases[] = {
        {{0, 100}, 50, 1, 55}, {{0, 100}, 98, 1, 100}, {{0, 10}, 5, -1, 4}, {{-60, 12}, -60, -1, -60}};
    for (const auto& c : cases) {
        int32_t value = c.value;
        const auto draw = [&](WidgetContext& widgets) {
            widgets.row_slider({.label = "Volume"}, value, c.range, "50 %");
        };
        focus_on(0, draw);
        frame(draw, {.right = c.right});
        EXPECT_EQ(value, c.next);
    }
}

// Draws two lines of buttons, an item that does nothing, and a row with a choice. In the row, steps to the
// left and right change the choice.
TEST_F(WidgetsTest, LeftAndRightLeadAlongALineOfButtons) {
    int32_t pressed = -1, choice = 1;
    const auto draw = [&](WidgetContext& widgets) {
        constexpr ImVec2 places[] = {{0, 0}, {100, 0}, {200, 0}, {0, 40}, {100, 40}};
        for (int32_t i = 0; i < 5; ++i)
            if (widgets.button("Button", places[i])) pressed = i;
        widgets.focus_item("place");
        ImGui::SetCursorScreenPos({0, 80});
        widgets.row_choice({.label = "Row"}, {"1", "2", "3"}, choice);
    };
    // Items 0 to 2 are the upper line, 3 and 4 the lower one, 5 does nothing and 6 is the row.
    // Steps to the side stop at the end of a line. Steps down are taken first: from 0, three lead
    // to 3, and one to the right then leads to 4.
    const struct {
        size_t item;
        MenuSteps steps;
        size_t next;
        int32_t choice = 1;
    } cases[] = {{0, {.right = 1}, 1},    {0, {.right = 2}, 2},    {1, {.right = 9}, 2},
                 {2, {.right = 1}, 2},    {3, {.right = -1}, 3},   {4, {.right = -1}, 3},
                 {4, {.right = 1}, 4},    {5, {.right = -1}, 5},   {0, {.down = 3, .right = 1}, 4},
                 {6, {.right = 1}, 6, 2}, {6, {.right = -1}, 6, 0}};
    for (const auto& c : cases) {
        SCOPED_TRACE(testing::Message() << c.item << ", " << c.steps.down << ", " << c.steps.right);
        focus_on(c.item, draw);
        choice = 1;
        frame(draw, c.steps);
        EXPECT_EQ(focus_.place, c.next);
        EXPECT_EQ(choice, c.choice);
    }
    focus_on(0, draw);
    frame(draw, {.right = 2, .press = true});  // both were pressed during a slow frame
    EXPECT_EQ(pressed, 2);
}

// An item keeps the focus when others are added or removed. If the item itself is removed, a press does not
// act on any other item.
TEST_F(WidgetsTest, TheFocusKnowsItsItem) {
    // A button without an `id` is known by its label. With an `id`, the label can change and the
    // button keeps the focus.
    struct Button {
        std::string_view label, id = {};
    };
    using Buttons = std::vector<Button>;
    Buttons buttons;
    std::string_view pressed;
    bool is_covered = false;
    const auto draw = [&](WidgetContext& widgets) {
        float x = 0;
        widgets.button("Always", {x, 40});
        // If the focused item is missing, the focus goes to the first button after this call,
        // "Force", and not to "Always", which is drawn before it.
        if (is_covered) focus_.cover();
        for (const auto& [label, id] : buttons)
            if (widgets.button(label, {x += 60, 0}, {.id = id})) pressed = label;
    };
    const auto after = [&](const Buttons& shown, const MenuSteps& steps) {
        buttons = shown;
        settle(draw);
        // Cleared after the settling frames, so that only a press in the next frame is reported.
        pressed = {};
        frame(draw, steps);
        return pressed;
    };
    const Buttons usual = {{"Test"}, {"Clear"}, {"Map"}}, without_it = {{"Test"}, {"Clear"}};
    constexpr MenuSteps press = {.press = true};
    buttons = usual;
    focus_on(3, draw);
    EXPECT_EQ(after(usual, press), "Map");
    EXPECT_EQ(after({{"List"}, {"Test"}, {"Clear"}, {"Map"}}, press), "Map");
    EXPECT_EQ(after({{"Map"}}, press), "Map");
    EXPECT_EQ(after(usual, press), "Map");
    // The focus waits for "Map" instead of moving to a neighbour. The second round shows that a
    // press that hit nothing does not end the wait.
    for (int i = 0; i < 2; ++i) EXPECT_EQ(after(without_it, press), "");
    EXPECT_EQ(after(usual, press), "Map");
    EXPECT_EQ(after(without_it, {.down = -1}), "");  // the step selects "Clear", without pressing it
    EXPECT_EQ(after(without_it, press), "Clear");
    EXPECT_EQ(after({{"Test"}, {"Undo", "Clear"}, {"Map"}}, press), "Undo");

    const Buttons options = {{"Force"}, {"Close"}};
    is_covered = true;
    // "Force" has the focus only while the options are shown. Once they are gone, "Clear" has it
    // again.
    EXPECT_EQ(after(options, press), "Force");
    EXPECT_EQ(after(options, {.right = 1, .press = true}), "Close");
    is_covered = false;
    EXPECT_EQ(after(usual, press), "Clear");
    is_covered = true;
    // after() would draw settling frames first, so the step is handed in directly with the first
    // frame that shows the options.
    buttons = options;
    frame(draw, {.down = 1});  // pressed before the options were first drawn
    EXPECT_EQ(after(options, press), "Close");
    is_covered = false;
    EXPECT_EQ(after(usual, press), "Clear");
    focus_on(0, draw);  // "Always", which is not hidden behind the options
    is_covered = true;
    EXPECT_EQ(after(options, press), "");
    is_covered = false;
    EXPECT_EQ(after(usual, press), "");
    EXPECT_EQ(focus_.place, 0);
}

// The player opens a new page and steps down before the page has been drawn. The step must still count.
TEST_F(WidgetsTest, StepsCountBeforeThePageIsDrawn) {
    const auto draw = [&](WidgetContext& widgets) {
        for (const std::string_view name : {"tabs", "one", "two"}) widgets.focus_item(name);
    };
    // A step up from the first item leads to the last, but too many steps down stop at the last.
    // start_at() is called directly, because focus_on() would draw a frame before the step comes.
    const struct {
        size_t start;
        int32_t down;
        size_t next;
    } cases[] = {{0, 0, 0}, {0, 1, 1}, {0, -1, 2}, {1, 1, 2}, {1, -1, 0}, {1, 9, 2}};
    for (const auto& c : cases) {
        focus_.start_at(c.start);
        frame(draw, {.down = c.down});
        frame(draw);
        EXPECT_EQ(focus_.place, c.next) << c.start << ", " << c.down;
    }
}

TEST_F(WidgetsTest, MouseClicksDragsAndTurnsItsWheel) {
    int32_t index = 0, volume = 50;
    float scroll = 0;
    const ImVec2 choice = {100, 50}, track = {100, 100};
    const auto draw = [&](WidgetContext& widgets) {
        widgets.segmented(choice, {"One", "Two", "Three"}, index);
        widgets.track_slider(track, volume, {0, 100}, "50 %", false);
        // The tall item makes the window scrollable. Otherwise the check of `scroll` at the end
        // would prove nothing.
        ImGui::SetCursorScreenPos({0, 0});
        ImGui::Dummy({10, 2000});
        scroll = ImGui::GetScrollY();
    };
    const auto move_to = [&](float x, float y) { move_mouse(x, y, draw); };
    const auto button = [&](bool down) { press_mouse(down, draw); };
    move_to(choice.x + 50, choice.y + 8);
    button(true);
    button(false);
    EXPECT_EQ(index, 1);

    move_to(track.x + 32, track.y + 8);
    button(true);
    // The track is 64 wide, so 48 is 75 %. The mouse also moves down by 22, which must not end the
    // drag.
    move_to(track.x + 48, track.y + 30);
    EXPECT_EQ(volume, 75);
    button(false);
    // No button is held, so this move leaves the volume at 75. The wheel then takes off 1 and must
    // not scroll the window as well.
    move_to(track.x + 16, track.y + 8);
    SDL_Event wheel{};
    wheel.type = SDL_EVENT_MOUSE_WHEEL;
    wheel.wheel.windowID = SDL_GetWindowID(window_);
    wheel.wheel.y = -1;
    kit_->handle_event(wheel);
    settle(draw);
    EXPECT_EQ(volume, 74);
    EXPECT_EQ(scroll, 0);
}

TEST_F(WidgetsTest, HelpOfTheFocusedRowIsKnown) {
    const auto draw = [&](WidgetContext& widgets) {
        bool value = false;
        widgets.row_choice({.label = "One", .help = "The first."}, {"Off", "On"}, value);
        // `place` is already 0 before any focus is shown, and only `item` tells the two states
        // apart. The question is about the row drawn last, so it must come before the next row.
        EXPECT_EQ(widgets.row_is_looked_at(), focus_.item != 0 && focus_.place == 0);
        widgets.row_choice({.label = "Two"}, {"Off", "On"}, value);
    };
    frame(draw);
    frame(draw, {.down = 1});
    EXPECT_EQ(focus_.help, "The first.");
    frame(draw, {.down = 1});
    EXPECT_EQ(focus_.help, "");
}

// With keys or a pad, players must be able to scroll to everything: the title above the first row, the text
// below the last row, and a page without any rows.
TEST_F(WidgetsTest, KeysAndPadsScrollToAllThereIs) {
    int rows = 9;
    float scrolled = 0, most = 0;
    bool is_focus_seen = false;
    const auto draw = [&](WidgetContext& widgets) {
        widgets.begin_scrolling("part", {300, 200});
        ImGui::Dummy({1, 60});
        for (int row = 0; row < rows; ++row) {
            int32_t index = 0;
            widgets.row_choice({.label = "Row"}, {"Off", "On"}, index);
            if (!widgets.row_has_focus()) continue;
            // ImGui's last item is the row here. It counts as seen only if it lies wholly within
            // the visible height of 200.
            const float top = ImGui::GetItemRectMin().y - ImGui::GetWindowPos().y;
            is_focus_seen = top >= 0 && top + ImGui::GetItemRectSize().y <= 200;
        }
        ImGui::Dummy({1, rows == 0 ? 500.0f : 60.0f});
        // The scroll position belongs to ImGui's current window, so it has to be read before
        // end_scrolling().
        scrolled = ImGui::GetScrollY();
        most = ImGui::GetScrollMaxY();
        widgets.end_scrolling();
    };
    const auto step = [&](int32_t down) {
        frame(draw, {.down = down});
        settle(draw);
    };
    settle(draw);
    // The first step only shows the focus, on the first row. Nine steps thus reach the ninth row,
    // and eight lead back.
    for (int i = 0; i < rows; ++i) {
        step(1);
        EXPECT_TRUE(is_focus_seen) << i;
    }
    EXPECT_EQ(scrolled, most);
    for (int i = 0; i + 1 < rows; ++i) step(-1);
    EXPECT_EQ(scrolled, 0);

    // Without rows there is nothing to focus, so the steps must scroll the part themselves.
    rows = 0;
    settle(draw);
    step(2);
    EXPECT_GT(scrolled, 0);
    step(-2);
    EXPECT_EQ(scrolled, 0);
}

// Opens the list with a pad. The player then chooses another item, chooses the current item again, or goes
// back without a choice.
TEST_F(WidgetsTest, ListsOpenAndClose) {
    const std::vector<ListItem> items = {
        {.label = "First"}, {.label = "Second"}, {.label = "Not here", .disabled = true}, {.label = "Last"}};
    int32_t index = 0;
    const auto draw = [&](WidgetContext& widgets) { widgets.row_list({.label = "Device"}, items, index); };
    const auto step = [&](const MenuSteps& steps) {
        frame(draw, steps);
        settle(draw);
    };
    // The cases build on each other, as `index` is kept. From 1, a step down skips the disabled
    // item 2 and reaches 3. The last case moves away from 3 and goes back, which leaves 3 chosen.
    const struct {
        int32_t down;
        bool press;  // true to choose the item, false to go back
        int32_t next;
    } cases[] = {{1, true, 1}, {0, true, 1}, {1, true, 3}, {-1, false, 3}};
    focus_on(0, draw);
    for (const auto& c : cases) {
        step({.press = true});
        EXPECT_TRUE(kit_->has_popup());
        step({.down = c.down});
        step({.press = c.press, .back = !c.press});
        EXPECT_FALSE(kit_->has_popup()) << c.next;
        EXPECT_EQ(index, c.next) << c.down;
    }
}

// The player opens the list and moves to "Wheel". Then a pad is plugged in, and "Pad" appears above "Wheel".
// If the player now presses the button, "Wheel" must still be chosen.
TEST_F(WidgetsTest, AnOpenListKnowsItsItem) {
    std::vector<ListItem> items = {{.label = "Keyboard"}, {.label = "Wheel"}};
    int32_t index = 0;
    const auto draw = [&](WidgetContext& widgets) { widgets.row_list({.label = "Device"}, items, index); };
    const auto step = [&](const MenuSteps& steps) {
        frame(draw, steps);
        settle(draw);
    };
    focus_on(0, draw);
    step({.press = true});
    step({.down = 1});
    items.insert(items.begin() + 1, {.label = "Pad"});
    step({.press = true});
    EXPECT_EQ(index, 2);

    step({.press = true});
    items.pop_back();
    step({.press = true});
    EXPECT_EQ(index, 2);  // nothing was chosen, because "Wheel" has disappeared from the list
    // The last press left the list open. This step selects an item that is still there, so that
    // the next press can choose it and close the list.
    step({.down = -1});
    step({.press = true});
    EXPECT_FALSE(kit_->has_popup());
}

TEST_F(WidgetsTest, TabsGoRound) {
    constexpr Tab tabs[] = {{"One", Icon::Pad}, {"Two", Icon::Screen}, {"Three", Icon::Gear}};
    int32_t page = 0;
    const auto draw = [&](WidgetContext& widgets) { widgets.tabs(tabs, page, true, {"LB", "RB"}); };
    focus_on(0, draw);
    // A step to the right in a row of choices stops at the last one, but tabs go round: from tab 0
    // to tab 2.
    frame(draw, {.right = -1});
    EXPECT_EQ(page, 2);
}

// Ivra does not choose the names of games, cards, devices and folders, so they can be anything.
TEST_F(WidgetsTest, AnyNameWillDo) {
    // Among them are equal names, ImGui's ID marks ## and ###, printf's placeholders, broken UTF-8
    // and a very long name. The last one needs its length, because the constructor would otherwise
    // stop at the zero byte.
    const std::string names[] = {"",
                                 "",
                                 "##",
                                 "##",
                                 "###x",
                                 "%s%n%d",
                                 "100 %",
                                 "\xE2\x96",
                                 "\xFF\xC3",
                                 "a\nb",
                                 "▲▲▲",
                                 std::string(50'000, 'W'),
                                 "\xE2\x80\xB9",
                                 std::string("a\0b", 3)};
    constexpr size_t count = std::size(names);
    std::array<int32_t, count> indices{};
    int32_t pressed = -1;
    const auto draw = [&](WidgetContext& widgets) {
        pressed = -1;
        widgets.begin_panel(names[5]);
        // Each name makes two items, a list at place 2i and a button at 2i + 1. Place 3 is thus
        // the button of the second name, and place 2 is its list.
        for (size_t i = 0; i < count; ++i) {
            const std::string& name = names[i];
            widgets.row_list({.label = name, .help = name, .help_line = name}, list_items(names), indices[i]);
            if (widgets.row_button({.label = name}, name, name)) pressed = static_cast<int32_t>(i);
            widgets.draw_keycap({0, 0}, name);
            widgets.draw_pill({0, 0}, name, WidgetContext::Pill::Dim);
        }
        widgets.end_panel();
    };
    // Rows with the same name are still different rows.
    focus_on(3, draw);
    frame(draw, {.press = true});
    EXPECT_EQ(pressed, 1);
    focus_on(2, draw);  // the second list without a name
    frame(draw, {.press = true});
    settle(draw);
    frame(draw, {.down = 1});
    settle(draw);
    frame(draw, {.press = true});
    settle(draw);
    EXPECT_EQ(indices[0], 0);
    EXPECT_EQ(indices[1], 1);
}

TEST_F(WidgetsTest, SmallWindowsShowAPage) {
    for (const auto& [width, height] : {std::pair{320, 240}, {1, 1}, {2000, 100}}) {
        SDL_SetWindowSize(window_, width, height);
        // A window may take on its new size later, so this waits for it. The test has no checks of
        // its own, but TearDown() fails it if anything was written to the error output.
        SDL_SyncWindow(window_);
        SampleValues values;
        settle([&](WidgetContext& widgets) { draw_sample_rows(widgets, values); });
    }
}

// By default, ImGui ends the program if it is misused.
TEST_F(WidgetsTest, MisuseIsToldAndTheMenuGoesOn) {
    // TearDown() wants exactly one line, and this text in it. The same misuse in three frames must
    // therefore be reported just once.
    complaint_ = "PopID() too many times";
    for (int i = 0; i < 3; ++i)
        frame([](WidgetContext&) {
            ImGui::PopID();
            ImGui::PopID();
        });
    int32_t index = 0;
    const auto draw = [&](WidgetContext& widgets) {
        widgets.row_choice({.label = "Row"}, {"1", "2"}, index);
    };
    focus_on(0, draw);
    frame(draw, {.press = true});
    EXPECT_EQ(index, 1);
}

}  // namespace
}  // namespace ivra
