// Whole files, read and written safely.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "platform/disk.h"

namespace ivra {

// Empty, without a message, if the file cannot be read.
std::optional<std::vector<uint8_t>> read_file(const std::string& path);

// Reads the file into `bytes`, reusing the vector's memory. False if the file cannot be read.
bool read_file_into(const std::string& path, std::vector<uint8_t>& bytes);

// Reads a file as text, without the UTF-8 mark that some editors put at its beginning.
std::optional<std::string> read_text(const std::string& path);

// Whether the path is a link whose target is missing, as on a disk that is not mounted.
bool is_broken_link(const std::string& path);

// Replaces the file in one step, so that a crash never leaves half a file. Follows links, and keeps the
// file's permissions. Prints error lines and returns false if the file cannot be written or is
// write-protected. The old file is then unchanged.
bool write_file_replacing(const std::string& path, std::span<const uint8_t> bytes);

// Like write_file_replacing(), but without error lines, for callers that print their own. errno says why it
// failed.
bool replace_file(const std::string& path, std::span<const uint8_t> bytes);
void log_not_written(const std::string& path);  // call it right after the failure: it prints errno's reason

// Call this before reading a file that is then changed and written again. If another Ivra holds the lock,
// this waits until it is released, five seconds at most.
[[nodiscard]] FolderLock lock_for_change(const std::string& path);

}  // namespace ivra
