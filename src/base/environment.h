// Reads environment variables.
#pragma once

#include <string>

namespace ivra {

// Also empty if the variable is not set.
std::string env_text(const char* variable);

// "TRUE" in any case or "1" is on.
bool env_flag(const char* variable);
bool env_flag_or(const char* variable, bool otherwise);

}  // namespace ivra
