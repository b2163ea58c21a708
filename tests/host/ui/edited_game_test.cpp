/*
 * Checks which game is being edited, and how the list to choose from is made, with a small game
 * list and with or without a running game. The list holds the library's games in order of title. A
 * running game takes the place of its parent or is added, and it is the edited one until choose()
 * picks another by its place. Without one, the first game is edited.
 */
#include "host/ui/edited_game.h"

#include <gmock/gmock.h>

#include "library/game_fixture.h"

namespace ivra {
namespace {

// `more` goes in just before the closing brace, so it must start with a comma.
std::string entry(const std::string& name, const std::string& title, const std::string& more = "") {
    return R"({"name": ")" + name + R"(", "title": ")" + title + R"(", "mach": "hikaru", "sections": [{}],
        "controls": [{"name": "Start", "id": "start", "switch": "1P START", "role": "start"}])" +
           more + "}";
}

class EditedGameTest : public testing::Test {
protected:
    void SetUp() override {
        const std::string cabinets = R"(, "cabinet": "small", "cabinets": [{"id": "small", "name": "Small"},
                                                                           {"id": "large", "name": "Large"}])";
        // The games are not in the order of their titles, and "ant" is in lower case, so sorting
        // must ignore case to put it before "Bee".
        ASSERT_TRUE(load_text(list_, list_of(entry("zebra", "Zebra", cabinets) + "," + entry("ant", "ant") +
                                             "," + entry("zebrax", "Zebra X", R"(, "parent": "zebra")") +
                                             "," + entry("bee", "Bee"))));
    }

    static std::string titles(EditedGame& edited) {
        std::string text;
        for (const EditedGame::Entry& entry : edited.all()) text += entry.title + ".";
        return text;
    }

    GameList list_;
    Settings settings_;
    Choices choices_{settings_, {}, {}};
};

TEST_F(EditedGameTest, IsTheRunningOneUntilAnotherIsChosen) {
    const Game variant = game_description(list_, "zebrax").value();
    EditedGame edited(list_, choices_, &variant);
    EXPECT_TRUE(edited.runs());
    EXPECT_EQ(edited.game().name, "zebrax");
    // Zebra is missing, because its running variant stands for it.
    EXPECT_EQ(titles(edited), "ant.Bee.Zebra X.");
    EXPECT_EQ(edited.place(), 2u);
    edited.choose(1);
    EXPECT_FALSE(edited.runs());
    EXPECT_EQ(edited.game().name, "bee");
    EXPECT_EQ(edited.own_place(), 2u);
}

// A game without controls of its own can be started by its name, but the library does not show it.
TEST_F(EditedGameTest, MayRunWithTheUsualControls) {
    GameList list;
    ASSERT_TRUE(load_text(list, list_of(entry("ant", "Ant") +
                                        R"(,{"name": "plain", "title": "A plain game", "mach": "hikaru",
                                             "sections": [{}]})")));
    const Game plain = game_description(list, "plain").value();
    EditedGame edited(list, choices_, &plain);
    EXPECT_EQ(titles(edited), "A plain game.Ant.");
    EXPECT_EQ(edited.game().name, "plain");
    edited.choose(edited.own_place());
    EXPECT_TRUE(edited.runs());
}

TEST_F(EditedGameTest, IsTheLibrarysWithoutARunningOne) {
    EditedGame edited(list_, choices_, nullptr);
    EXPECT_EQ(titles(edited), "ant.Bee.Zebra.");
    EXPECT_EQ(edited.game().name, "ant");
    // The list shows only the parent, so a variant's name opens that.
    edited.open_for("zebrax");
    EXPECT_FALSE(edited.runs());
    EXPECT_EQ(edited.game().name, "zebra");

    // game().cabinet is the cabinet for the game's next start.
    EXPECT_EQ(edited.game().cabinet, "small");
    // The same object is asked again, so it must follow the choices and not keep the cabinet it
    // had before.
    choices_.change({{"players.zebra", "cabinet", "large"}});
    EXPECT_EQ(edited.game().cabinet, "large");
    choices_.change({{"players.zebra", "cabinet", "none"}});
    EXPECT_EQ(edited.game().cabinet, "standard") << "as a start takes one that there is not";
}

}  // namespace
}  // namespace ivra
