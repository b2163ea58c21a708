// Finds Ivra's own files and folders. Environment variables can change some of these places.
#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace ivra {

std::string exe_dir();                 // the folder of the program file
std::string app_dir();                 // the folder of the AppImage file if there is one, else exe_dir()
std::vector<std::string> data_dirs();  // where the player's games list and other data may be
std::string portable_dir();            // app_dir() if Ivra keeps its files there, else empty
std::string config_dir();              // the folder for settings, saves and the log

// The folder for compiled shaders and other files that Ivra can make again. Empty if the player has no home
// folder.
std::string cache_dir();

// Finds a file or folder that comes with Ivra, in the "data" folder next to the program or in
// "share/ivra/data". Empty if it is missing.
std::string own_data(std::string_view name);

// Like own_data(), but also finds files that the player has added. They can be next to the program or in
// "~/.local/share/ivra".
std::string find_data(std::string_view name);

// Joins a folder and a name with a slash. Empty if the folder is empty.
std::string path_join(std::string_view folder, std::string_view name);

// Replaces the "~" at the start of a path with the home folder.
std::string expand_home(std::string_view path);

// Returns the first of these paths that is set:
//  1. the path in the environment variable; "none" means an empty path
//  2. `given`
//  3. `name` in config_dir()
std::string env_path(const char* variable, const std::string& given, std::string_view name);

// The path of a file or folder in the "saves" folder. This folder holds the memories that cabinets keep, and
// the players' cards.
std::string saves_path(std::string_view name, const std::string& saves_setting);

}  // namespace ivra
