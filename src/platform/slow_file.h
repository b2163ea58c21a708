// Reads files from a disk that may be slow or hang, without keeping the program from ending. Only one thread
// at a time may use a SlowFile, because it has no lock.
#pragma once

#include <cstdio>
#include <string>

#include "platform/c_pointer.h"

namespace ivra {

using SlowFile = CPointer<std::FILE, std::fclose>;

SlowFile open_slow_file(const std::string& path);  // null if that fails; errno says why

}  // namespace ivra
