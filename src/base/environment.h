// Reads environment variables.
#pragma once

#include <string>

namespace ivra {

// The variable's value, or an empty text if it is not set.
std::string env_text(const char* variable);

// True for "1", and for "true" in upper or lower case.
bool env_flag(const char* variable);
bool env_flag_or(const char* variable, bool otherwise);

}  // namespace ivra
