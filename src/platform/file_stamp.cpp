#include "platform/file_stamp.h"

#include <sys/stat.h>

namespace ivra {

static int64_t nanoseconds(const timespec& time) {
    return int64_t{time.tv_sec} * 1'000'000'000 + time.tv_nsec;
}

FileStamp file_stamp(const std::string& path) {
    struct stat file;
    if (::stat(path.c_str(), &file) != 0) return {};
    return {file.st_dev, file.st_ino, static_cast<uint64_t>(file.st_size), nanoseconds(file.st_mtim),
            nanoseconds(file.st_ctim)};
}

}  // namespace ivra
