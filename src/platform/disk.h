// Files that other programs may want at the same time, and that a power cut must not spoil.
#pragma once

#include <chrono>
#include <string>
#include <string_view>

#include "platform/descriptor.h"

namespace ivra {

// Writes a new file beside the old one, flushes it to the disk and moves it over the old one, whose
// permissions and owner it takes. False, and the old file is as it was, when that fails or the old file may
// not be written; errno tells why.
bool write_over(const std::string& path, std::string_view bytes);

// A folder that this program has for itself among all that ask with a FolderLock too. It is given back when
// this ends, however the program ends.
class FolderLock {
public:
    FolderLock(const std::string& folder, std::chrono::milliseconds patience);
    explicit operator bool() const { return static_cast<bool>(folder_); }

private:
    Descriptor folder_;
};

}  // namespace ivra
