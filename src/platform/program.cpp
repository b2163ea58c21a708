#include "platform/program.h"

#include <pwd.h>
#include <unistd.h>

#include <cstdlib>
#include <filesystem>

namespace ivra {

static std::string players_folder(const char* variable, const char* in_home) {
    // Ignores a relative path, because its meaning would depend on the current folder.
    const char* given = std::getenv(variable);
    if (given && *given == '/') return given;
    const char* home = std::getenv("HOME");
    return home && *home ? std::string(home) + in_home : "";
}

std::string program_file() {
    std::error_code error;
    return std::filesystem::read_symlink("/proc/self/exe", error).string();
}

void find_home() {
    const char* home = std::getenv("HOME");
    if (home && *home) return;
    if (const passwd* user = getpwuid(getuid())) setenv("HOME", user->pw_dir, 1);
}

std::string settings_home() {
    return players_folder("XDG_CONFIG_HOME", "/.config");
}

std::string cache_home() {
    return players_folder("XDG_CACHE_HOME", "/.cache");
}

}  // namespace ivra
