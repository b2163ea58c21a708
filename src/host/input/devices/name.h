// A device's name, without characters that would upset a terminal or a settings file.
#pragma once

#include <string>

namespace ivra {

std::string device_name(const char* told);  // `told`: SDL's or the system's name; null gives an empty name

}  // namespace ivra
