// Shows whether a file has changed.
#pragma once

#include <cstdint>
#include <string>

namespace ivra {

struct FileStamp {
    uint64_t device = 0, number = 0, size = 0;
    int64_t written = 0;  // ns
    int64_t changed = 0;  // ns; programs can't set this time

    bool operator==(const FileStamp&) const = default;
};

FileStamp file_stamp(const std::string& path);  // all 0 if there is no file

}  // namespace ivra
