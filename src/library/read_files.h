// Caches what was read from files. After look_again(), get() reads a file again only if it has changed:
//
//     ReadFiles<std::optional<uint32_t>> checksums;
//     checksums.get(path, [&] { return checksum_of(path); });  // reads the file
//     checksums.get(path, ...);                                // returns the same checksum
//     checksums.look_again();
//     checksums.get(path, ...);                                // reads the file again if it has changed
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
    // The result stays valid until the file is read again. `read` must also work if the file does not exist.
    template <class Read>
    const Content& get(const std::string& path, Read read) {
        File& file = files_[path];
        if (std::exchange(file.is_known, true)) return file.content;
        const FileStamp stamp = file_stamp(path);  // taken first, because the file may change during read()
        if (std::exchange(file.stamp, stamp) != stamp) file.content = read();
        return file.content;
    }

    void look_again() {
        for (auto& [path, file] : files_) file.is_known = false;
    }

private:
    struct File {
        bool is_known = false;  // true if the file was checked since the last look_again()
        std::optional<FileStamp> stamp;
        Content content;
    };
    std::map<std::string, File> files_;
};

}  // namespace ivra
