// A file to read, by one thread at a time, on a disk that may be slow. Unlike files of std::fopen it is not
// locked during a read, so the program can end without waiting for the disk.
#pragma once

#include <cstdio>
#include <string>

#include "platform/c_pointer.h"

namespace ivra {

using SlowFile = CPointer<std::FILE, std::fclose>;

SlowFile open_slow_file(const std::string& path);  // null if that fails; errno says why

}  // namespace ivra
