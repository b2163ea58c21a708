// Builds the programs in tests/guest. Also runs other commands and returns their output.
#pragma once

#include <sys/wait.h>

#include <cstdio>
#include <cstdlib>
#include <string>

#include "base/shell.h"

namespace ivra {

inline constexpr int no_compiler = 77;

// Returns 0 on success, `no_compiler` if the compiler is not installed, or the compiler's own exit status if
// it reports an error.
inline int build_guest(const std::string& target, const std::string& program, const std::string& output) {
    const std::string command = shell_word(IVRA_SOURCE_DIR "/tests/guest/build") + " " + target + " " +
                                program + ".c " + shell_word(output);
    return WEXITSTATUS(std::system(command.c_str()));
}

struct CommandRun {
    std::string output;
    int status;
};

inline CommandRun run_command(const std::string& command) {
    CommandRun run;
    std::FILE* const pipe = popen(command.c_str(), "r");
    for (int c; (c = std::fgetc(pipe)) != EOF;) run.output += static_cast<char>(c);
    run.status = WEXITSTATUS(pclose(pipe));
    return run;
}

}  // namespace ivra
