// The formats behind Archive, for archive.cpp to choose from.
#pragma once

#include <memory>
#include <span>
#include <string>

#include "library/archive/archive.h"

namespace ivra {

// Null if the file is damaged.
std::unique_ptr<Archive> open_zip(const std::string& path);
std::unique_ptr<Archive> open_seven_zip(const std::string& path);

// Whether the bytes have the entry's size and, if it is known, its CRC.
bool is_content_of(const ArchiveEntry& entry, std::span<const uint8_t> bytes);

}  // namespace ivra
