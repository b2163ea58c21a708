// Where the program is, and where this system keeps a player's files.
#pragma once

#include <string>

namespace ivra {

std::string program_file();  // empty if the system does not say

// If HOME is missing, as in a service, sets it to the user's home folder, because libraries read it, too.
// Call this before any thread starts.
void find_home();

// Empty if the player has no home folder.
std::string settings_home();
std::string cache_home();  // for files that can be made again

}  // namespace ivra
