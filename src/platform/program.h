// Where the program lies, and where this system keeps a player's settings.
#pragma once

#include <string>

namespace ivra {

std::string program_file();   // empty when the system does not tell
std::string settings_home();  // empty when the player has no home folder

}  // namespace ivra
