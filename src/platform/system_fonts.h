// The fonts that are installed on this computer.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <utility>
#include <vector>

namespace ivra {

struct SystemFont {
    std::string file;
    uint32_t number = 0;  // of several in the file

    bool operator==(const SystemFont&) const = default;
};

// For each of the languages ("ja", "zh-cn") that some font here can write, the one that suits it best. Fonts
// for several of them are named once.
std::vector<SystemFont> find_fonts(std::span<const char* const> languages);

// A file as it lies on the disk, read where it is looked at.
class MappedFile {
public:
    static std::optional<MappedFile> open(const std::string& path);  // none of an empty one either
    ~MappedFile();
    MappedFile(MappedFile&& other) noexcept : bytes_(std::exchange(other.bytes_, {})) {}
    MappedFile& operator=(MappedFile&& other) noexcept {
        std::swap(bytes_, other.bytes_);
        return *this;
    }

    std::span<const uint8_t> bytes() const { return bytes_; }

private:
    explicit MappedFile(std::span<const uint8_t> bytes) : bytes_(bytes) {}

    std::span<const uint8_t> bytes_;
};

}  // namespace ivra
