// Where Ivra's own files are, and the environment variables that move them.
#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace ivra {

std::string exe_dir();                 // the folder of the program file
std::string app_dir();                 // the folder of the AppImage file if there is one, else exe_dir()
std::vector<std::string> data_dirs();  // where the player's games list and other data may be
std::string portable_dir();            // the program's folder if it keeps its files there, else empty
std::string config_dir();              // the portable folder, else the player's own settings folder

// The folder for files that can be made again. Empty if there is no place for it.
std::string cache_dir();

// A file or folder that comes with Ivra, in the `data` folder beside the program or under "share". Empty if
// it is not there.
std::string own_data(std::string_view name);

// Like own_data(), but also finds what the player added beside the program or in ".local/share/ivra" of the
// home folder.
std::string find_data(std::string_view name);

// Joins a folder and a name with a slash. Empty if the folder is empty.
std::string path_join(std::string_view folder, std::string_view name);

// Resolves a path that the player wrote, in which "~/" means the home folder.
std::string written_path(std::string_view path);

// Returns the first of these that is set: the variable's value, `given`, or `name` in the settings folder. If
// the variable is "none", the path is empty.
std::string env_path(const char* variable, const std::string& given, std::string_view name);

// The path of a file or folder in the "saves" folder, where the boards' memories, save states and players'
// cards are kept.
std::string saves_path(std::string_view name, const std::string& saves_setting);

}  // namespace ivra
