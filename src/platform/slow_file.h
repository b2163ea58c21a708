// Reads files from a disk that may be slow or hang. Normally, the C library locks a file during a read, and
// the program cannot end until the disk answers. These files are not locked, so only one thread at a time may
// use a file.
#pragma once

#include <cstdio>
#include <string>

#include "platform/c_pointer.h"

namespace ivra {

using SlowFile = CPointer<std::FILE, std::fclose>;

SlowFile open_slow_file(const std::string& path);  // null if that fails; errno says why

}  // namespace ivra
