/*
 * Tests the library's window, its search for game files and the names of opened archives. The
 * tests with a window push key or pad events and run the library, which returns the chosen game or
 * an empty name. The tests of LibraryGames have no window: a search runs in the background, and
 * the tests call take_news() until its results arrive. File leases show whether the search opens a
 * file, or hold it up while it does.
 */
#include "host/ui/library/library.h"

#include <gmock/gmock.h>

#include <atomic>
#include <chrono>
#include <thread>

#include "base/file_lease.h"
#include "base/temporary_folder.h"
#include "host/ui/menus_fixture.h"
#include "host/ui/system_dialogs.h"

namespace ivra {
namespace {

// Shows six games in a real window. Each game needs a file "chip", but only game "c" has it.
class LibraryTest : public MenusTest {
protected:
    void SetUp() override {
        MenusTest::SetUp();
        // A skip or fatal failure in the called SetUp() only returns from that function, so it
        // must be checked before the window is used.
        if (IsSkipped() || HasFatalFailure()) return;
        // Titles contain %s and ##, which have a meaning in printf formats and ImGui labels, but
        // here are plain text.
        std::string list;
        for (const char* name : {"a", "b", "c", "d", "e", "f"})
            list +=
                std::string(list.empty() ? "" : ",") + R"({"name": ")" + name + R"(", "title": "Game )" +
                name +
                R"( %s ##", "mach": "hikaru", "controls": [{"name": "Start", "id": "start", "role": "start",
                    "switch": "1P START"}], "sections": [{"name": "eprom", "type": "concatenate",
                    "data": [{"name": "chip", "size": 4}]}]})";
        std::filesystem::create_directories(folder_ / "roms/c");
        folder_.write("roms/c/chip", "abcd");
        choices_.change({{"paths", "roms", folder_ / "roms"}, {"library", "size", "huge"}});
        start(list);
    }
    // run() returns only when a game is chosen or the library is left, so events must be queued
    // before, or come from another thread.
    ChosenGame choose(const std::string& selected = "", const std::string& failed = "") {
        return Library(world(*display_), selected, failed).run();
    }
    void press(SDL_Keycode key, SDL_Keymod modifiers = 0) const {
        for (const bool down : {true, false}) push_key(key, down, modifiers);
    }

    const TemporaryFolder folder_;
};

TEST_F(LibraryTest, KeysChooseAndPlay) {
    press(SDLK_RETURN);
    EXPECT_EQ(choose("d").name, "d");
    press(SDLK_RIGHT);
    press(SDLK_RIGHT);
    press(SDLK_LEFT);
    press(SDLK_RETURN);
    EXPECT_EQ(choose("b", "b").name, "c");
    press(SDLK_Q, SDL_KMOD_LCTRL);
    EXPECT_EQ(choose().name, "");
}

// The player presses Return again before a slow dialog appears. This must neither open another dialog nor
// start the selected game.
TEST_F(LibraryTest, AFolderIsAskedForOnceWhoeverPressesTwice) {
    SystemDialogs dialogs;
    std::atomic<bool> has_ended = false;
    // Also gives up when the library has ended, since no dialog would come then and join() would
    // wait for ever.
    const auto wait_until = [&](const auto& is_true) {
        while (!has_ended && !is_true()) std::this_thread::yield();
    };
    const auto press_twice_and_choose = [&](const std::string& folder) {
        press(SDLK_RETURN);
        press(SDLK_RETURN);
        // Both presses must have left the queue before the answer. Otherwise the second could
        // arrive when the dialog has closed, and open another.
        wait_until([] { return !SDL_HasEvents(SDL_EVENT_KEY_DOWN, SDL_EVENT_KEY_UP); });
        wait_until([&] { return dialog_.is_open(); });
        dialogs.answer(folder);
        wait_until([&] { return !dialog_.is_open(); });
    };
    // Plays the part of the user, because choose() keeps this thread busy until the library ends.
    std::thread player([&] {
        for (int i = 0; i < 10; ++i) press(SDLK_DOWN);
        press_twice_and_choose("");  // cancels the dialog, and then opens it again
        press_twice_and_choose(folder_ / "other games");
        press(SDLK_LEFT);
        press(SDLK_RETURN);
        // Ends the library even if Return has not started a game, so the test fails rather than
        // hangs.
        press(SDLK_Q, SDL_KMOD_LCTRL);
    });
    const std::string chosen = choose("f").name;
    has_ended = true;
    player.join();
    EXPECT_EQ(dialogs.opened(), 2u);
    EXPECT_EQ(choices_.run().rom_dir, folder_ / "other games");
    EXPECT_EQ(chosen, "e");
}

TEST_F(LibraryTest, PadsDoToo) {
    for (const SDL_GamepadButton button :
         {SDL_GAMEPAD_BUTTON_DPAD_RIGHT, SDL_GAMEPAD_BUTTON_DPAD_RIGHT, SDL_GAMEPAD_BUTTON_SOUTH}) {
        for (const bool down : {true, false}) {
            SDL_Event event{};
            event.type = down ? SDL_EVENT_GAMEPAD_BUTTON_DOWN : SDL_EVENT_GAMEPAD_BUTTON_UP;
            event.gbutton.which = 1;
            event.gbutton.button = static_cast<Uint8>(button);
            event.gbutton.down = down;
            SDL_PushEvent(&event);
        }
    }
    EXPECT_EQ(choose("a").name, "c");
}

TEST(LibraryGames, ShowAtOnceAndLearnWhatIsMissing) {
    const TemporaryFolder folder;
    GameList list;
    ASSERT_TRUE(list.load(folder.write("list", R"({"version": 2, "roms": [
        {"name": "z", "title": "alpha", "mach": "hikaru", "controls": [{"name": "S", "id": "s", "role": "start",
         "switch": "1P START"}], "sections": [{"name": "eprom", "type": "concatenate",
         "data": [{"name": "chip", "size": 4}]}]},
        {"name": "y", "title": "Beta", "parent": "z", "mach": "gaelco3d", "sections": [
         {"name": "eprom", "type": "concatenate", "data": [
          {"name": "other", "size": 4, "crc": "0012abcd", "set": "y"},
          {"name": "mie", "size": 5, "set": "board"}]}]}]})")));
    std::filesystem::create_directories(folder / "roms/z");
    folder.write("roms/z/chip", "abcd");
    folder.write("z_title.png", "no picture");
    testing::internal::CaptureStderr();
    const std::string unplugged = folder / "disk";
    LibraryGames games(list, {folder / "roms", unplugged, folder.path()});
    const auto names = [&](const LibrarySettings& settings) {
        std::vector<std::string> shown;
        for (const LibraryGame* game : games.shown(settings)) shown.push_back(game->name);
        return shown;
    };
    // The games are shown before the search has to be through. `missing` has no value until a game
    // has been looked at, so the loop below waits for both.
    EXPECT_THAT(names({}), testing::ElementsAre("z", "y"));
    while (!games.all()[0].missing || !games.all()[1].missing) games.take_news();
    EXPECT_THAT(testing::internal::GetCapturedStderr(), testing::HasSubstr("ERROR: library: "));
    EXPECT_THAT(*games.all()[0].missing, testing::IsEmpty());
    EXPECT_FALSE(games.all()[0].picture);
    // A file with a checksum is named with it, in upper case. One without is named with the
    // archive it belongs to.
    EXPECT_THAT(*games.all()[1].missing,
                testing::ElementsAre("other (4 bytes, CRC 0012ABCD)", "mie (5 bytes, board.zip)"));
    EXPECT_THAT(games.missing_folders(), testing::ElementsAre(unplugged));
    std::filesystem::create_directory(unplugged);
    games.rescan();
    while (!games.missing_folders().empty()) games.take_news();
    // Game "y" lacks its files, has a parent and is the only one for gaelco3d, so the first two
    // settings hide it and the third shows nothing else.
    LibrarySettings owned, originals, others;
    owned.owned_only = true;
    originals.variants = false;
    others.systems = {"gaelco3d"};
    EXPECT_THAT(names(owned), testing::ElementsAre("z"));
    EXPECT_THAT(names(originals), testing::ElementsAre("z"));
    EXPECT_THAT(names(others), testing::ElementsAre("y"));
}

// Two games that each lack a chip. The folder of game "a" has a file with an unknown name. The library must
// open this file to find out that it isn't the chip.
class ChangingGames : public testing::Test {
protected:
    void SetUp() override {
        ASSERT_TRUE(list_.load(folder_.write("list", R"({"version": 2, "roms": [
            {"name": "a", "mach": "hikaru", "controls": [1], "sections": [{"name": "eprom",
             "type": "concatenate", "data": [{"name": "ic1", "size": 4, "crc": "ED82CD11"}]}]},
            {"name": "b", "mach": "hikaru", "controls": [1], "sections": [{"name": "eprom",
             "type": "concatenate", "data": [{"name": "ic2", "size": 4}]}]}]})")));
        for (const char* game : {"roms/a", "roms/b"}) std::filesystem::create_directories(folder_ / game);
        // Has the size of "ic1", so only its contents can rule it out. The list's checksum
        // ED82CD11 is the CRC-32 of "abcd".
        folder_.write("roms/a/unnamed", "abce");
        // 4 + 18 = 22 bytes is the shortest zip file: just the record that ends an archive.
        folder_.write("roms/a.zip", std::string("PK\5\6") + std::string(18, '\0'));  // an empty archive
        folder_.write("a_title.png", "no picture");
        // Without working leases the tests below would prove nothing.
        if (!FileLease(chip_).is_untouched()) GTEST_SKIP() << "this disk cannot tell who opens a file";
    }
    LibraryFolders folders() const { return {folder_ / "roms", "", folder_.path()}; }

    // Must stay before chip_, which is made from it: members are set up in this order.
    const TemporaryFolder folder_;
    const std::string chip_ = folder_ / "roms/a/unnamed";
    GameList list_;
};

TEST_F(ChangingGames, AreLookedAtAgainAndReadWhereTheyHaveChanged) {
    LibraryGames games(list_, folders(), "b");
    const LibraryGame &a = games.all()[0], &b = games.all()[1];
    // An empty `missing` means that the game is whole, and no value that it is not known yet.
    const auto wait_until = [&](const LibraryGame& game, bool is_whole) {
        while (!game.missing || game.missing->empty() != is_whole) games.take_news();
    };
    wait_until(b, false);
    EXPECT_TRUE(b.has_failed);
    {
        const FileLease chip(chip_), archive(folder_ / "roms/a.zip"), picture(folder_ / "a_title.png");
        folder_.write("roms/b/ic2", "1234");
        games.rescan();
        wait_until(b, true);
        EXPECT_TRUE(chip.is_untouched() && archive.is_untouched() && picture.is_untouched());
        EXPECT_FALSE(a.missing->empty() || b.has_failed);
    }
    // Renaming puts the new file in place in one step, so the search cannot see half of it. It has
    // the old name and size, so the change must be noticed in another way.
    std::filesystem::rename(folder_.write("new", "abcd"), chip_);
    games.rescan();
    // Asks again while the first search may still be running.
    games.rescan();
    wait_until(a, true);
    std::filesystem::remove(chip_);
    games.rescan();
    wait_until(a, false);
}

TEST_F(ChangingGames, AreLeftWithoutWaitingForTheirDisk) {
    const FileLease chip(chip_);
    std::optional<LibraryGames> games(std::in_place, list_, folders());
    while (chip.is_untouched()) std::this_thread::yield();
    const auto start = std::chrono::steady_clock::now();
    games.reset();
    // The search is stuck, because `chip` blocks the file for 45 s. reset() must not wait for the search.
    EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(30));
}

TEST(OpenedGame, IsNamedAsItsArchive) {
    const TemporaryFolder folder;
    GameList list;
    ASSERT_TRUE(list.load(folder.write("list", R"({"version": 2, "roms": [
        {"name": "race", "mach": "hikaru"}, {"name": "BigRace", "mach": "hikaru"},
        {"name": "Twin", "mach": "hikaru"}, {"name": "twin", "mach": "hikaru"}]})")));
    // The exact name wins: "Twin.zip" is "Twin", though "twin" fits too if case is ignored.
    // "TWIN.zip" fits neither exactly and gives "twin". An answer without a path or error is a
    // cancelled dialog, which gives neither game nor message.
    const struct {
        FileDialog::Answer answer;
        std::optional<ChosenGame> game;
        const char* message;
    } cases[] = {{{"/games/Race.ZIP", "", ""}, ChosenGame{"race", "/games"}, ""},
                 {{"/games/BigRace.7z", "", ""}, ChosenGame{"BigRace", "/games"}, ""},
                 {{"/games/bigrace.zip", "", ""}, ChosenGame{"BigRace", "/games"}, ""},
                 {{"/games/Twin.zip", "", ""}, ChosenGame{"Twin", "/games"}, ""},
                 {{"/games/TWIN.zip", "", ""}, ChosenGame{"twin", "/games"}, ""},
                 {{"/games/race (1).zip", "", ""}, {}, "race (1).zip: not a game Ivra knows"},
                 {{"", "", ""}, {}, ""},
                 {{"", "no zenity", ""}, {}, "No file picker on this system"}};
    for (const auto& [answer, game, message] : cases) {
        std::string said;
        testing::internal::CaptureStderr();
        EXPECT_EQ(opened_game(answer, list, said), game);
        EXPECT_EQ(said, message);
        // Something is logged exactly when the player is told something.
        EXPECT_EQ(testing::internal::GetCapturedStderr().empty(), said.empty());
    }
}

}  // namespace
}  // namespace ivra
