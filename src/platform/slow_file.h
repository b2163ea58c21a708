// Reads files from a disk that may be slow or hang. Normally, a file is locked during a read, and the program
// cannot end while a file is locked. A SlowFile has no lock, so only one thread at a time may use it.
#pragma once

#include <cstdio>
#include <string>

#include "platform/c_pointer.h"

namespace ivra {

using SlowFile = CPointer<std::FILE, std::fclose>;

SlowFile open_slow_file(const std::string& path);  // null if that fails; errno says why

}  // namespace ivra
