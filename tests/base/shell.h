// Other programs, as witnesses.
#pragma once

#include <cstdlib>
#include <string>

#include "base/temporary_folder.h"

namespace ivra {

// True when the command ends well.
inline bool run_in(const TemporaryFolder& folder, const std::string& command) {
    return std::system(("cd '" + folder.path() + "' && (" + command + ") > /dev/null 2>&1").c_str()) == 0;
}

inline bool is_installed(const std::string& program) {
    return std::system(("command -v " + program + " > /dev/null").c_str()) == 0;
}

// The first of the programs that this computer lacks, or nothing.
inline std::string missing_program(std::initializer_list<std::string> names) {
    for (const std::string& name : names)
        if (!is_installed(name)) return name;
    return {};
}

}  // namespace ivra
