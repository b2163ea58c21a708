#include "platform/disk.h"

#include <unistd.h>

namespace ivra {

bool flush_to_disk(std::FILE* file) {
    return std::fflush(file) == 0 && fsync(fileno(file)) == 0;
}

}  // namespace ivra
