// The bar over a running game: which keys and clicks are for the bar, and which for the game.
#include "host/ui/menu_bar.h"

#include <gmock/gmock.h>

#include "host/ui/menus_fixture.h"

namespace ivra {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using What = Request::What;

// Two controls, one analog and one switch. The tests expect the Left and 1 keys to reach the game
// while this one runs.
constexpr const char* drive =
    R"({"name": "drive", "title": "Drive", "mach": "hikaru", "sections": [{}], "controls": [
        {"name": "Steer", "id": "steer", "analog": 0, "low": "left", "role": "steer"},
        {"name": "Start", "id": "start", "switch": "1P START", "role": "start"}]})";
constexpr int debug_menu = 5;  // its first item is "Pause"

class MenuBarTest : public MenusTest {
protected:
    // Starts a game, and puts the pointer on the bar.
    void SetUp() override {
        MenusTest::SetUp();
        // A fatal failure or a skip in the base class only leaves that function, so this one has
        // to stop as well before it uses the display.
        if (IsSkipped() || HasFatalFailure()) return;
        start(drive, "drive");
        SDL_WarpMouseInWindow(display_->sdl_window(), 300, 5);
        // The warped pointer reaches the menu as an event, which may take more than one settle().
        // The bar is shown anew in each round so that it is still there when the pointer arrives.
        do {
            menus_->show_bar({});
            settle();
        } while (!menus_->menu().kit().wants_mouse());
        asked_.clear();
    }

    // Runs frames as a game does.
    void settle() override {
        // A fixed four frames instead of the base class's wait for has_settled(). In each frame,
        // next() hands out requests until it returns What::Frame, then the controls are read and
        // the bar is drawn. settle() is virtual, so start() and tap() in the fixture run these
        // frames too.
        for (int frame = 0; frame < 4; ++frame) {
            for (Request request; (request = menus_->next()).what != What::Frame;) asked_.push_back(request);
            controls_->inputs();
            menus_->draw_bar({});
        }
    }
    void open_menu() {
        menus_->show_bar(debug_menu);
        settle();
        ASSERT_TRUE(has_menu());
    }
    bool has_menu() { return menus_->menu().kit().has_popup(); }

    // Leaves the key down, unlike tap(), so that a test can look at the keyboard before let_go().
    void press(SDL_Keycode key) {
        push_key(key, true);
        settle();
    }
    // A real keyboard sends these while a key stays down. A pushed event brings no repeats of its
    // own, so the tests have to make them.
    void repeat(SDL_Keycode key) {
        SDL_Event event = key_event(key, true);
        event.key.windowID = window();
        event.key.repeat = true;
        SDL_PushEvent(&event);
        settle();
    }
    void let_go(SDL_Keycode key) {
        push_key(key, false);
        settle();
    }
};

TEST_F(MenuBarTest, LeavesTheKeysToTheGameWhileThePointerRestsOnIt) {
    for (const SDL_Keycode key : {SDLK_LEFT, SDLK_1}) {
        press(key);
        EXPECT_TRUE(keyboard_.is_held(key));
        let_go(key);
        EXPECT_FALSE(keyboard_.is_held(key));
    }
    asked_.clear();
    // Hotkeys still work next to the game's keys: P asks for Pause, F10 and Escape both ask for
    // Settings.
    tap(SDLK_P);
    tap(SDLK_F10);
    tap(SDLK_ESCAPE);
    EXPECT_THAT(asked(), ElementsAre(What::Pause, What::Settings, What::Settings));
}

TEST_F(MenuBarTest, HasTheKeysWhileOneOfItsMenusIsOpen) {
    open_menu();
    // One key that moves in the menu, one that plays the game and one that is a hotkey. The empty
    // list of requests below shows that P did not pause.
    for (const SDL_Keycode key : {SDLK_DOWN, SDLK_1, SDLK_P}) {
        press(key);
        EXPECT_FALSE(keyboard_.is_held(key));
        let_go(key);
    }
    // The first Escape is used up by closing the menu. With no menu left, the second is a hotkey
    // again.
    tap(SDLK_ESCAPE);
    EXPECT_FALSE(has_menu());
    EXPECT_THAT(asked(), IsEmpty());
    tap(SDLK_ESCAPE);
    EXPECT_THAT(asked(), ElementsAre(What::Settings));
}

TEST_F(MenuBarTest, KeyThatIsHeldWhileAMenuOpensGoesOnToSteerTheGame) {
    press(SDLK_LEFT);
    open_menu();
    for (int i = 0; i < 3; ++i) repeat(SDLK_LEFT);
    EXPECT_TRUE(has_menu());
    EXPECT_TRUE(keyboard_.is_held(SDLK_LEFT));
    // The release must reach the game although the menu is still open, or the game would go on
    // steering left.
    let_go(SDLK_LEFT);
    EXPECT_FALSE(keyboard_.is_held(SDLK_LEFT));
}

// The player closes a menu with Return and keeps the key held. The game must not get the key, even if the
// pointer then leaves the bar and the bar disappears.
TEST_F(MenuBarTest, KeyThatClosesAMenuIsNotTheGamesAndClosesTheNextOneToo) {
    for (int i = 0; i < 2; ++i) {
        open_menu();
        // Down and Up leave the focus on the menu's first item, so that Return chooses Pause.
        tap(SDLK_DOWN);
        tap(SDLK_UP);
        press(SDLK_RETURN);
        EXPECT_FALSE(has_menu());
        EXPECT_THAT(asked(), ElementsAre(What::Pause));

        SDL_WarpMouseInWindow(display_->sdl_window(), 300, 470);
        settle();
        SDL_Event event{};
        event.type = SDL_EVENT_WINDOW_MOUSE_LEAVE;
        event.window.windowID = window();
        SDL_PushEvent(&event);
        settle();
        repeat(SDLK_RETURN);
        EXPECT_FALSE(keyboard_.is_held(SDLK_RETURN));
        let_go(SDLK_RETURN);
    }
}

using PauseTest = MenusTest;

TEST_F(PauseTest, IsToldWhereNoTitleDoesAndThenNothingIsDrawnAgain) {
    start(drive, "drive");
    const BarStatus paused = {.paused = true};
    // Each round ends by toggling full screen, so this list must alternate and begin with the
    // window. The third round checks the way back.
    for (const bool full_screen : {false, true, false}) {
        do {
            // Here settle() is the base class's, which does not call draw_bar(), so the loop has
            // to.
            menus_->draw_bar({});
            settle();
        } while (menus_->shows_bar());  // the bar disappears because the pointer is elsewhere in the window
        EXPECT_EQ(menus_->draw_bar(paused) != nullptr, full_screen);
        EXPECT_EQ(menus_->draw_bar({}), nullptr) << "the game goes on";
        EXPECT_FALSE(menus_->take_redraw());
        display_->toggle_full_screen();
    }
}

using CursorTest = MenusTest;

TEST_F(CursorTest, ComesAndGoesWithTheBarInFullScreen) {
    start(drive, "drive");
    for (const bool full_screen : {false, true, false}) {
        do {
            SDL_Event event{};
            event.type = SDL_EVENT_WINDOW_MOUSE_LEAVE;
            event.window.windowID = window();
            SDL_PushEvent(&event);
            settle();
            menus_->draw_bar({});
        } while (menus_->shows_bar());
        settle();
        EXPECT_EQ(SDL_CursorVisible(), !full_screen);

        // The open menu needs the cursor in both modes. Closing it must bring back what was there
        // before, which in full screen is no cursor.
        menus_->open();
        settle();
        EXPECT_TRUE(SDL_CursorVisible()) << "in the menu";
        tap(SDLK_ESCAPE);
        EXPECT_EQ(SDL_CursorVisible(), !full_screen) << "after the menu";

        menus_->show_bar({});
        menus_->draw_bar({});
        settle();
        EXPECT_TRUE(SDL_CursorVisible()) << "with the bar";
        // The bar is still shown here. The loop at the top of the next round makes it disappear
        // again.
        display_->toggle_full_screen();
    }
}

}  // namespace
}  // namespace ivra
