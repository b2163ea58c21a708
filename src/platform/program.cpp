#include "platform/program.h"

#include <cstdlib>
#include <filesystem>

namespace ivra {

std::string program_file() {
    std::error_code error;
    return std::filesystem::read_symlink("/proc/self/exe", error).string();
}

std::string settings_home() {
    // A relative folder would move with the current one, so it does not count.
    const char* given = std::getenv("XDG_CONFIG_HOME");
    if (given && *given == '/') return given;
    const char* home = std::getenv("HOME");
    return home && *home ? std::string(home) + "/.config" : "";
}

}  // namespace ivra
