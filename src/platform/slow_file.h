// A file to read, by one thread at a time, whose disk may take long. Nobody else ever waits for that: the end
// of the program does for the files of std::fopen.
#pragma once

#include <cstdio>
#include <string>

#include "platform/c_pointer.h"

namespace ivra {

using SlowFile = CPointer<std::FILE, std::fclose>;

SlowFile open_slow_file(const std::string& path);  // none, and errno tells why, when that fails

}  // namespace ivra
