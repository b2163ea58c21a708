// Tests the Input page in a real window. Players must be able to use the page with only a keyboard, only a
// pad or only a mouse.
#include <gmock/gmock.h>

#include "host/ui/menus_fixture.h"

namespace ivra {
namespace {

constexpr const char* games =
    R"({"name": "drive", "title": "Drive", "mach": "hikaru", "sections": [{}], "controls": [
        {"name": "Fire", "id": "fire", "switch": "1P PUSH1", "role": "button1"},
        {"name": "Steer", "id": "steer", "analog": 0, "low": "left", "role": "steer"}]})";

class InputPageTest : public MenusTest {
protected:
    void open(const char* window = "640x480", const std::string& list = games) {
        choices_.change({{"display", "window", window}});
        start(list, "drive");
        menus_->open(MenuTab::Input);
        settle();
    }
    SettingPairs lines() const { return settings_.section("controls.drive"); }
};

// The tabs, the strip of games and the list of devices come before the first control.
constexpr int steps_to_first_control = 4;

TEST_F(InputPageTest, WithTheKeyboardAlone) {
    open();
    for (int i = 0; i < steps_to_first_control; ++i) tap(SDLK_DOWN);
    tap(SDLK_RETURN);
    tap(SDLK_X);
    EXPECT_EQ(lines(), (SettingPairs{{"fire", "pad:a, key:X"}}));
    tap(SDLK_DOWN);
    tap(SDLK_RETURN);
    tap(SDLK_ESCAPE);  // cancels only the capture; the next Escape closes the menu
    EXPECT_TRUE(menus_->is_open());
    tap(SDLK_ESCAPE);
    EXPECT_FALSE(menus_->is_open());
}

TEST_F(InputPageTest, EscapeClosesTheOptionsAndThenTheMenu) {
    open();
    tap(SDLK_DOWN);
    for (int i = 0; i < 4; ++i) tap(SDLK_UP);  // wraps to the last item, then up to "Options"
    for (const SDL_Keycode change : {SDLK_RIGHT, SDLK_LEFT}) {
        tap(SDLK_RETURN);
        tap(change);  // changes the first option
        EXPECT_EQ(settings_.section("players.drive").empty(), change == SDLK_LEFT);
        tap(SDLK_ESCAPE);
        EXPECT_TRUE(menus_->is_open());
    }
    EXPECT_EQ(lines(), SettingPairs());
    tap(SDLK_ESCAPE);
    EXPECT_FALSE(menus_->is_open());
}

TEST_F(InputPageTest, BehindTheLastWheelRotationComesTheFirst) {
    const VirtualDevice wheel(
        {.name = "Wheel", .type = SDL_JOYSTICK_TYPE_WHEEL, .vendor = 0x1234, .product = 0x5678, .axes = 4});
    open();
    tap(SDLK_DOWN);
    for (int i = 0; i < 4; ++i) tap(SDLK_UP);  // wraps to the last item, then up to "Options"
    tap(SDLK_RETURN);
    const auto turned = [&](SDL_Keycode key) {
        tap(key);
        return settings_.section("players.drive");
    };
    EXPECT_EQ(turned(SDLK_LEFT), (SettingPairs{{"wheel_rotation", "1080"}}));
    EXPECT_EQ(turned(SDLK_RIGHT), SettingPairs());
    EXPECT_EQ(turned(SDLK_RIGHT), (SettingPairs{{"wheel_rotation", "270"}}));
}

TEST_F(InputPageTest, APadFindsTheFocusWhereTheOptionsWereOpened) {
    VirtualDevice pad({.name = "Usual pad", .vendor = 0x045e, .product = 0x028e});
    open();
    tap(pad, SDL_GAMEPAD_BUTTON_DPAD_DOWN);
    for (int i = 0; i < 4; ++i) tap(pad, SDL_GAMEPAD_BUTTON_DPAD_UP);
    for (const SDL_GamepadButton change : {SDL_GAMEPAD_BUTTON_DPAD_RIGHT, SDL_GAMEPAD_BUTTON_DPAD_LEFT}) {
        tap(pad, SDL_GAMEPAD_BUTTON_SOUTH);
        const uint32_t before = choices_.version();
        tap(pad, change);  // changes the dead zone
        EXPECT_NE(choices_.version(), before);
        for (int i = 0; i < 2; ++i) tap(pad, SDL_GAMEPAD_BUTTON_DPAD_DOWN);
        tap(pad, SDL_GAMEPAD_BUTTON_SOUTH);  // "Close"
    }
    EXPECT_EQ(lines(), SettingPairs());
}

// The button must not move when the footer's text changes between the clicks.
TEST_F(InputPageTest, TwoClicksBeginAndEndATest) {
    open();
    constexpr float left = 50, upper_edge = 392;
    click(left, upper_edge);
    tap(SDLK_ESCAPE);  // ends the test
    EXPECT_TRUE(menus_->is_open());
    for (int i = 0; i < 2; ++i) click(left, upper_edge);
    tap(SDLK_ESCAPE);
    EXPECT_FALSE(menus_->is_open());
}

TEST_F(InputPageTest, APadsButtonsForTheCabinetAreTested) {
    VirtualDevice pad({.name = "Usual pad", .vendor = 0x045e, .product = 0x028e});
    open();
    click(50, 392);  // "Test"
    pad.button(SDL_GAMEPAD_BUTTON_GUIDE, true);
    settle();
    for (const SDL_GamepadButton button : {SDL_GAMEPAD_BUTTON_LEFT_STICK, SDL_GAMEPAD_BUTTON_RIGHT_STICK})
        tap(pad, button);
    tap(SDLK_ESCAPE);  // ends the test
    EXPECT_TRUE(menus_->is_open());
}

// While the player tests the controls, only the menu's key ends the test. The game may use the keys of other
// hotkeys, such as Ctrl, C and Enter.
TEST_F(InputPageTest, OnlyTheMenusKeyEndsATest) {
    open();
    click(50, 392);  // "Test"
    asked_.clear();
    tap(SDLK_C, SDL_KMOD_LCTRL);
    tap(SDLK_Q, SDL_KMOD_LCTRL);
    tap(SDLK_RETURN, SDL_KMOD_LALT);
    EXPECT_THAT(asked(), testing::IsEmpty());
    tap(SDLK_F10);
    EXPECT_TRUE(menus_->is_open());
    tap(SDLK_C, SDL_KMOD_LCTRL);
    EXPECT_THAT(asked(), testing::ElementsAre(Request::What::CloseGame));
}

TEST_F(InputPageTest, MapAllKeepsTheFocus) {
    open();
    for (const SDL_Keycode key : {SDLK_DOWN, SDLK_UP, SDLK_RETURN, SDLK_ESCAPE, SDLK_RETURN, SDLK_X})
        tap(key);
    EXPECT_EQ(lines(), (SettingPairs{{"fire", "pad:a, key:X"}}));
}

// While a wheel is plugged in, the page shows different controls, and its header has no "List" button.
TEST_F(InputPageTest, TheFocusStaysOnItsItemWhenADeviceComesOrGoes) {
    std::string list = games;
    list.insert(list.find("\"controls\""), R"("cabinets": [{"id": "deluxe", "name": "Deluxe"}], )");
    open("640x480", list);
    std::optional<VirtualDevice> wheel;
    const auto plug_or_unplug = [&] {
        if (wheel)
            wheel.reset();
        else
            wheel.emplace(VirtualDevice::Kind{.name = "Wheel", .type = SDL_JOYSTICK_TYPE_WHEEL, .axes = 4});
        settle();
    };
    for (const SDL_Keycode key : {SDLK_DOWN, SDLK_UP}) tap(key);  // wraps to the last item, "Map all"
    for (int i = 0; i < 2; ++i) {
        plug_or_unplug();
        for (const SDL_Keycode key : {SDLK_RETURN, SDLK_X, SDLK_ESCAPE}) tap(key);
        EXPECT_EQ(lines(), (SettingPairs{{"fire", "pad:a, key:X"}}));
        choices_.change({{"controls.drive", "fire", std::nullopt}});
    }
    // Moves the focus up to the "Cabinet" button, which switches between the cabinet and the controls.
    for (int i = 0; i < 5; ++i) tap(SDLK_UP);
    for (int i = 0; i < 3; ++i) {
        plug_or_unplug();
        const size_t items = menus_->menu().focus().drawn.size();
        tap(SDLK_RETURN);
        EXPECT_NE(menus_->menu().focus().drawn.size(), items);
    }
}

// The buttons "List" and "Cabinet" are at the right end of the page's header.
TEST_F(InputPageTest, TheCabinetsButtonLeadsBackAndHasTheListsOnItsLeft) {
    std::string list = games;
    list.insert(list.find("\"controls\""), R"("cabinets": [{"id": "deluxe", "name": "Deluxe"}], )");
    open("640x480", list);
    tap(SDLK_DOWN);
    for (int i = 0; i < 6; ++i) tap(SDLK_UP);  // wraps to the last item, then up to "Cabinet"
    for (int i = 0; i < 2; ++i) {
        tap(SDLK_RETURN);
        EXPECT_FALSE(choices_.menu().classic);
    }
    for (const SDL_Keycode key : {SDLK_LEFT, SDLK_RETURN}) tap(key);
    EXPECT_TRUE(choices_.menu().classic);
}

TEST_F(InputPageTest, WithAPadAlone) {
    VirtualDevice pad({.name = "Usual pad", .vendor = 0x045e, .product = 0x028e});
    open();
    for (int i = 0; i < steps_to_first_control; ++i) tap(pad, SDL_GAMEPAD_BUTTON_DPAD_DOWN);
    for (const auto& [button, name] : {std::pair(SDL_GAMEPAD_BUTTON_EAST, "key:Left Ctrl, pad:b"),
                                       std::pair(SDL_GAMEPAD_BUTTON_NORTH, "key:Left Ctrl, pad:y")}) {
        tap(pad, SDL_GAMEPAD_BUTTON_SOUTH);
        tap(pad, button);
        EXPECT_EQ(lines(), (SettingPairs{{"fire", name}}));
    }
    tap(pad, SDL_GAMEPAD_BUTTON_WEST);
    EXPECT_EQ(lines(), (SettingPairs{{"fire", "key:Left Ctrl"}}));
    tap(pad, SDL_GAMEPAD_BUTTON_NORTH);
    EXPECT_EQ(lines(), SettingPairs());
}

TEST_F(InputPageTest, APadThatPlaysInAnotherWindowAnswersNothing) {
    VirtualDevice pad({.name = "Usual pad", .vendor = 0x045e, .product = 0x028e});
    open();
    for (int i = 0; i < steps_to_first_control; ++i) tap(pad, SDL_GAMEPAD_BUTTON_DPAD_DOWN);
    tap(pad, SDL_GAMEPAD_BUTTON_SOUTH);
    for (const SDL_EventType change : {SDL_EVENT_WINDOW_FOCUS_LOST, SDL_EVENT_WINDOW_FOCUS_GAINED}) {
        EXPECT_EQ(lines(), SettingPairs());
        SDL_Event event{};
        event.type = change;
        event.window.windowID = window();
        SDL_PushEvent(&event);
        settle();
        tap(pad, SDL_GAMEPAD_BUTTON_EAST);
    }
    EXPECT_EQ(lines(), (SettingPairs{{"fire", "key:Left Ctrl, pad:b"}}));
}

// On other pages, the shoulder buttons switch to the next or previous page. On the Input page, they only
// light up in the picture of the pad.
TEST_F(InputPageTest, ShouldersTurnTheOtherPages) {
    VirtualDevice pad({.name = "Usual pad", .vendor = 0x045e, .product = 0x028e});
    open();
    tap(pad, SDL_GAMEPAD_BUTTON_LEFT_SHOULDER);
    EXPECT_EQ(focused(), -1);
    tap(pad, SDL_GAMEPAD_BUTTON_DPAD_DOWN);
    tap(pad, SDL_GAMEPAD_BUTTON_DPAD_LEFT);  // moves along the tabs
    tap(pad, SDL_GAMEPAD_BUTTON_LEFT_SHOULDER);
    EXPECT_EQ(focused(), 1);
}

TEST_F(InputPageTest, WithTheMouseAlone) {
    choices_.change({{"menu", "classic", "on"}});
    open();
    // Presses Y. True if this has bound Y to a control, which only happens if the last click hit the name of
    // a control.
    const auto asks_for_a_key = [&] {
        tap(SDLK_Y);
        return !lines().empty();
    };
    float y = 130;
    for (; y < 380 && !asks_for_a_key(); y += 12) click(60, y);
    EXPECT_EQ(lines(), (SettingPairs{{"fire", "pad:a, key:Y"}}));

    // While the page is waiting for a binding, a click on empty space binds the mouse button.
    click(60, y - 12);
    click(320, 130);
    EXPECT_EQ(lines(), (SettingPairs{{"fire", "pad:a, key:Y, mouse:left"}}));
}

TEST_F(InputPageTest, AClickOnADrawnKeyIsNoAnswer) {
    open();
    constexpr float y = 230;
    // The first click hits the T key in the picture of the keyboard. The second click hits the picture of the
    // mouse.
    const struct {
        float x;
        const char* bound;
    } cases[] = {{185, ""}, {567, "key:Left Ctrl, pad:a, mouse:left"}};
    for (int i = 0; i < steps_to_first_control; ++i) tap(SDLK_DOWN);
    tap(SDLK_RETURN);
    for (const auto& [x, bound] : cases) {
        click(x, y);
        const SettingPairs now = lines();
        EXPECT_EQ(now.empty() ? "" : now.front().second, bound);
    }
}

TEST_F(InputPageTest, AClickOnTheDrawnCabinetIsNoAnswer) {
    constexpr const char* list =
        R"({"name": "drive", "title": "Drive", "mach": "hikaru", "sections": [{}], "controls": [
            {"name": "Fire", "id": "fire", "switch": "1P PUSH1", "role": "button1"}]},
           {"name": "radikalb", "title": "Motorbikes", "mach": "hikaru", "sections": [{}], "controls": [
            {"name": "Start", "id": "start", "switch": "1P START", "role": "start"}],
            "cabinets": [{"name": "Other", "id": "other"}]})";
    choices_.change({{"display", "window", "1280x720"}});
    start(list, "radikalb");
    menus_->open(MenuTab::Input);
    settle();
    for (int i = 0; i < steps_to_first_control; ++i) tap(SDLK_DOWN);
    tap(SDLK_RETURN);
    const auto bound = [&] { return settings_.section("controls.radikalb"); };
    click(950, 390);  // the middle of the panel
    EXPECT_EQ(bound(), SettingPairs());
    click(1155, 191);  // another cabinet of the game
    EXPECT_EQ(settings_.section("players.radikalb"), (SettingPairs{{"cabinet", "other"}}));
    EXPECT_EQ(bound(), SettingPairs());
    click(950, 172);  // on empty space above the panel
    EXPECT_EQ(bound(), (SettingPairs{{"start", "key:1, pad:start, joy:start, mouse:left"}}));
}

TEST_F(InputPageTest, AWindowThatWasNarrowLeavesNoLargerFooter) {
    open("1270x480");
    const auto resize = [&](int width, int height) {
        SDL_SetWindowSize(display_->sdl_window(), width, height);
        SDL_SyncWindow(display_->sdl_window());
        settle();
    };
    for (const auto& [width, height] : {std::pair(640, 480), {1270, 900}}) {
        resize(width, height);
        resize(1270, 480);
        click(120, 432);   // "Test", just above the footer
        tap(SDLK_ESCAPE);  // ends the test
        EXPECT_TRUE(menus_->is_open()) << width;
    }
}

// During "Map all", buttons move and disappear. If a player clicks twice by accident, the second click must
// neither bind a mouse button nor close the menu.
TEST_F(InputPageTest, ClicksAmongButtonsBindNothing) {
    open();
    constexpr int all_but_the_last = 5;
    constexpr float defaults = 235, map_all = 430, toolbar_y = 400, footer_y = 452;
    const struct {
        const char* where;
        int answered;
        float x, y;
    } cases[] = {{"on \"Map all\"", 0, map_all, toolbar_y},
                 {"on the text", 0, 20, footer_y},
                 {"on \"Skip\"", 0, 285, footer_y},
                 {"on the last \"Skip\"", all_but_the_last, 300, footer_y},
                 {"beside all", 0, 600, footer_y}};
    for (const auto& [where, answered, x, y] : cases) {
        SCOPED_TRACE(where);
        while (menus_->is_open()) tap(SDLK_ESCAPE);
        menus_->open(MenuTab::Input);
        for (const float button : {defaults, map_all}) click(button, toolbar_y);
        for (int i = 0; i < answered; ++i) tap(SDLK_X);
        const SettingPairs before = lines();
        asked();
        for (int i = 0; i < 2; ++i) click(x, y);
        EXPECT_EQ(lines(), before);
        EXPECT_THAT(asked(), testing::IsEmpty());
        EXPECT_TRUE(menus_->is_open());
    }
}

// After a press on a pad, the footer says "Guide cancels". A mouse click changes this to "Esc cancels", which
// is shorter. The clicked button must still stay under the mouse.
TEST_F(InputPageTest, TheMouseCancelsAQuestion) {
    open();
    VirtualDevice pad({.name = "Usual pad", .vendor = 0x045e, .product = 0x028e});
    settle();
    const auto expect_cancels = [&](const char* button, float x) {
        for (int i = 0; i < 2; ++i) click(x, 452);
        tap(pad, SDL_GAMEPAD_BUTTON_LEFT_SHOULDER);  // binds nothing, because the capture was cancelled
        EXPECT_EQ(lines(), SettingPairs()) << button;
        EXPECT_TRUE(menus_->is_open()) << button;
    };
    for (int i = 0; i < steps_to_first_control; ++i) tap(SDLK_DOWN);
    tap(SDLK_RETURN);
    expect_cancels("Esc cancels", 230);
    tap(pad, SDL_GAMEPAD_BUTTON_SOUTH);
    expect_cancels("Guide cancels", 325);
    for (int i = 0; i < steps_to_first_control; ++i) tap(pad, SDL_GAMEPAD_BUTTON_DPAD_UP);
    tap(pad, SDL_GAMEPAD_BUTTON_SOUTH);  // "Map all"
    expect_cancels("Stop", 492);
}

// The picture of the mouse does not name the controls that are bound to it, so the page lists them below the
// keyboard.
TEST_F(InputPageTest, WhatTheMousePlaysTooStandsBelowTheKeyboard) {
    choices_.change({{"controls.drive", "fire", "key:Space, mouse:left"}});
    open();
    click(320, 366);
    tap(SDLK_X);
    EXPECT_EQ(lines(), (SettingPairs{{"fire", "mouse:left, key:X"}}));
}

TEST_F(InputPageTest, KeysBringTheWaysOutBackWhereTheMouseRests) {
    open();
    constexpr float x = 300, footer_y = 452;
    click(430, 400);  // "Map all"
    click(x, footer_y);
    tap(SDLK_ESCAPE);
    click(x, footer_y);
    EXPECT_TRUE(menus_->is_open());
    tap(SDLK_DOWN);
    click(x, footer_y);
    EXPECT_FALSE(menus_->is_open());
}

TEST_F(InputPageTest, AClickThatClosesAListBindsNothing) {
    open();
    click(430, 400);  // "Map all"
    click(320, 81);   // opens the player's list of devices
    click(320, 300);
    EXPECT_EQ(lines(), SettingPairs());
    tap(SDLK_X);
    EXPECT_EQ(lines(), (SettingPairs{{"fire", "pad:a, key:X"}}));
}

TEST_F(InputPageTest, EachLineOfControlsThatShareAButtonCanBeClicked) {
    const VirtualDevice pad({.name = "Usual pad", .vendor = 0x045e, .product = 0x028e});
    for (const char* const id : {"fire", "other"})
        choices_.change({{"controls.drive", id, "pad:leftshoulder"}});
    open("640x480", R"({"name": "drive", "title": "Drive", "mach": "hikaru", "sections": [{}], "controls": [
        {"name": "The long lever's button", "id": "fire", "switch": "1P PUSH1", "role": "button1"},
        {"name": "The short lever's button", "id": "other", "switch": "1P PUSH2", "role": "button2"}]})");
    const SettingPairs both = {{"fire", "pad:leftshoulder, key:X"}, {"other", "pad:leftshoulder, key:X"}};
    // Clicks next to the picture of the pad, further down each time.
    for (float y = 150; y < 250 && lines() != both; y += 8) {
        click(150, y);
        tap(SDLK_X);
    }
    EXPECT_EQ(lines(), both);
}

// The page must work with any number of controls, whatever their names.
TEST_F(InputPageTest, HoldsAnyGame) {
    std::string controls;
    for (int i = 0; i < 40; ++i)
        controls += std::string(i == 0 ? "" : ",") + R"({"name": "%s ##)" + std::string(i * 2, 'W') +
                    R"(", "id": "c)" + std::to_string(i) + R"(", "switch": "1P PUSH1", "role": "button1"})";
    open("640x480", R"({"name": "drive", "title": "D", "mach": "hikaru", "sections": [{}], "controls": [)" +
                        controls + "]}");
    BindingEditor(menus_->world().edited, choices_, menus_->world().cleared).clear_all(0, 0);
    settle();
    choices_.change({{"menu", "classic", "on"}});
    settle();
    // How many times to press Up to get to the last control. The first press selects the tabs, and the second
    // press jumps to the bottom of the page. The focus then passes the page's buttons and the test, service
    // and coin controls.
    constexpr int steps_from_below = 11;
    for (int i = 0; i < steps_from_below; ++i) tap(SDLK_UP);
    tap(SDLK_RETURN);
    tap(SDLK_X);
    EXPECT_EQ(lines().back(), (std::pair<std::string, std::string>("c39", "key:X")));
}

}  // namespace
}  // namespace ivra
