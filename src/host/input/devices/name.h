// A device's name, without characters that would upset a terminal or a settings file.
#pragma once

#include <string>

namespace ivra {

std::string device_name(const char* told);  // `told` is the name from SDL or the system, or null

}  // namespace ivra
