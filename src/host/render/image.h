// Reads images from files and makes textures from them.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "host/render/drawing.h"

namespace ivra {

struct Image {
    uint32_t width = 0, height = 0;
    std::vector<uint8_t> pixels;  // four bytes per pixel (red, green, blue, alpha), top row first

    bool operator==(const Image&) const = default;
};

// Reads a PNG file. Prints an error line and returns an empty value if the file cannot be read, or if the
// image is wider or higher than `largest` pixels. The error line names the `purpose`, such as "bezel".
std::optional<Image> read_png(const std::string& file, uint32_t largest, const char* purpose);

// A copy that is half as wide and half as high, but never smaller than a pixel.
Image half_size(const Image& image);

// Makes a texture that also contains smaller copies of the image, for Filter::Trilinear.
HostTexture make_texture(Drawing& drawing, const Image& image);

}  // namespace ivra
