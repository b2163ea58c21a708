// Compiled programs give the same output on our core and on another emulator.
#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cstdio>
#include <cstdlib>
#include <filesystem>

#include "tools/guest_arm7.h"

namespace ivra {
namespace {

bool build(const std::string& target, const std::string& program, const std::string& output) {
    const std::string command =
        IVRA_SOURCE_DIR "/tests/guest/build " + target + " " + program + ".c " + output;
    return std::system(command.c_str()) == 0;
}

TEST(Arm7Guest, CompiledProgramsRunAsOnQemu) {
    for (const std::string tool : {"qemu-arm", "arm-linux-gnueabi-gcc"})
        if (std::system((tool + " --version > /dev/null 2>&1").c_str()) != 0)
            GTEST_SKIP() << tool << " is not installed";

    const std::string folder = testing::TempDir() + "ivra-arm7-guests-" + std::to_string(getpid());
    std::filesystem::create_directory(folder);
    for (const std::string program : {"numbers", "copy", "dispatch", "sort"}) {
        const std::string ours = folder + "/" + program, theirs = ours + "-linux";
        ASSERT_TRUE(build("arm7", program, ours) && build("arm7-linux", program, theirs));

        std::string expected, found;
        std::FILE* pipe = popen(("qemu-arm " + theirs).c_str(), "r");
        for (int c; (c = std::fgetc(pipe)) != EOF;) expected += static_cast<char>(c);
        const int status = WEXITSTATUS(pclose(pipe));

        auto guest = Guest::load(arm7_guest_map, ours, {});
        ASSERT_TRUE(guest);
        guest->print = [&](char c) { found += c; };
        EXPECT_EQ(Arm7GuestBoard(*guest).run().status, status) << program;
        EXPECT_EQ(found, expected);
        EXPECT_NE(found, "") << program;
    }
    std::filesystem::remove_all(folder);
}

}  // namespace
}  // namespace ivra
