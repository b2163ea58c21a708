#include "base/files.h"

#include <algorithm>
#include <cstdio>
#include <filesystem>
#include <memory>

#include "platform/disk.h"

namespace ivra {

namespace {

// Far above anything that Ivra reads whole.
constexpr size_t largest_file = size_t{1} << 30;

struct Close {
    void operator()(std::FILE* file) const { std::fclose(file); }
};

std::optional<std::vector<uint8_t>> read_up_to(const std::string& path, size_t most) {
    const std::unique_ptr<std::FILE, Close> file(std::fopen(path.c_str(), "rb"));
    if (!file) return {};
    constexpr size_t chunk = 65536;
    std::vector<uint8_t> bytes;
    size_t count = 0;
    do {
        bytes.resize(std::min(count + chunk, most));
        const size_t read = std::fread(&bytes[count], 1, bytes.size() - count, file.get());
        if (read == 0) break;
        count += read;
    } while (count < most);
    if (std::ferror(file.get())) return {};
    bytes.resize(count);
    return bytes;
}

}  // namespace

std::optional<std::vector<uint8_t>> read_file(const std::string& path) {
    // Folders and devices have no size, and a device may have no end.
    std::error_code error;
    const auto size = std::filesystem::file_size(path, error);
    if (error || size > largest_file) return {};
    return read_up_to(path, largest_file);
}

std::optional<std::vector<uint8_t>> load_fixed_size_file(const std::string& path, size_t size) {
    auto bytes = read_up_to(path, size + 1);
    if (!bytes || bytes->size() == size) return bytes;
    std::fprintf(stderr, "ERROR: '%s' is not %zu bytes long: not loaded\n", path.c_str(), size);
    return {};
}

bool replace_file(const std::string& path, std::span<const uint8_t> bytes) {
    std::error_code ignored;
    const auto old = std::filesystem::status(path, ignored);
    if (std::filesystem::exists(old) && !std::filesystem::is_regular_file(old)) return false;
    std::filesystem::create_directories(std::filesystem::path(path).parent_path(), ignored);

    const std::string beside = path + ".new";
    std::FILE* file = std::fopen(beside.c_str(), "wb");
    if (!file) return false;
    const bool written =
        std::fwrite(bytes.data(), 1, bytes.size(), file) == bytes.size() && flush_to_disk(file);
    const bool closed = std::fclose(file) == 0;
    if (written && closed && std::rename(beside.c_str(), path.c_str()) == 0) return true;
    std::remove(beside.c_str());
    return false;
}

bool write_file_replacing(const std::string& path, std::span<const uint8_t> bytes) {
    if (replace_file(path, bytes)) return true;
    std::fprintf(stderr, "ERROR: cannot write '%s'\n", path.c_str());
    return false;
}

}  // namespace ivra
