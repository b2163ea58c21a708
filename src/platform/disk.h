// Files that other programs may use at the same time, and that a power cut must not damage.
#pragma once

#include <chrono>
#include <string>
#include <string_view>

#include "platform/descriptor.h"

namespace ivra {

// Writes a file in one step: after a power cut, the disk has either the old file or the complete new one. The
// file keeps its permissions and owner. Refuses write-protected files and anything that is not a regular
// file. On failure, returns false with the reason in errno, and the old file stays as it was.
bool write_over(const std::string& path, std::string_view bytes);

// Locks a folder against every other FolderLock, in this program and in others. Waits up to `patience` if the
// folder is already locked. The lock ends with this object, or when the program ends or is killed.
class FolderLock {
public:
    FolderLock(const std::string& folder, std::chrono::milliseconds patience);
    explicit operator bool() const { return static_cast<bool>(folder_); }  // false if the lock failed

private:
    Descriptor folder_;
};

}  // namespace ivra
