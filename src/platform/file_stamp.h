// Tells whether a file is still what it was.
#pragma once

#include <cstdint>
#include <string>

namespace ivra {

struct FileStamp {
    uint64_t device = 0, number = 0, size = 0;
    int64_t written = 0;  // ns
    int64_t changed = 0;  // the same, but for those who give a new file an old one's time

    bool operator==(const FileStamp&) const = default;
};

FileStamp file_stamp(const std::string& path);  // all 0 where nothing is

}  // namespace ivra
