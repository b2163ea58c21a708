// Remembers what was read from files, for code that needs it again and again. Only files that have changed
// are read again:
//
//     ReadFiles<std::optional<uint32_t>> checksums;
//     checksums.get(path, [&] { return checksum_of(path); });  // reads the file
//     checksums.get(path, ...);                                // does not even look at it
//     checksums.look_again();
//     checksums.get(path, ...);                                // reads it again if it has changed
#pragma once

#include <map>
#include <optional>
#include <string>
#include <utility>

#include "platform/file_stamp.h"

namespace ivra {

template <class Content>
class ReadFiles {
public:
    // Valid until the file is read again. `read` is also called if there is no file.
    template <class Read>
    const Content& get(const std::string& path, Read read) {
        File& file = files_[path];
        if (std::exchange(file.is_known, true)) return file.content;
        const FileStamp stamp = file_stamp(path);  // taken first: the file may change while it is read
        if (std::exchange(file.stamp, stamp) != stamp) file.content = read();
        return file.content;
    }

    void look_again() {
        for (auto& [path, file] : files_) file.is_known = false;
    }

private:
    struct File {
        bool is_known = false;  // since the last look_again()
        std::optional<FileStamp> stamp;
        Content content;
    };
    std::map<std::string, File> files_;
};

}  // namespace ivra
