// Runs the program as a player does.
#include <gmock/gmock.h>

#include "app/program.h"
#include "host/gl/x_display.h"

namespace ivra {
namespace {

using testing::ContainsRegex;
using testing::HasSubstr;
using testing::Not;

// Each test gets a fresh `here_`, where the program keeps its settings under ivra/ and can find a
// games list. A test prepares files there, runs the program through run(), or through Program
// itself where it must act while the program is running, and then checks the status, the output
// and the files left behind.
class Start : public testing::Test {
protected:
    struct Run {
        int status;
        std::string said;
    };
    // `before` is put in front of the program on the command line, so it can hold assignments such
    // as "IVRA_LOG_REPEATS=1" or a command that runs the program, such as qemu-x86_64.
    Run run(const std::string& arguments, const std::string& before = "") {
        Program program(here_, arguments, before);
        // end() comes before said(), so that the text covers the whole run.
        const int status = program.end();
        return {status, program.said()};
    }
    // Writes a games list with one game. The game has one chip, whose contents are "abcd".
    void write_list(std::string_view chip_name, const std::string& place = "ivra-games.json",
                    const std::string& game = "mine") {
        std::filesystem::create_directories(std::filesystem::path(here_ / place).parent_path());
        // The size and the CRC belong to the bytes "abcd", whose CRC-32 is ED82CD11, so a test
        // that supplies the chip has to write exactly these. The names are inserted without
        // escaping and must contain no quote or backslash.
        here_.write(place, R"({"version": 2, "roms": [{"name": ")" + game +
                               R"(", "mach": "hikaru", "sections":
            [{"name": "eprom", "type": "concatenate", "data": [{"name": ")" +
                               std::string(chip_name) + R"(", "size": 4, "crc": "ED82CD11"}]}]}]})");
    }
    TemporaryFolder here_;
};

TEST_F(Start, VersionIsAllThatIsSaid) {
    const Run version = run("-f -V");
    EXPECT_EQ(version.status, 0);
    EXPECT_EQ(version.said, "Ivra v" IVRA_VERSION "\n");
    // The folder is still empty, so the version is told before a settings file is created.
    EXPECT_EQ(here_.entries(), 0u);
}

TEST_F(Start, BadOptionIsNamed) {
    const Run bad = run("-y");
    EXPECT_EQ(bad.status, 1);
    EXPECT_NE(bad.said.find("-y"), std::string::npos);
    EXPECT_NE(bad.said.find("Usage: "), std::string::npos);
    EXPECT_EQ(run("-h").status, 0);
}

TEST_F(Start, SettingsFileIsCompletedOnce) {
    run("-r none");
    std::string settings = here_.read("ivra/ivra.ini");
    // If this line was not in the file, find() below would return npos and insert() would throw.
    ASSERT_NE(settings.find("# volume = 100\n"), std::string::npos);
    settings.insert(settings.find("# volume"), "# louder at night\n");
    std::ofstream(here_ / "ivra/ivra.ini") << settings;
    run("-r none");
    EXPECT_EQ(here_.read("ivra/ivra.ini"), settings);
}

// The settings file cannot be written when the player changes a setting, as if the disk was full.
TEST_F(Start, SettingThatCouldNotBeSavedIsSavedAtTheEnd) {
    if (!can_press_keys()) GTEST_SKIP() << "no jwm or xdotool";
    Program program(here_, "-r lantern");
    ASSERT_TRUE(program.says("Running")) << program.said();
    const std::string settings = here_ / "ivra/ivra.ini";
    std::filesystem::permissions(settings, std::filesystem::perms(0444));
    ASSERT_TRUE(press_key("Lantern River", "F7"));
    ASSERT_TRUE(program.says("ERROR: cannot write '" + settings)) << program.said();
    // The line break before the name keeps a default that is commented out from matching.
    EXPECT_THAT(here_.read("ivra/ivra.ini"), Not(HasSubstr("\nhide_cursor = on\n")));
    std::filesystem::permissions(settings, std::filesystem::perms(0644));
    // The file has to be writable again before this signal, because the change that is still
    // waiting is written as the program ends.
    program.signal(SIGHUP);
    EXPECT_EQ(program.end(), 0);
    EXPECT_THAT(here_.read("ivra/ivra.ini"), HasSubstr("\nhide_cursor = on\n"));
}

TEST_F(Start, AllIsToldFromTheFirstLineOnWhereItIsWanted) {
    std::string settings = "[log]\nverbose = off\n";
    constexpr size_t lines = 12;
    // Twelve lines are more than the eight texts of one format that the repeat filter lets
    // through, so some are left out unless the filter is off.
    for (size_t i = 0; i < lines; ++i) settings += "nonsense " + std::to_string(i) + "\n";
    std::filesystem::create_directory(here_ / "ivra");
    const auto told = [&](const std::string& arguments, const std::string& before = "") {
        // The file is written afresh for each run, because a run adds the missing defaults to it.
        here_.write("ivra/ivra.ini", settings);
        const std::string said = run(arguments + " -r none", before).said;
        size_t count = 0;
        for (size_t at = 0; (at = said.find("not a setting", at)) != said.npos; ++at) ++count;
        return count;
    };
    EXPECT_LT(told(""), lines);
    EXPECT_EQ(told("-v"), lines);
    EXPECT_EQ(told("", "IVRA_LOG_REPEATS=1"), lines);
    // Now the setting that asks for all messages stands in the same file as the nonsense, and
    // still none of the twelve messages may be lost.
    settings.replace(settings.find("off"), 3, "on");
    EXPECT_EQ(told(""), lines);
}

TEST_F(Start, GameThatCannotRunSaysWhy) {
    if (!XDisplay::is_there()) GTEST_SKIP() << "neither a display nor Xvfb";
    write_list("a.ic1");
    const struct {
        const char* game;
        const char* reason;
    } cases[] = {{"other", "failed to load 'other': game name not in game list"},
                 {"mine", "a.ic1 (4 bytes, CRC ED82CD11) is missing; MAME keeps it in mine.zip"},
                 {"mine", "'mine' has no BOOTROM of 2 MB"}};
    // The order of the cases matters: "other" is not in the list, "mine" is listed but lacks its
    // chip, and after that run the chip is written, so the third case gets as far as the missing
    // BOOTROM.
    for (const auto& [game, reason] : cases) {
        const Run refused = run(std::string("-R roms -r ") + game);
        EXPECT_EQ(refused.status, 1);
        EXPECT_THAT(refused.said, HasSubstr(reason));
        if (game == std::string("mine")) {
            std::filesystem::create_directories(here_ / "roms/mine");
            here_.write("roms/mine/a.ic1", "abcd");
        }
    }
}

TEST_F(Start, IvrasOwnGameIsThereWhateverListIsFound) {
    if (!XDisplay::is_there()) GTEST_SKIP() << "neither a display nor Xvfb";
    write_list("a.ic1", "ivra/data/ivra-games.json", "own");
    std::filesystem::create_directories(here_ / "ivra/data/roms/own");
    here_.write("ivra/data/roms/own/a.ic1", "abcd");
    // APPIMAGE names a file in ivra/, so that folder counts as the program's folder, and the list
    // and the chip in ivra/data lie beside the program.
    const std::string packaged = "HOME='" + here_.path() + "' APPIMAGE='" + (here_ / "ivra/program") + "'";
    const char* const found = "'own' has no BOOTROM of 2 MB";
    const std::string without_list = run("-r own", packaged).said;
    EXPECT_THAT(without_list, HasSubstr(found));
    // Each place is named only once, although the home folder is also the current folder here.
    EXPECT_THAT(without_list,
                ContainsRegex("it can be '" + (here_ / "ivra-games.json") + "', '" +
                              (here_ / "ivra/ivra-games.json") + "', '.*/share/ivra/ivra-games.json', '" +
                              (here_ / ".local/share/ivra/ivra-games.json") + "'\n"));

    // Ivra looks in the second folder first, so the second list takes precedence over the first.
    for (const std::string place : {".local/share/ivra/ivra-games.json", "ivra/ivra-games.json"}) {
        // This list holds only "mine". That "own" still gets as far as the check for its BOOTROM
        // shows that Ivra's own list is read as well.
        write_list("a.ic1", place);
        const std::string said = run("-r own", packaged).said;
        EXPECT_THAT(said, HasSubstr("/" + place + "'\n"));
        EXPECT_THAT(said, Not(HasSubstr("none of your own")));
        EXPECT_THAT(said, HasSubstr(found));
    }
}

TEST_F(Start, AnInstalledIvraHasItsGame) {
    // The blank, the percent sign, the quotes and the dollar sign mean something to a shell or in
    // a desktop entry, so the installed files must quote the path properly to start from here.
    const std::string place = here_ / "100% \"$HOME\"";
    // Installs everything without touching install_manifest.txt, which lists the developer's own
    // installation.
    ASSERT_TRUE(run_in(here_, "cmake --install " + shell_word(IVRA_BUILD_DIR) +
                                  " --component Unspecified --prefix " + shell_word(place)));
    const std::string player = "HOME='" + here_.path() + "' PLACE='" + place + "' ";
    const std::string list = "loading game list from '" + place + "/share/ivra/data/ivra-games.json'";
    if (is_installed("gio")) {
        // The outer single quotes leave $PLACE to the inner shell, which takes it from the
        // environment and does not parse its value again.
        const char* const from_desktop = "sh -c 'gio launch \"$PLACE/share/applications/ivra.desktop\"'";
        EXPECT_THAT(run("", player + "SDL_VIDEO_DRIVER=none " + from_desktop).said, HasSubstr(list));
    }
    if (!XDisplay::is_there()) GTEST_SKIP() << "neither a display nor Xvfb";
    // After sh -c, the path of the program under test becomes $0 and the options become "$@", so
    // the installed program runs with these options in its place.
    const Run played = run("-r lantern -u -n 1", player + "sh -c '\"$PLACE/bin/ivra\" \"$@\"'");
    EXPECT_EQ(played.status, 0) << played.said;
    EXPECT_THAT(played.said, HasSubstr(list));
    const std::string page = place + "/share/ivra/data/GAMES.md";
    EXPECT_THAT(played.said, HasSubstr(" '" + page + "' describes one; "));
    EXPECT_TRUE(std::filesystem::exists(page));
}

TEST_F(Start, GamesThatTheLibraryCannotShowAreNamedInOneLine) {
    // "race" has no key spelled "controls", so it is named, and "racej" with it through its
    // parent. An empty list of controls is enough for "drive" and its clone to stay out of the
    // message.
    here_.write("ivra-games.json", R"({"version": 2, "roms": [
        {"name": "race", "mach": "hikaru", "contorls": [1], "sections": [{}]},
        {"name": "racej", "mach": "hikaru", "parent": "race", "sections": [{}]},
        {"name": "drive", "mach": "hikaru", "controls": [], "sections": [{}]},
        {"name": "drivej", "mach": "hikaru", "parent": "drive", "sections": [{}]}]})");
    EXPECT_THAT(run("-r none").said,
                HasSubstr("\ngames list: without \"controls\", and so not in the library: race, racej\n"));
}

TEST_F(Start, ListThatIsNotRightEndsTheProgram) {
    write_list("../a.ic1");
    const Run refused = run("");
    EXPECT_EQ(refused.status, 1);
    EXPECT_NE(refused.said.find("../a.ic1"), std::string::npos);
}

TEST_F(Start, ListOnADiskThatIsNotMountedIsNotPassedOver) {
    // A check for existence follows the link and finds nothing, just as if there was no list, so
    // the link itself has to be noticed.
    std::filesystem::create_symlink("/not/mounted/games.json", here_ / "ivra-games.json");
    const Run refused = run("");
    EXPECT_EQ(refused.status, 1);
    EXPECT_THAT(refused.said, HasSubstr("'./ivra-games.json' is a link that leads nowhere\n"));
}

// The program has no terminal here, as if it was started from the desktop's menu.
TEST_F(Start, FailureIsShownUntilThePlayerHasReadIt) {
    if (!can_press_keys()) GTEST_SKIP() << "no jwm or xdotool";
    const std::string box = "IVRA_STOP_BOX=1 LC_ALL=C ";  // xdotool cannot find titles in UTF-8
    const std::string wrong_list = here_.write("ivra-games.json", R"({"version": 2, "roms": [})");
    for (const std::string cause : {"", "MESA_GL_VERSION_OVERRIDE=3.3 "}) {
        SCOPED_TRACE(cause);
        // The broken list would stop the program first, so it has to go before the second cause,
        // an OpenGL version held down to 3.3, can take effect.
        if (!cause.empty()) std::filesystem::remove(wrong_list);
        Program program(here_, "", box + cause);
        // The program waits in its message box, so the key must be pressed before end() can
        // return.
        ASSERT_TRUE(press_key("Ivra stopped", "Return"));
        EXPECT_EQ(program.end(), 1) << program.said();
        // Ivra shows no message box if it was started with "-r", or if there is no display.
        EXPECT_EQ(run("-r lantern", box + cause).status, 1);
        EXPECT_EQ(run("", box + cause + "DISPLAY=").status, 1);
    }
}

TEST_F(Start, OldProcessorIsRefusedFirst) {
#ifdef __SANITIZE_ADDRESS__
    GTEST_SKIP() << "an emulated processor has no room for the sanitizer";
#endif
    if (std::system("qemu-x86_64 --version >/dev/null 2>&1") != 0) GTEST_SKIP() << "qemu-x86_64 is not here";
    // A Core 2 Duo has neither SSE4.2 nor POPCNT.
    const Run refused = run("", "SDL_VIDEO_DRIVER=dummy DISPLAY= qemu-x86_64 -cpu core2duo");
    EXPECT_EQ(refused.status, 1);
    // rfind() with position 0 matches at the very start only, so nothing may be printed before
    // this message.
    EXPECT_EQ(refused.said.rfind("Ivra: This build of Ivra needs a processor with SSE4.2 and POPCNT", 0), 0u)
        << refused.said;
    EXPECT_EQ(here_.entries(), 0u);
}

}  // namespace
}  // namespace ivra
