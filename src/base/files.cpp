/*
 * Reads whole files into memory and replaces whole files. Writing and locking both follow links
 * first, so they act on the file or folder that a link leads to and the link itself stays. A
 * failed write leaves its reason in errno, where log_not_written() picks it up.
 */
#include "base/files.h"

#include <cerrno>
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <system_error>

#include "platform/disk.h"

namespace ivra {

namespace {

// Much larger than any file that Ivra reads as a whole.
constexpr uintmax_t largest_file = uintmax_t{1} << 30;

// Returns the final target of a link. The target may be missing.
std::string follow_links(std::filesystem::path path) {
    // Ends the loop when links form a circle, such as two links that point at each other.
    constexpr int longest_way = 40;
    std::error_code error;
    for (int i = 0; i < longest_way && std::filesystem::is_symlink(path, error); ++i) {
        // A relative target counts from the link's own folder: a link "a/b" to "c" gives "a/c". An
        // absolute target replaces the whole path.
        path = path.parent_path() / std::filesystem::read_symlink(path, error);
    }
    return path.string();
}

std::error_code make_folder_of(const std::string& path) {
    std::error_code error;
    const std::filesystem::path folder = std::filesystem::path(path).parent_path();
    // A bare file name has no folder part, so there is nothing to make.
    if (!folder.empty()) std::filesystem::create_directories(folder, error);
    return error;
}

}  // namespace

bool read_file_into(const std::string& path, std::vector<uint8_t>& bytes) {
    // Refuses folders, devices and pipes, which have no size. A pipe would keep the reader waiting.
    std::error_code error;
    const uintmax_t size = std::filesystem::file_size(path, error);
    if (error || size > largest_file) return false;
    std::ifstream file(path, std::ios::binary);
    if (!file) return false;
    bytes.resize(size);
    file.read(reinterpret_cast<char*>(bytes.data()), static_cast<std::streamsize>(size));
    // The file may have shrunk since its size was read, so only the bytes that arrived are kept.
    bytes.resize(static_cast<size_t>(file.gcount()));
    // Reaching the end early sets other flags than bad(), so a shorter file still counts as read.
    return !file.bad();
}

std::optional<std::vector<uint8_t>> read_file(const std::string& path) {
    std::vector<uint8_t> bytes;
    return read_file_into(path, bytes) ? std::optional(std::move(bytes)) : std::nullopt;
}

std::optional<std::string> read_text(const std::string& path) {
    const auto bytes = read_file(path);
    if (!bytes) return {};
    constexpr std::string_view utf8_mark = "\xEF\xBB\xBF";
    const std::string_view text(reinterpret_cast<const char*>(bytes->data()), bytes->size());
    return std::string(text.substr(text.starts_with(utf8_mark) ? utf8_mark.size() : 0));
}

bool is_broken_link(const std::string& path) {
    std::error_code ignored;
    // is_symlink() looks at the link itself, while exists() follows it to the target.
    return std::filesystem::is_symlink(path, ignored) && !std::filesystem::exists(path, ignored);
}

bool replace_file(const std::string& path, std::span<const uint8_t> bytes) {
    // A failure here isn't final: the write is still tried. If that fails too, the folder's error
    // replaces errno, because it is the earlier cause.
    const std::error_code no_folder = make_folder_of(path);
    if (write_over(follow_links(path), {reinterpret_cast<const char*>(bytes.data()), bytes.size()}))
        return true;
    if (no_folder) errno = no_folder.value();
    return false;
}

void log_not_written(const std::string& path) {
    // Takes the reason from errno, so call this right after the failed write, before another call
    // can change it.
    const std::string reason = std::generic_category().message(errno);
    std::fprintf(stderr, "ERROR: cannot write '%s'\nthe reason: %s\n", path.c_str(), reason.c_str());
}

bool write_file_replacing(const std::string& path, std::span<const uint8_t> bytes) {
    if (replace_file(path, bytes)) return true;
    log_not_written(path);
    return false;
}

FolderLock lock_for_change(const std::string& path) {
    constexpr std::chrono::seconds patience(5);  // another program might never release the folder
    make_folder_of(path);
    const std::string folder = std::filesystem::path(follow_links(path)).parent_path().string();
    // A bare file name gives an empty folder, which stands for the current one.
    return FolderLock(folder.empty() ? "." : folder, patience);
}

}  // namespace ivra
