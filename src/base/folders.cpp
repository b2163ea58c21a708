/*
 * Works out where the program, its data, its settings and its saves are, from the place of the
 * program file and from environment variables. An empty string means that there is no such place,
 * and path_join() passes it on, so a missing folder leads to an empty path and not to one that
 * starts at the root. Nothing is remembered between calls: the functions build on each other and
 * look again each time.
 */
#include "base/folders.h"

#include <filesystem>

#include "base/environment.h"
#include "platform/program.h"

namespace ivra {

namespace {

std::string folder_of(const std::string& file) {
    return std::filesystem::path(file).parent_path().string();
}

// Looks for a file in each folder in turn, and returns its path. Empty if no folder has the file.
std::string find_in(const std::vector<std::string>& folders, std::string_view name) {
    for (const std::string& folder : folders) {
        std::string path = path_join(folder, name);
        std::error_code ignored;
        if (std::filesystem::exists(path, ignored)) return path;
    }
    return {};
}

}  // namespace

std::string exe_dir() {
    return folder_of(program_file());
}

std::string app_dir() {
    const std::string packaged = env_text("APPIMAGE");
    return packaged.empty() ? exe_dir() : folder_of(packaged);
}

std::vector<std::string> data_dirs() {
    std::vector<std::string> folders;
    if (auto folder = app_dir(); !folder.empty()) folders.push_back(std::move(folder));
    if (const auto folder = exe_dir(); !folder.empty()) {
        // A program in /usr/bin finds its data in /usr/share/ivra.
        folders.push_back((std::filesystem::path(folder).parent_path() / "share" / "ivra").string());
    }
    return folders;
}

std::string own_data(std::string_view name) {
    return find_in(data_dirs(), path_join("data", name));
}

std::string find_data(std::string_view name) {
    // The data that comes with Ivra wins over a player's file of the same name. The folders below
    // are searched without "data" in between.
    if (std::string own = own_data(name); !own.empty()) return own;
    std::vector<std::string> folders = data_dirs();
    folders.push_back(path_join(env_text("HOME"), ".local/share/ivra"));
    return find_in(folders, name);
}

std::string expand_home(std::string_view path) {
    const std::string home = env_text("HOME");
    const bool is_at_home = path == "~" || path.starts_with("~/");
    // Cuts off just the "~", so "~/a" becomes "/home/me/a" if HOME is "/home/me". "~other/a" stays
    // as it is.
    return is_at_home && !home.empty() ? home + std::string(path.substr(1)) : std::string(path);
}

std::string portable_dir() {
    const std::string folder = app_dir();
    // Either file is enough, but a folder of that name does not count.
    for (const char* mark : {"portable.txt", "ivra.ini"}) {
        std::error_code ignored;
        if (std::filesystem::is_regular_file(path_join(folder, mark), ignored)) return folder;
    }
    return {};
}

std::string config_dir() {
    const std::string folder = portable_dir();
    return folder.empty() ? path_join(settings_home(), "ivra") : folder;
}

std::string cache_dir() {
    const std::string folder = portable_dir();
    return folder.empty() ? path_join(cache_home(), "ivra") : path_join(folder, "cache");
}

std::string path_join(std::string_view folder, std::string_view name) {
    if (folder.empty()) return {};
    return std::string(folder).append("/").append(name);
}

std::string env_path(const char* variable, const std::string& given, std::string_view name) {
    const std::string value = env_text(variable);
    if (value == "none") return {};
    if (!value.empty()) return value;
    return given.empty() ? path_join(config_dir(), name) : given;
}

// With "none" in IVRA_SAVES, the path is empty for every name.
std::string saves_path(std::string_view name, const std::string& saves_setting) {
    return path_join(env_path("IVRA_SAVES", saves_setting, "saves"), name);
}

}  // namespace ivra
