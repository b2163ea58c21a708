// Helpers for tests that run other programs.
#pragma once

#include <cstdlib>
#include <string>

#include "base/temporary_folder.h"

namespace ivra {

// Quotes a path for a shell command.
inline std::string shell_word(const std::string& path) {
    std::string word = "'";
    for (const char c : path) word += c == '\'' ? "'\\''" : std::string(1, c);
    return word + "'";
}

// True if the command succeeds.
inline bool run_in(const TemporaryFolder& folder, const std::string& command) {
    const std::string all = "cd " + shell_word(folder.path()) + " && (" + command + ") > /dev/null";
    return std::system(all.c_str()) == 0;
}

inline bool is_installed(const std::string& program) {
    return std::system(("command -v " + program + " > /dev/null").c_str()) == 0;
}

// Returns the first of these programs that is not installed. Empty if all are installed.
inline std::string missing_program(std::initializer_list<std::string> names) {
    for (const std::string& name : names)
        if (!is_installed(name)) return name;
    return {};
}

}  // namespace ivra
