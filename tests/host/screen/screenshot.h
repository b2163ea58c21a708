// Reads a screenshot (a PPM file) so that a test can check its pixels. Colours are 0xRRGGBB.
#pragma once

#include <gtest/gtest.h>

#include <cstdint>
#include <fstream>
#include <string>
#include <vector>

namespace ivra {

class Screenshot {
public:
    explicit Screenshot(const std::string& file) {
        std::ifstream stream(file, std::ios::binary);
        std::string format, depth;
        stream >> format >> width_ >> height_ >> depth;
        stream.get();
        bytes_.resize(size_t{3} * width_ * height_);
        stream.read(reinterpret_cast<char*>(bytes_.data()), static_cast<std::streamsize>(bytes_.size()));
        EXPECT_TRUE(stream && stream.peek() == EOF && format == "P6" && depth == "255") << file;
    }
    uint32_t width() const { return width_; }
    uint32_t height() const { return height_; }
    uint32_t at(uint32_t x, uint32_t y) const {  // (0, 0) is the top left pixel
        const uint8_t* const pixel = &bytes_.at(3 * (size_t{y} * width_ + x));
        return uint32_t(pixel[0] << 16 | pixel[1] << 8 | pixel[2]);
    }

private:
    uint32_t width_ = 0, height_ = 0;
    std::vector<uint8_t> bytes_;
};

}  // namespace ivra
