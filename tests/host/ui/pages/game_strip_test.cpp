#include "host/ui/pages/game_strip.h"

#include "host/ui/menus_fixture.h"

namespace ivra {
namespace {

std::string entry(const std::string& name, bool links) {
    return R"({"name": ")" + name + R"(", "title": ")" + name + R"(", "mach": "hikaru", "sections": [{}],
        "controls": [{"name": "Wheel", "id": "wheel", "analog": 0, "low": "left", "role": "steer",
                      "invertible": true}])" +
           (links ? R"(, "link": {"cabinets": 2, "seat": {"in": "mie", "byte": "0010"}}})" : "}");
}
const std::string games =
    entry("ant", false) + "," + entry("bee", true) + "," + entry("cat", false) + "," + entry("dog", true);

class GameStripTest : public MenusTest {
protected:
    void start(const std::string& list, const std::string& game) {
        choices_.change({{"menu", "game_after", "key:G"}, {"menu", "page_after", "key:N"}});
        MenusTest::start(list, game);
    }
    void open(MenuTab tab) {
        if (menus_->is_open()) tap(SDLK_ESCAPE);
        menus_->open(tab);
        settle();
    }
    std::string edited() { return menus_->world().edited.game().name; }
};

// The Link page only shows games that can link cabinets, so it may switch to another game. The other pages
// then return to the player's choice.
TEST_F(GameStripTest, PassingTheLinkPageLeavesTheEditedGameAlone) {
    start(games, "cat");
    open(MenuTab::Outputs);
    tap(SDLK_N);
    EXPECT_EQ(edited(), "bee");
    for (int i = 0; i < 3; ++i) tap(SDLK_N);  // past two pages without a strip of games
    EXPECT_EQ(edited(), "cat");

    // Opening the menu on the Link page several times does not change which game the player has chosen.
    for (int i = 0; i < 2; ++i) {
        open(MenuTab::Link);
        EXPECT_EQ(edited(), "bee");
    }
    for (const MenuTab page : {MenuTab::Audio, MenuTab::Outputs, MenuTab::Input}) {
        open(page);
        EXPECT_EQ(edited(), "cat");
        open(MenuTab::Link);
    }
}

TEST_F(GameStripTest, GameThatIsChosenOnTheLinkPageIsEditedOnTheNextOne) {
    start(games, "cat");
    open(MenuTab::Link);
    tap(SDLK_G);
    EXPECT_EQ(edited(), "dog");
    open(MenuTab::Audio);
    EXPECT_EQ(edited(), "dog");
    tap(SDLK_G);  // goes from the last game to the first
    EXPECT_EQ(edited(), "ant");
    open(MenuTab::Link);
    EXPECT_EQ(edited(), "bee") << "the running game does not link";
    open(MenuTab::Audio);
    EXPECT_EQ(edited(), "ant");
}

TEST_F(GameStripTest, GameThatLinksIsEditedOnTheLinkPageToo) {
    start(games, "dog");
    for (const MenuTab page : {MenuTab::Audio, MenuTab::Link, MenuTab::Outputs}) {
        open(page);
        EXPECT_EQ(edited(), "dog");
    }
}

// If fewer than two games can be linked, the Link page has no other game to switch to.
TEST_F(GameStripTest, FewerThanTwoGamesThatLinkAreNoChoice) {
    for (const bool links : {false, true}) {
        start(entry("ant", false) + "," + entry("bee", links), "ant");
        open(MenuTab::Link);
        tap(SDLK_G);
        EXPECT_EQ(edited(), links ? "bee" : "ant");
        open(MenuTab::Audio);
        EXPECT_EQ(edited(), "ant");
        menus_.reset();
        controls_.reset();
    }
}

}  // namespace
}  // namespace ivra
