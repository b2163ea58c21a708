// Compiled programs as a test of a whole processor: they must say the same as under another emulator.
#pragma once

#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <initializer_list>
#include <string>

#include "tools/guest.h"

namespace ivra {

// `run` runs a loaded program to its end. Needs both tools, and skips the test where one is missing.
template <class Run>
void expect_guests_run_as_on_qemu(const GuestMap& map, const std::string& processor, const std::string& qemu,
                                  std::initializer_list<const char*> programs, Run run) {
    if (std::system((qemu + " --version > /dev/null 2>&1").c_str()) != 0)
        GTEST_SKIP() << qemu << " is not installed";

    const std::filesystem::path folder =
        testing::TempDir() + "ivra-guests-" + processor + "-" + std::to_string(getpid());
    std::filesystem::create_directory(folder);
    const auto build = [&](const std::string& target, const std::string& program) {
        const std::string command = IVRA_SOURCE_DIR "/tests/guest/build " + target + " " + program + ".c " +
                                    (folder / target).string();
        return WEXITSTATUS(std::system(command.c_str()));
    };
    for (const std::string program : programs) {
        constexpr int no_compiler = 77;
        const int built = build(processor, program);
        if (built == no_compiler) GTEST_SKIP() << "the compiler is not installed";
        ASSERT_TRUE(built == 0 && build(processor + "-linux", program) == 0);

        std::string expected, found;
        std::FILE* pipe = popen((qemu + " " + (folder / (processor + "-linux")).string()).c_str(), "r");
        for (int c; (c = std::fgetc(pipe)) != EOF;) expected += static_cast<char>(c);
        const int status = WEXITSTATUS(pclose(pipe));

        auto guest = Guest::load(map, folder / processor, {});
        ASSERT_TRUE(guest);
        guest->print = [&](char c) { found += c; };
        EXPECT_EQ(run(*guest).status, status) << program;
        EXPECT_EQ(found, expected);
        EXPECT_NE(found, "") << program;
    }
    std::filesystem::remove_all(folder);
}

}  // namespace ivra
