// PNG files.
#pragma once

#include <cstdint>
#include <string>
#include <variant>
#include <vector>

namespace ivra {

struct Image {
    uint32_t width = 0, height = 0;
    std::vector<uint8_t> pixels;  // red, green, blue, alpha, top row first
};

// The picture, or what is wrong with the file. No side may be larger than `largest`.
std::variant<Image, std::string> read_png(const std::string& path, uint32_t largest);

}  // namespace ivra
