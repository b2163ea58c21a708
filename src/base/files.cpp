#include "base/files.h"

#include <cstdio>
#include <filesystem>
#include <fstream>

#include "platform/disk.h"

namespace ivra {

namespace {

// Far above anything that Ivra reads whole.
constexpr uintmax_t largest_file = uintmax_t{1} << 30;

std::optional<std::vector<uint8_t>> read_up_to(const std::string& path, size_t most) {
    std::ifstream file(path, std::ios::binary);
    if (!file) return {};
    std::vector<uint8_t> bytes(most);
    file.read(reinterpret_cast<char*>(bytes.data()), static_cast<std::streamsize>(most));
    if (file.bad()) return {};
    bytes.resize(static_cast<size_t>(file.gcount()));
    return bytes;
}

}  // namespace

std::optional<std::vector<uint8_t>> read_file(const std::string& path) {
    // Folders and devices have no size.
    std::error_code error;
    const uintmax_t size = std::filesystem::file_size(path, error);
    if (error || size > largest_file) return {};
    return read_up_to(path, size);
}

std::optional<std::vector<uint8_t>> load_fixed_size_file(const std::string& path, size_t size) {
    auto bytes = read_up_to(path, size + 1);
    if (!bytes || bytes->size() == size) return bytes;
    std::fprintf(stderr, "ERROR: '%s' is not %zu bytes long: not loaded\n", path.c_str(), size);
    return {};
}

bool replace_file(const std::string& path, std::span<const uint8_t> bytes) {
    std::error_code ignored;
    std::filesystem::create_directories(std::filesystem::path(path).parent_path(), ignored);
    // A link stays a link, and a device is not replaced by a file.
    const std::filesystem::path old = std::filesystem::canonical(path, ignored);
    if (!old.empty() && !std::filesystem::is_regular_file(old, ignored)) return false;
    const std::string target = old.empty() ? path : old.string();

    const std::string beside = target + ".new";
    std::FILE* file = std::fopen(beside.c_str(), "wb");
    if (!file) return false;
    const bool written =
        (bytes.empty() || std::fwrite(bytes.data(), bytes.size(), 1, file) == 1) && flush_to_disk(file);
    const bool closed = std::fclose(file) == 0;
    if (written && closed && std::rename(beside.c_str(), target.c_str()) == 0) return true;
    std::remove(beside.c_str());
    return false;
}

bool write_file_replacing(const std::string& path, std::span<const uint8_t> bytes) {
    if (replace_file(path, bytes)) return true;
    std::fprintf(stderr, "ERROR: cannot write '%s'\n", path.c_str());
    return false;
}

}  // namespace ivra
