// Files that other programs may use at the same time, and that a power cut must not damage.
#pragma once

#include <chrono>
#include <string>
#include <string_view>

#include "platform/descriptor.h"

namespace ivra {

// Writes a new file with the old one's permissions and owner, flushes it to the disk and moves it over the
// old one. If that fails, or if the old file is write-protected or not a regular file, this returns false
// with the reason in errno, and leaves the old file as it was.
bool write_over(const std::string& path, std::string_view bytes);

// Locks a folder against every other FolderLock, in this program and in others. The lock ends with this
// object, or with the program, even if the program is killed.
class FolderLock {
public:
    FolderLock(const std::string& folder, std::chrono::milliseconds patience);
    explicit operator bool() const { return static_cast<bool>(folder_); }

private:
    Descriptor folder_;
};

}  // namespace ivra
