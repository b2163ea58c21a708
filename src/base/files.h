// Reads and writes whole files.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "platform/disk.h"

namespace ivra {

// Empty if the file cannot be read. Prints no error line.
std::optional<std::vector<uint8_t>> read_file(const std::string& path);

// Reads the file into `bytes`, reusing the vector's memory. False if the file cannot be read.
bool read_file_into(const std::string& path, std::vector<uint8_t>& bytes);

// Reads a file as text, without the UTF-8 mark that some editors put at its beginning.
std::optional<std::string> read_text(const std::string& path);

// True if the path is a link whose target is missing, for example because its disk is not mounted.
bool is_broken_link(const std::string& path);

// Replaces the file in one step, so that a crash never leaves half a file. Follows links, and keeps the
// file's permissions. Prints error lines and returns false if the file cannot be written or is
// write-protected. The old file is then unchanged.
bool write_file_replacing(const std::string& path, std::span<const uint8_t> bytes);

// Like write_file_replacing(), but prints no error lines. After a failure, errno has the reason.
bool replace_file(const std::string& path, std::span<const uint8_t> bytes);
// Prints an error line with the reason from errno. Call this right after replace_file() has failed.
void log_not_written(const std::string& path);

// Keeps other Ivras from changing a file. Hold the lock while you read the file, change its contents and
// write it again. Waits up to five seconds if another Ivra holds the lock.
[[nodiscard]] FolderLock lock_for_change(const std::string& path);

}  // namespace ivra
