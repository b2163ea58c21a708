// Runs a function in several processes at the same time.
#pragma once

#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include <vector>

namespace ivra {

// Calls function(0) to function(count - 1), each in its own process. Expects all of them to return true.
template <class Function>
void at_once(int count, Function function) {
    int start[2];
    ASSERT_EQ(pipe(start), 0);
    std::vector<pid_t> children;
    for (int i = 0; i < count; ++i) {
        children.push_back(fork());
        if (children.back() != 0) continue;
        close(start[1]);
        char none;
        const bool started = read(start[0], &none, 1) == 0;  // waits until all processes have started
        _exit(started && function(i) ? 0 : 1);
    }
    close(start[1]);
    close(start[0]);
    for (const pid_t child : children) {
        int status = -1;
        waitpid(child, &status, 0);
        EXPECT_EQ(status, 0);
    }
}

}  // namespace ivra
