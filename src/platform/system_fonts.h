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
    uint32_t number = 0;  // the font's index in the file

    bool operator==(const SystemFont&) const = default;
};

// Finds the best installed font for each language, such as "ja" or "zh-cn". Skips languages without a font.
// If a font suits several languages, it is only returned once.
std::vector<SystemFont> find_fonts(std::span<const char* const> languages);

// A file that is mapped into memory. The disk is only read for the parts that are used.
class MappedFile {
public:
    static std::optional<MappedFile> open(const std::string& path);  // empty if the file is missing or empty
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
