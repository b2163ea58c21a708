// Tests a processor with compiled programs. Each program must print the same text as it does in another
// emulator.
#pragma once

#include <gtest/gtest.h>

#include <initializer_list>

#include "base/shell.h"
#include "tools/guest/guest.h"
#include "tools/guest/programs.h"

namespace ivra {

// Skips the test if the emulator or the compiler is missing. `run(guest)` must run a loaded program to its
// end and return a GuestRun.
template <class Run>
void expect_guests_run_as_on_qemu(const GuestMap& map, const std::string& processor, const std::string& qemu,
                                  std::initializer_list<const char*> programs, Run run) {
    if (std::system((qemu + " --version > /dev/null 2>&1").c_str()) != 0)
        GTEST_SKIP() << qemu << " is not installed";

    const TemporaryFolder folder;
    const std::string ours = folder / "ours", theirs = folder / "theirs";
    for (const char* program : programs) {
        const int built = build_guest(processor, program, ours);
        if (built == no_compiler) GTEST_SKIP() << "the compiler is not installed";
        ASSERT_TRUE(built == 0 && build_guest(processor + "-linux", program, theirs) == 0);
        const CommandRun expected = run_command(qemu + " " + shell_word(theirs));

        std::string output;
        auto guest = Guest::load(map, ours, {});
        ASSERT_TRUE(guest);
        guest->print = [&](char c) { output += c; };
        EXPECT_EQ(run(*guest).status, expected.status) << program;
        EXPECT_EQ(output, expected.output);
        EXPECT_NE(output, "") << program;
    }
}

}  // namespace ivra
