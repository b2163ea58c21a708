// The archive formats that Archive::open() supports.
#pragma once

#include <memory>
#include <span>
#include <string>

#include "library/archive/archive.h"

namespace ivra {

// Null if the file is damaged.
std::unique_ptr<Archive> open_zip(const std::string& path);
std::unique_ptr<Archive> open_seven_zip(const std::string& path);

// True if the bytes have the entry's size and CRC. If the entry has no CRC, only the size counts.
bool is_content_of(const ArchiveEntry& entry, std::span<const uint8_t> bytes);

}  // namespace ivra
