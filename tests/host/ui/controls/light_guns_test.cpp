// Tests two identical light guns on the Input page, in the menu bar and in the game. One of them may be
// unplugged.
#include <gmock/gmock.h>
#include <imgui_internal.h>  // for the list of open menus

#include "host/input/virtual_guns.h"
#include "host/ui/menus_fixture.h"

namespace ivra {
namespace {

using testing::ElementsAre;
using testing::UnorderedElementsAre;
using Pair = std::pair<std::string, std::string>;

constexpr const char* games =
    R"({"name": "hunt", "title": "Hunt", "mach": "hikaru", "sections": [{}], "controls": [
        {"name": "Aim", "id": "aim", "analog": 0, "low": "left", "role": "gun_x"},
        {"name": "Fire", "id": "fire", "switch": "1P PUSH1", "role": "button1"},
        {"name": "2P Aim", "id": "aim2", "analog": 2, "low": "left", "role": "gun_x", "player": 2},
        {"name": "2P Fire", "id": "fire2", "switch": "2P PUSH1", "role": "button1", "player": 2}]},
       {"name": "range", "title": "Range", "mach": "hikaru", "sections": [{}], "controls": [
        {"name": "Aim", "id": "aim", "analog": 0, "low": "left", "role": "gun_x"}]})";

const std::string any_gun = "vidpid:0b9a:016a Gun [0B9A:016A]", gun_a = "path:A Gun [0B9A:016A]",
                  gun_b = "path:B Gun [0B9A:016A]";

class LightGunsTest : public MenusTest {
protected:
    void SetUp() override {
        MenusTest::SetUp();
        find_pointers_ = guns_.finder();
    }
    void TearDown() override {
        menus_.reset();
        controls_.reset();
    }
    void save_guns(const std::string& game, const std::string& gun1, const std::string& gun2 = "") {
        choices_.change({{"players." + game, "gun1", gun1}, {"players." + game, "gun2", gun2}});
    }
    SettingPairs lines() const { return settings_.section("players.hunt"); }

    // Chooses a light gun on the page. `list` is gun1_list or gun2_list. `step` is the key that moves to the
    // wanted gun in the open list.
    void choose_on_page(int list, SDL_Keycode step) {
        menus_->open(MenuTab::Input);
        settle();
        for (int i = 0; i < 10 && focused() != list; ++i) tap(SDLK_DOWN);
        for (const SDL_Keycode key : {SDLK_RETURN, step, SDLK_RETURN, SDLK_ESCAPE}) tap(key);
        EXPECT_FALSE(menus_->is_open());
    }
    static constexpr int gun1_list = 6, gun2_list = 7;

    // Opens the Input menu in the menu bar and clicks an item. Then clicks an item in each submenu that
    // opens. Negative numbers count from the bottom.
    void use_input_menu(const std::vector<int>& items) {
        constexpr int input_menu = 1;
        SDL_WarpMouseInWindow(display_->sdl_window(), 320, 240);  // away from the menu bar
        settle();
        menus_->show_bar(input_menu);
        settle();
        for (size_t menu = 0; menu < items.size(); ++menu) {
            const ImGuiContext& gui = *ImGui::GetCurrentContext();
            ASSERT_GT(gui.OpenPopupStack.Size, static_cast<int>(menu));
            const ImGuiWindow& window = *gui.OpenPopupStack[static_cast<int>(menu)].Window;
            const float padding = window.WindowPadding.y, item = gui.FontSizeBase + 3;
            const float from_edge = padding + item / 2;
            const auto place = static_cast<float>(items[menu]);
            const float y = place >= 0 ? window.Pos.y + from_edge + place * item
                                       : window.Pos.y + window.Size.y - from_edge + (place + 1) * item;
            click(window.Pos.x + window.Size.x / 2, y);
        }
        menus_->menu().kit().close_popups();
        settle();
    }
    // Also draws the menu bar over the game.
    void settle() override {
        MenusTest::settle();
        if (menus_->is_open() || !game_.is_played) return;
        for (int i = 0; i < 3; ++i) menus_->draw_bar({});
    }

    // Returns the numbers of the players who aim with this gun, such as "1". Empty if Ivra has not opened the
    // gun.
    std::string aiming(const std::string& node) {
        settle();
        if (!guns_.is_open(node)) return "";
        for (const int x : {200, 800}) {  // a gun that was just opened has not reported anything yet
            guns_.point(node, x, 500);
            settle();
        }
        std::string players;
        const Aims aims = controls_->pointers().aims_at_rest({.window_width = 100,
                                                              .window_height = 100,
                                                              .picture = {0, 0, 100, 100},
                                                              .display = {0, 0, 100, 100}});
        for (size_t player = 0; player < aims.size(); ++player)
            if (aims[player] && aims[player]->x > 0.75) players += std::to_string(player + 1);
        guns_.point(node, 200, 500);
        return players;
    }

    VirtualGuns guns_;
};

TEST_F(LightGunsTest, PageKnowsThemAsTheGameDoes) {
    guns_.plug("event1", "A");
    guns_.plug("event2", "B");
    save_guns("hunt", any_gun);
    start(games, "hunt");
    EXPECT_EQ(aiming("event1"), "1");
    choose_on_page(gun1_list, SDLK_DOWN);  // the next gun in the list
    EXPECT_THAT(lines(), ElementsAre(Pair("gun2", ""), Pair("gun1", gun_b)));
    choose_on_page(gun2_list, SDLK_DOWN);
    EXPECT_THAT(lines(), UnorderedElementsAre(Pair("gun1", gun_b), Pair("gun2", gun_a)));
    EXPECT_EQ(aiming("event1") + aiming("event2"), "21");
}

TEST_F(LightGunsTest, BarKnowsThemAsTheGameDoes) {
    guns_.plug("event1", "A");
    guns_.plug("event2", "B");
    save_guns("hunt", any_gun);
    start(games, "hunt");
    constexpr int gun1_menu = 2, gun2_menu = 3;
    use_input_menu({gun2_menu, 1});  // the gun that player 1 had
    EXPECT_THAT(lines(), ElementsAre(Pair("gun2", gun_a)));
    use_input_menu({gun1_menu, 2});
    EXPECT_THAT(lines(), UnorderedElementsAre(Pair("gun1", gun_b), Pair("gun2", gun_a)));
    use_input_menu({gun1_menu, 0});
    EXPECT_THAT(lines(), ElementsAre(Pair("gun2", gun_a)));
}

TEST_F(LightGunsTest, OneThatWasLeftAtHomeCanBeGivenUp) {
    guns_.plug("event1", "A");
    for (const bool on_page : {true, false}) {
        save_guns("hunt", gun_a, gun_b);
        start(games, "hunt");
        if (on_page)
            choose_on_page(gun2_list, SDLK_HOME);
        else
            use_input_menu({3, 0});
        EXPECT_EQ(lines(), (SettingPairs{{"gun1", gun_a}})) << on_page;
        TearDown();
    }
}

TEST_F(LightGunsTest, AMouseAimsWhereItDidBeforeTheMenu) {
    guns_.plug("event1", "A");
    guns_.status["event1"].axes = {};
    save_guns("hunt", gun_a);
    start(games, "hunt");
    const PictureGeometry shown{
        .window_width = 640, .window_height = 480, .picture = {0, 0, 640, 480}, .display = {0, 0, 640, 480}};
    controls_->set_picture(shown);
    controls_->inputs();
    guns_.send("event1", EV_REL, REL_X, 100);
    controls_->inputs();
    const auto x = [&] { return controls_->pointers().aims_at_rest(shown)[0]->x * 640; };
    EXPECT_EQ(x(), 420.5);
    menus_->open(MenuTab::Input);
    settle();
    tap(SDLK_ESCAPE);
    EXPECT_EQ(x(), 420.5);
}

// While the Input page shows a game, players aim with that game's light guns, even if another game or no game
// is running.
TEST_F(LightGunsTest, ThoseOfTheShownGameAim) {
    guns_.plug("event1", "A");
    guns_.plug("event2", "B");
    save_guns("hunt", gun_a);
    save_guns("range", gun_b);
    for (const std::string running : {"", "hunt"}) {
        SCOPED_TRACE(running);
        start(games, running);
        const std::string own = running.empty() ? "" : "1";
        EXPECT_EQ(aiming("event1") + aiming("event2"), own);
        menus_->open(MenuTab::Input);
        EXPECT_EQ(aiming("event1") + aiming("event2"), "1");
        menus_->world().edited.choose(1);
        menus_->draw_again();
        EXPECT_EQ(aiming("event1"), "");
        EXPECT_EQ(aiming("event2"), "1");
        tap(SDLK_ESCAPE);
        EXPECT_EQ(aiming("event1"), own);
        EXPECT_EQ(aiming("event2"), "");
        TearDown();
    }
}

// The system's mouse belongs to player 1. Player 2 needs a light gun to use mouse bindings.
TEST_F(LightGunsTest, Player2HasAMouseOnlyWithAGun) {
    guns_.plug("event1", "A");
    const struct {
        std::string gun;
        // The position that focused() returns for player 2's fire control. The coin control is below it.
        int fire;
        SettingPairs bound;
    } cases[] = {{"", 10, {{"fire2", "pad:a, mouse:left"}}},
                 {gun_a, 11, {{"fire2", ""}, {"coin2", "key:6, pad:back, mouse:left"}}}};
    for (const auto& [gun, fire, bound] : cases) {
        SCOPED_TRACE(gun);
        save_guns("hunt", "", gun);
        start(games, "hunt");
        menus_->world().edited_player = 1;
        menus_->open(MenuTab::Input);
        settle();
        for (int i = 0; i < 20 && focused() != fire; ++i) tap(SDLK_DOWN);
        for (const SDL_Keycode key : {SDLK_DELETE, SDLK_DOWN, SDLK_RETURN}) tap(key);
        click(30, 370);  // on empty space
        EXPECT_EQ(settings_.section("controls.hunt"), bound);
        TearDown();
    }
}

// No event reports changes to light guns, so the page must check for them itself.
TEST_F(LightGunsTest, PageShowsOneThatIsPluggedInAndOneThatAims) {
    save_guns("hunt", any_gun);
    start(games, "hunt");
    menus_->open(MenuTab::Input);
    settle();
    EXPECT_FALSE(menus_->take_redraw());
    guns_.plug("event1", "A");
    EXPECT_TRUE(menus_->take_redraw());
    settle();
    EXPECT_FALSE(menus_->take_redraw());
    guns_.point("event1", 300, 300);
    controls_->rest();
    EXPECT_TRUE(menus_->take_redraw());
}

TEST_F(LightGunsTest, PageShowsThePlayerWhoseBindingsTheBarChanged) {
    start(games, "hunt");
    constexpr int player2_menu = 1, clear_all = -1;
    use_input_menu({player2_menu, clear_all});
    EXPECT_THAT(settings_.section("controls.hunt"), testing::Contains(Pair("fire2", "")));
    menus_->open(MenuTab::Input);
    settle();
    EXPECT_EQ(menus_->world().edited_player, 1u);
}

}  // namespace
}  // namespace ivra
