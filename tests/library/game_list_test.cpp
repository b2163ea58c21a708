/*
 * Writes games lists as JSON text, loads them into a GameList and checks what it accepts, refuses
 * and hands out. Most texts go through a temporary file, after which the tests look games up by
 * name or ask for names and rows. The list keeps three rules here: a failed load empties it, a
 * failed add leaves it as it was, and a clone takes some members from its parent. Faults are
 * compared as text printed to standard error.
 */
#include "library/game_list.h"

#include <gtest/gtest.h>

#include <fstream>
#include <sstream>

#include "base/temporary_folder.h"
#include "library/game.h"
#include "library/game_fixture.h"

namespace ivra {
namespace {

TEST(GameList, IvrasOwnGameIsSoundAndTheExampleOfItsPage) {
    std::ostringstream page;
    page << std::ifstream(IVRA_SOURCE_DIR "/GAMES.md").rdbuf();
    const std::string text = page.str();
    // Adding 8 skips the opening fence, which is 3 + 4 + 1 characters with its newline, so the
    // text starts at the JSON and ends before the next fence.
    const size_t example = text.find("```json\n") + 8;
    GameList shown, own;
    ASSERT_TRUE(load_text(shown, text.substr(example, text.find("```", example) - example)));
    ASSERT_TRUE(own.load(IVRA_SOURCE_DIR "/data/ivra-games.json"));
    for (const GameList* list : {&shown, &own}) {
        for (const std::string& name : list->names()) EXPECT_TRUE(game_description(*list, name)) << name;
    }
    // The comparison runs from the page to the data file, so the data file may hold more games
    // than the page shows.
    for (const std::string& name : shown.names()) {
        EXPECT_TRUE(json_equal(shown.find(name), own.find(name)))
            << "copy " << name << " from data/ivra-games.json into GAMES.md";
    }
}

TEST(GameList, AWrongListIsToldAndLeavesNone) {
    // A parent must be spelled in the same case, be another game and have no parent itself: in the
    // chain abe, abd, abc the fault is told for abe. A newline in a name is printed as '?', which
    // keeps the message on one line.
    const struct {
        std::string text;
        std::string line;  // how the error line begins
    } cases[] = {
        {"", "can't load game list '"},
        {"\x7F"
         "ELF\x02\x01",
         "can't load game list '"},
        {R"({"version": 2, "roms": [{"name": "abc")", "can't load game list '"},
        {std::string(100'000, '['), "can't load game list '"},
        {"[]", "the game list has no version number\n\"version\" is missing; it can be 2, without quotes"},
        {R"({"version": 2.0, "roms": []})", "the game list has no version number"},
        {R"({"version": 3, "roms": []})", "invalid game list version: found 3, expected 2"},
        {R"({"version": 2, "roms": {}})",
         "invalid game list format\n\"roms\" is {}; it can be a list of games"},
        {R"({"version": 2})", "invalid game list format"},
        {list_of(R"({"name": "abc", "mach": "hikaru"}, {"name": "def", "mach": 1})"),
         "failed to parse rom list"},
        {list_of("7"), "failed to parse rom list"},
        // Parents.
        {list_of(R"({"name": "abc", "mach": "m", "parent": "abc"})"),
         R"(game 'abc': "parent" is not another game of the list)"},
        {list_of(R"({"name": "abc", "mach": "m", "parent": "ABD"}, {"name": "abd", "mach": "m"})"),
         R"(game 'abc': "parent" is not another game of the list)"},
        {list_of(R"({"name": "abc", "mach": "m", "parent": null})"),
         R"(game 'abc': "parent" is not another game of the list)"},
        {list_of(R"({"name": "abc", "mach": "m"}, {"name": "abd", "mach": "m", "parent": "abc"},
                    {"name": "abe", "mach": "m", "parent": "abd"})"),
         R"(game 'abe': "parent" is not another game of the list)"},
        // Names that become paths.
        {list_of(R"({"name": "../abc", "mach": "m"})"),
         "game '../abc': '../abc' cannot be the name of a file"},
        {list_of(R"({"name": "", "mach": "m"})"), "game '': '' cannot be the name of a file"},
        {list_of(R"({"name": "abc", "mach": "m", "cloneof": ".."})"),
         "game 'abc': '..' cannot be the name of a file"},
        {list_of(R"({"name": "abc", "mach": "m", "sections": [{"data": [{"name": "x/y"}]}]})"),
         "game 'abc': 'x/y' cannot be the name of a file"},
        {list_of(R"({"name": "abc", "mach": "m", "sections": [{"data": [{"name": "a\nb"}]}]})"),
         "game 'abc': 'a?b' cannot be the name of a file"},
        {list_of(R"({"name": "abc", "mach": "m", "sections": [{"data": [{"name": "x", "set": "a\\b"}]}]})"),
         "game 'abc': 'a\\b' cannot be the name of a file"},
    };
    for (const auto& test : cases) {
        GameList list;
        // A sound list goes in first, so the last check can show that the failed load also dropped
        // the old games.
        ASSERT_TRUE(load_text(list, list_of(R"({"name": "old", "mach": "m"})")));
        const std::string error = errors_of([&] { EXPECT_FALSE(load_text(list, test.text)); });
        EXPECT_TRUE(error.starts_with("ERROR: " + test.line)) << error;
        // The stored fault has the same words as the printed line, without the prefix and the
        // final newline.
        EXPECT_EQ(error, "ERROR: " + list.fault() + "\n");
        EXPECT_EQ(list.find("old"), nullptr);
    }
}

TEST(GameList, AFileThatCannotBeReadIsTold) {
    // The second path is a folder, which must be told in the same way as a file that does not
    // exist.
    for (const std::string path : {"/nowhere/ivra-games.json", "/"}) {
        GameList list;
        EXPECT_EQ(errors_of([&] { EXPECT_FALSE(list.load(path)); }),
                  "ERROR: could not open game list '" + path + "'\n");
    }
}

TEST(GameList, FindsTheFirstOfAName) {
    GameList list;
    EXPECT_EQ(list.find("abc"), nullptr);
    // A repeated name is accepted, and the lookup gives the earlier entry, whose "mach" is "2".
    // The "abcd" before it must not match on its first three letters.
    ASSERT_TRUE(load_text(list, list_of(R"({"name": "abcd", "mach": "1"}, {"name": "abc", "mach": "2"},
                                           {"name": "abc", "mach": "3"})")));
    EXPECT_EQ(json_text(list.find("abc"), "mach"), "2");
    EXPECT_EQ(list.find("ABC"), nullptr);
    EXPECT_EQ(list.find(""), nullptr);
}

TEST(GameList, AnAddedListBringsOnlyNewNames) {
    const TemporaryFolder folder;
    GameList list;
    ASSERT_TRUE(
        load_text(list, list_of(R"({"name": "both", "mach": "first"}, {"name": "one", "mach": "m"})")));
    const std::string other = folder.write(
        "list",
        list_of(R"({"name": "both", "mach": "second"}, {"name": "two", "mach": "m", "parent": "both"})"));
    EXPECT_TRUE(list.add(other));
    // The same path now holds a list with a fault, which must add nothing and leave the three
    // names from before.
    folder.write("list", list_of(R"({"name": "three", "mach": 3})"));
    EXPECT_NE(errors_of([&] { EXPECT_FALSE(list.add(other)); }), "");
    EXPECT_EQ(list.names(), (std::vector<std::string>{"both", "one", "two"}));
    EXPECT_EQ(json_text(list.find("both"), "mach"), "first");
    EXPECT_EQ(json_text(list.find("two"), "parent"), "both");
}

TEST(GameList, ACloneHasWhatItDoesNotSayFromItsParent) {
    GameList list;
    // The clone stands before its parent, so inheriting cannot depend on the order. It gets
    // "controls" but not "title" or "sections", and its own "io" of 5 stays a number although the
    // parent has text there.
    ASSERT_TRUE(load_text(list, list_of(R"(
        {"name": "clone", "mach": "m", "parent": "abc", "io": 5},
        {"name": "abc", "mach": "m2", "title": "The ABC", "sections": [1], "io": "board", "controls": [1]})")));
    const json_t* clone = list.find("clone");
    EXPECT_EQ(json_text(clone, "mach"), "m");
    EXPECT_EQ(json_object_get(clone, "title"), nullptr);
    EXPECT_EQ(json_object_get(clone, "sections"), nullptr);
    EXPECT_TRUE(json_is_integer(json_object_get(clone, "io")));
    EXPECT_EQ(json_array_size(json_object_get(clone, "controls")), 1u);
}

TEST(GameList, RowsAreTheGamesWithControls) {
    GameList list;
    // The clone gets a row through its parent's controls, with its own name as title because it
    // has none. A missing, empty or wrongly typed "controls" gives no row.
    ASSERT_TRUE(load_text(list, list_of(R"(
        {"name": "clone", "mach": "m", "parent": "abc"},
        {"name": "none", "mach": "m"},
        {"name": "empty", "mach": "m", "controls": []},
        {"name": "wrong", "mach": "m", "controls": {"a": 1}},
        {"name": "abc", "mach": "m", "title": "The ABC", "controls": [1]})")));
    std::string rows;
    for (const auto& row : list.rows())
        rows += row.name + "," + row.title + "," + row.mach + "," + row.parent + "\n";
    EXPECT_EQ(rows, "clone,clone,m,abc\nabc,The ABC,m,\n");
}

}  // namespace
}  // namespace ivra
