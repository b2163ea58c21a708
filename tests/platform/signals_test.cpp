#include "platform/signals.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <csignal>

namespace ivra {
namespace {

// Signals belong to a whole process, so each of these functions runs in a child process.
void close_terminal(bool outlives_it) {
    std::signal(SIGHUP, outlives_it ? SIG_IGN : SIG_DFL);
    take_signals();
    const bool asked_before = end_asked();
    std::raise(SIGHUP);
    std::exit(asked_before ? 2 : end_asked());
}

void write_to_nobody() {
    std::signal(SIGPIPE, SIG_DFL);
    take_signals();
    int ends[2];
    if (pipe(ends) != 0) std::abort();
    close(ends[0]);
    std::exit(write(ends[1], "x", 1) == -1 ? 0 : 1);
}

// Starts a child process that holds the pipe open and never ends by itself. Then sends `signal` to the parent
// process. This must also end the child.
void be_asked_with_a_child(int signal, const int (&ends)[2]) {
    take_signals();
    std::signal(SIGTERM, [](int) {});  // SDL also installs a handler
    end_at_once_when_asked();
    if (fork() == 0) {
        if (write(ends[1], "x", 1) != 1) std::abort();
        while (true) pause();
    }
    char there;
    if (read(ends[0], &there, 1) != 1) std::abort();
    std::raise(signal);
    std::exit(0);
}

TEST(Signals, AProgramThatOnlyWaitsEndsWithItsChildren) {
    for (const int signal : {SIGHUP, SIGTERM}) {
        int ends[2];
        ASSERT_EQ(pipe(ends), 0);
        EXPECT_EXIT(be_asked_with_a_child(signal, ends), testing::KilledBySignal(signal), "");
        close(ends[1]);
        char nothing;
        EXPECT_EQ(read(ends[0], &nothing, 1), 0) << "nobody has the other end any more";
        close(ends[0]);
    }
}

TEST(Signals, AClosedTerminalAsksForTheEnd) {
    EXPECT_EXIT(close_terminal(false), testing::ExitedWithCode(1), "");
    EXPECT_EXIT(close_terminal(true), testing::ExitedWithCode(0), "");
}

TEST(Signals, AClosedPipeEndsNothing) {
    EXPECT_EXIT(write_to_nobody(), testing::ExitedWithCode(0), "");
}

}  // namespace
}  // namespace ivra
