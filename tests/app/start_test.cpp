// Runs the program as a player does.
#include <gtest/gtest.h>
#include <sys/wait.h>

#include <cstdio>

#include "base/temporary_folder.h"

namespace ivra {
namespace {

class Start : public testing::Test {
protected:
    struct Run {
        int status;
        std::string said;  // on both streams
    };

    // Every run has a settings folder and a current folder of its own.
    Run run(const std::string& arguments, const std::string& before = "") {
        const std::string command =
            "cd '" + here_.path() + "' && unset APPIMAGE IVRA_CONFIG IVRA_LOG; XDG_CONFIG_HOME='" +
            here_.path() + "' IVRA_STOP_BOX=0 " + before + " " IVRA_PROGRAM " " + arguments + " 2>&1";
        std::FILE* pipe = popen(command.c_str(), "r");
        std::string said;
        for (int c; (c = std::fgetc(pipe)) != EOF;) said += static_cast<char>(c);
        const int status = pclose(pipe);
        return {WIFEXITED(status) ? WEXITSTATUS(status) : -1, said};
    }
    // A list of one game with one chip, which holds "abcd".
    void write_list(std::string_view chip_name, const std::string& place = "ivra-games.json",
                    const std::string& game = "mine") {
        std::filesystem::create_directories(std::filesystem::path(here_ / place).parent_path());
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
    ASSERT_EQ(run("").status, 0);
    std::string settings = here_.read("ivra/ivra.ini");
    ASSERT_NE(settings.find("# volume = 100\n"), std::string::npos);
    settings.insert(settings.find("# volume"), "# louder at night\n");
    std::ofstream(here_ / "ivra/ivra.ini") << settings;
    ASSERT_EQ(run("").status, 0);
    EXPECT_EQ(here_.read("ivra/ivra.ini"), settings);
}

TEST_F(Start, GamesAreCheckedByTheirFiles) {
    write_list("a.ic1");
    std::filesystem::create_directories(here_ / "roms/mine");
    here_.write("roms/mine/a.ic1", "abcd");
    EXPECT_NE(run("-R roms").said.find("games: 1 of 1 complete"), std::string::npos);
    EXPECT_NE(run("-R roms -r mine").said.find("mine: complete"), std::string::npos);

    std::filesystem::remove(here_ / "roms/mine/a.ic1");
    const Run missing = run("-R roms -r mine");
    EXPECT_EQ(missing.status, 1);
    EXPECT_NE(missing.said.find("a.ic1 (4 bytes, CRC ED82CD11) is missing; MAME keeps it in mine.zip"),
              std::string::npos)
        << missing.said;
    EXPECT_EQ(run("-R roms -r other").status, 1);
}

TEST_F(Start, IvrasOwnGameIsThereWhateverListIsFound) {
    write_list("a.ic1", "ivra/data/ivra-games.json", "own");
    std::filesystem::create_directories(here_ / "ivra/data/roms/own");
    here_.write("ivra/data/roms/own/a.ic1", "abcd");
    const std::string packaged = "HOME='" + here_.path() + "' APPIMAGE='" + (here_ / "ivra/program") + "'";
    EXPECT_NE(run("", packaged).said.find("own: complete\ngames: 1 of 1 complete"), std::string::npos);

    // From the last place that is looked at to the first.
    for (const std::string place : {".local/share/ivra/ivra-games.json", "ivra/ivra-games.json"}) {
        write_list("a.ic1", place);
        const std::string said = run("", packaged).said;
        EXPECT_NE(said.find("/" + place + "'\n"), std::string::npos) << said;
        EXPECT_NE(said.find("own: complete\ngames: 1 of 2 complete"), std::string::npos) << said;
    }
}

TEST_F(Start, ListThatIsNotRightEndsTheProgram) {
    write_list("../a.ic1");
    const Run refused = run("");
    EXPECT_EQ(refused.status, 1);
    EXPECT_NE(refused.said.find("../a.ic1"), std::string::npos);
}

TEST_F(Start, OldProcessorIsRefusedFirst) {
#ifdef __SANITIZE_ADDRESS__
    GTEST_SKIP() << "an emulated processor has no room for the sanitizer";
#endif
    if (std::system("qemu-x86_64 --version >/dev/null 2>&1") != 0) GTEST_SKIP() << "qemu-x86_64 is not here";
    const Run refused = run("", "SDL_VIDEO_DRIVER=dummy DISPLAY= qemu-x86_64 -cpu core2duo");
    EXPECT_EQ(refused.status, 1);
    EXPECT_EQ(refused.said.rfind("Ivra: This build of Ivra needs a processor with SSE4.2 and POPCNT", 0), 0u)
        << refused.said;
    EXPECT_EQ(here_.entries(), 0u);
}

}  // namespace
}  // namespace ivra
