/*
 * Reads environment variables as texts or as flags, treating an unset variable like an empty one.
 */
#include "base/environment.h"

#include <cstdlib>

#include "base/text.h"

namespace ivra {

std::string env_text(const char* variable) {
    const char* const value = std::getenv(variable);
    return value ? value : "";
}

bool env_flag(const char* variable) {
    return env_flag_or(variable, false);
}

bool env_flag_or(const char* variable, bool otherwise) {
    const std::string value = lower_ascii(env_text(variable));
    if (value == "true" || value == "1") return true;
    if (value == "false" || value == "0") return false;
    // Unset, empty and other values such as "yes" end up here.
    return otherwise;
}

}  // namespace ivra
