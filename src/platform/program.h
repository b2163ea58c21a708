// Where the program is, and where this system keeps a player's files.
#pragma once

#include <string>

namespace ivra {

std::string program_file();  // empty if the system does not say

// Sets the environment variable HOME if it is missing, for example in a system service. Ivra and its
// libraries need it. Call this before any thread starts.
void find_home();

// Empty if the player has no home folder.
std::string settings_home();
std::string cache_home();  // for files that Ivra can create again

}  // namespace ivra
