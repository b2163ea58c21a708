#include "platform/slow_file.h"

#include <stdio_ext.h>

namespace ivra {

SlowFile open_slow_file(const std::string& path) {
    SlowFile file(std::fopen(path.c_str(), "rbe"));  // e: child processes don't inherit the file
    if (file) __fsetlocking(file.get(), FSETLOCKING_BYCALLER);
    return file;
}

}  // namespace ivra
