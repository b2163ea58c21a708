/*
 * Checks that the log file receives a copy of what the process and its children print, and that
 * repeated messages are held back. Tests that start a log do so in a child process through
 * EXPECT_EXIT, with a file named "terminal" in place of the terminal. The parent then compares the
 * files, which it can reach because both processes use the same temporary folder. The repeat
 * filter needs no log and is tested in the test's own process.
 */
#include "base/log.h"

#include <unistd.h>

#include <csignal>
#include <iostream>

#include "base/fatal.h"
#include "base/temporary_folder.h"
#include "platform/signals.h"

namespace ivra {
namespace {

// A process can have only one log, so each test prints in a process of its own.
class LogFile : public testing::Test {
protected:
    void start(const char* name = "ivra.log") const {
        // stdout has to be redirected before log_start(), so that the log passes the output on to
        // this file. A failure aborts, which the expected exit code 0 cannot be mistaken for.
        if (!std::freopen((folder / "terminal").c_str(), "w", stdout)) std::abort();
        if (!log_start(folder / name)) std::abort();
    }
    TemporaryFolder folder;
};

TEST_F(LogFile, HoldsWhatEveryPartOfTheProgramPrints) {
    const auto print = [this] {
        start("logs/ivra.log");
        std::printf("printf");
        // write() and the child process go round the buffers of this process, so the text so far
        // must be flushed first to keep its place.
        std::cout << " cout" << std::flush;
        if (write(1, " write", 6) != 6 || std::system("printf ' child'") != 0) std::abort();
        std::printf(log_start(folder / "second.log") ? " twice" : " once");
        std::exit(0);
    };
    EXPECT_EXIT(print(), testing::ExitedWithCode(0), "");
    EXPECT_EQ(folder.read("terminal"), "printf cout write child once");
    EXPECT_EQ(folder.read("logs/ivra.log"), folder.read("terminal"));
    EXPECT_FALSE(std::filesystem::exists(folder / "second.log"));
}

TEST_F(LogFile, KeepsTheLastLineOfACrash) {
    const auto crash = [this] {
        start();
        // The hook prints to stdout after the log has started, so its line has to reach the log
        // too, before fatal() aborts.
        set_fatal_hook([](const char* text) { std::printf("shown: %s\n", text); });
        fatal("DMA to %08X", 0x1234);
    };
    EXPECT_EXIT(crash(), testing::KilledBySignal(SIGABRT), "FATAL: DMA to 00001234\n");
    const std::string log = folder.read("ivra.log");
    EXPECT_NE(log.find("FATAL: DMA to 00001234\n"), log.npos);
    EXPECT_NE(log.find("shown: DMA to 00001234\n"), log.npos);
}

TEST_F(LogFile, StopsAtItsLargestWhileTheTerminalGoesOn) {
    constexpr size_t largest = 64 << 20;
    const auto print = [this] {
        start();
        // One byte more than the 67,108,864 that the log takes.
        const std::string text(largest + 1, 'x');
        std::fwrite(text.data(), 1, text.size(), stdout);
        std::exit(0);
    };
    EXPECT_EXIT(print(), testing::ExitedWithCode(0), "");
    EXPECT_EQ(std::filesystem::file_size(folder / "terminal"), largest + 1);
    const std::string log = folder.read("ivra.log");
    // substr() throws if it starts behind the end, so min() turns a log that is too short into a
    // plain mismatch.
    EXPECT_EQ(log.substr(std::min(largest, log.size())),
              "\n[ivra.log stops here, at its largest; the terminal has all]\n");
}

TEST_F(LogFile, OutlivesAClosedTerminal) {
    const auto print = [this] {
        int ends[2];
        if (pipe(ends) != 0 || dup2(ends[1], 1) != 1) std::abort();
        // With the reading end closed, printing raises SIGPIPE, which by default ends a process,
        // so take_signals() has to come before the first line. The second line shows that the log
        // goes on after the terminal has failed once.
        close(ends[0]);
        take_signals();
        if (!log_start(folder / "ivra.log")) std::abort();
        for (const char* line : {"one\n", "two\n"}) std::printf("%s", line);
        std::exit(0);
    };
    EXPECT_EXIT(print(), testing::ExitedWithCode(0), "");
    EXPECT_EQ(folder.read("ivra.log"), "one\ntwo\n");
}

TEST_F(LogFile, KeepsThePreviousOne) {
    // "-previous" goes before the extension, and a name without one gets ".previous" at its end.
    // An older previous log is overwritten.
    const struct {
        const char* name;
        const char* previous;
    } cases[] = {{"ivra.log", "ivra-previous.log"}, {"notes", "notes.previous"}};
    for (const auto& c : cases) {
        folder.write(c.name, "last time");
        folder.write(c.previous, "before that");
        const auto print = [&] {
            start(c.name);
            std::exit(0);
        };
        EXPECT_EXIT(print(), testing::ExitedWithCode(0), "");
        EXPECT_EQ(folder.read(c.previous), "last time");
        EXPECT_EQ(folder.read(c.name), "");
    }
}

TEST_F(LogFile, MovesNoFolderAway) {
    testing::internal::CaptureStderr();
    // This may run in the test's own process, because no log is started when log_start() fails.
    EXPECT_FALSE(log_start(folder.path()));
    EXPECT_EQ(testing::internal::GetCapturedStderr(),
              "ERROR: log: '" + folder.path() + "' cannot be written\n");
    EXPECT_TRUE(std::filesystem::is_directory(folder.path()));
}

TEST(RepeatFilter, TellsATextOnceAndAFormatEightTimes) {
    log_once_reset(false);
    testing::internal::CaptureStdout();
    const auto print = [](unsigned address) { log_once_printf(stdout, "odd read at %u\n", address); };
    print(1);
    print(1);
    EXPECT_EQ(log_once_take_left_out(), 1u);
    // Address 1 was printed above, so 2 to 8 fill the eight texts of this format and 9 is left
    // out. Taking the count sets it back to zero.
    for (unsigned address = 2; address <= 9; ++address) print(address);
    EXPECT_EQ(log_once_take_left_out(), 1u);
    EXPECT_EQ(log_once_take_left_out(), 0u);
    EXPECT_TRUE(log_once_check("another format", "its text"));

    // true lets everything through, so 8 appears twice more. The reset to false then starts with
    // an empty memory, and 9 is printed at last.
    log_once_reset(true);
    print(8);
    print(8);
    EXPECT_EQ(log_once_take_left_out(), 0u);
    log_once_reset(false);
    print(9);
    std::string expected;
    for (const char* address : {"1", "2", "3", "4", "5", "6", "7", "8", "8", "8", "9"}) {
        expected += std::string("odd read at ") + address + "\n";
    }
    EXPECT_EQ(testing::internal::GetCapturedStdout(), expected);
}

}  // namespace
}  // namespace ivra
