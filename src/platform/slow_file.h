// Reads files from a disk that may be slow or hang. Normally, a thread that reads a std::FILE locks it
// against other threads, and the program cannot end until the read is finished. A SlowFile has no such lock,
// so the program can end during a read. Only one thread at a time may use a SlowFile.
#pragma once

#include <cstdio>
#include <string>

#include "platform/c_pointer.h"

namespace ivra {

using SlowFile = CPointer<std::FILE, std::fclose>;

SlowFile open_slow_file(const std::string& path);  // null if that fails; errno says why

}  // namespace ivra
