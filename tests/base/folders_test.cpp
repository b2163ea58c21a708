/*
 * Checks in which folders settings, saves, cache and data are looked for, and how flags are read
 * from the environment. The tests steer the functions through variables that EnvironmentVariable
 * restores at the end of the test, and results change as soon as a variable or a file does.
 * APPIMAGE pointing into a temporary folder makes that folder count as the program's, although no
 * such program exists there.
 */
#include "base/folders.h"

#include "base/environment.h"
#include "base/environment_variable.h"
#include "base/shell.h"
#include "platform/program.h"

namespace ivra {
namespace {

TEST(Environment, Flags) {
    EnvironmentVariable variable("IVRA_TEST", nullptr);
    const struct {
        const char* value;
        bool flag;
        bool flag_or_on;
    } cases[] = {{nullptr, false, true}, {"", false, true},       {"1", true, true},   {"tRUe", true, true},
                 {"0", false, false},    {"False", false, false}, {"01", false, true}, {"yes", false, true}};
    // "1" and "true" in either case switch a flag on. Text that is neither on nor off, such as
    // "01", is false for env_flag() but leaves env_flag_or() at its default.
    for (const auto& c : cases) {
        variable.set(c.value);
        EXPECT_EQ(env_flag("IVRA_TEST"), c.flag) << c.value;
        EXPECT_EQ(env_flag_or("IVRA_TEST", true), c.flag_or_on) << c.value;
    }
}

TEST(Folders, SettingsLieWithAPortableProgramElseWithThePlayer) {
    const TemporaryFolder program;
    EnvironmentVariable packaged("APPIMAGE", (program / "Ivra.AppImage").c_str());
    EnvironmentVariable home("HOME", "/home/player");
    EnvironmentVariable given("XDG_CONFIG_HOME", nullptr);
    EXPECT_EQ(config_dir(), "/home/player/.config/ivra");
    // A relative path is passed over as if the variable was not set.
    given.set("relative");
    EXPECT_EQ(config_dir(), "/home/player/.config/ivra");
    given.set("/settings");
    EXPECT_EQ(config_dir(), "/settings/ivra");

    // A folder of this name does not make the program portable. The file ivra.ini written below
    // does.
    std::filesystem::create_directory(program / "portable.txt");
    EXPECT_EQ(portable_dir(), "");
    program.write("ivra.ini", "");
    EXPECT_EQ(config_dir(), program.path());

    ASSERT_EQ(data_dirs().size(), 2u);
    EXPECT_EQ(data_dirs()[0], program.path());
    EXPECT_EQ(data_dirs()[1], std::filesystem::path(exe_dir()).parent_path() / "share/ivra");
    packaged.set(nullptr);
    EXPECT_EQ(data_dirs()[0], exe_dir());
}

TEST(Folders, AServicesHomeIsTheUsersOwnFolder) {
    const TemporaryFolder here;
    // The sixth field of the user's passwd entry is the home folder, and printf leaves out the
    // line end, so the file can be compared as it is.
    ASSERT_TRUE(run_in(here, "printf %s $(getent passwd $(id -u) | cut -d: -f6) > home"));
    EnvironmentVariable home("HOME", nullptr);
    // The cast gives both elements the same type, without which the list would not compile.
    for (const char* none : {static_cast<const char*>(nullptr), ""}) {
        home.set(none);
        find_home();
        EXPECT_EQ(env_text("HOME"), here.read("home"));
    }
    home.set("/home/player");
    find_home();
    EXPECT_EQ(env_text("HOME"), "/home/player");
}

TEST(Folders, DataLiesBesideTheProgramElseWithThePlayer) {
    const TemporaryFolder program, player;
    EnvironmentVariable packaged("APPIMAGE", (program / "Ivra.AppImage").c_str());
    EnvironmentVariable home("HOME", player.path().c_str());
    EXPECT_EQ(find_data("filters/soft"), "");
    // The folders run from the lowest precedence to the highest. Files of earlier rounds stay in
    // place, so each round shows that the new folder is preferred to the ones before.
    for (const auto& folder : {player / ".local/share/ivra", program.path(), program / "data"}) {
        std::filesystem::create_directories(folder + "/filters");
        std::ofstream(folder + "/filters/soft") << "x";
        EXPECT_EQ(find_data("filters/soft"), folder + "/filters/soft");
    }
}

TEST(Folders, CacheLiesWithThePlayer) {
    const TemporaryFolder program;
    EnvironmentVariable packaged("APPIMAGE", (program / "Ivra.AppImage").c_str());
    EnvironmentVariable home("HOME", "/home/player");
    EnvironmentVariable given("XDG_CACHE_HOME", nullptr);
    EXPECT_EQ(cache_dir(), "/home/player/.cache/ivra");
    given.set("/cache");
    EXPECT_EQ(cache_dir(), "/cache/ivra");
    program.write("portable.txt", "");
    EXPECT_EQ(cache_dir(), program / "cache");
}

TEST(Folders, PathsOfFiles) {
    EnvironmentVariable packaged("APPIMAGE", "/nowhere/Ivra.AppImage");
    EnvironmentVariable home("HOME", nullptr);
    EnvironmentVariable settings("XDG_CONFIG_HOME", "/settings");
    EnvironmentVariable saves("IVRA_SAVES", nullptr);
    // An empty IVRA_SAVES counts as not set, and otherwise the variable wins over the given
    // folder. Only the exact word "none" turns saves off, while "None" is taken as the name of a
    // folder.
    const struct {
        const char* variable;
        const char* given;
        const char* path;
    } cases[] = {{nullptr, "", "/settings/ivra/saves/x"},
                 {"", "/given", "/given/x"},
                 {"none", "/given", ""},
                 {"None", "/given", "None/x"},
                 {"/moved", "", "/moved/x"}};
    for (const auto& c : cases) {
        saves.set(c.variable);
        EXPECT_EQ(saves_path("x", c.given), c.path);
    }
    // With neither XDG_CONFIG_HOME nor HOME there is no folder to fall back on, and the path is
    // empty.
    saves.set(nullptr);
    settings.set(nullptr);
    EXPECT_EQ(saves_path("x", ""), "");
}

}  // namespace
}  // namespace ivra
