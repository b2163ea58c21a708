// Reads pictures from files, and makes textures of them.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "host/render/drawing.h"

namespace ivra {

struct Image {
    uint32_t width = 0, height = 0;
    std::vector<uint8_t> pixels;  // red, green, blue, alpha, top row first

    bool operator==(const Image&) const = default;
};

// Reads a PNG file. Prints an error line and returns an empty value if that fails or a side has more than
// `largest` pixels. The error line names the `purpose`, such as "bezel".
std::optional<Image> read_png(const std::string& file, uint32_t largest, const char* purpose);

// A copy that is half as wide and half as high, but never smaller than a pixel.
Image half_size(const Image& image);

// A texture with all smaller copies of the image, for Filter::Trilinear.
HostTexture make_texture(Drawing& drawing, const Image& image);

}  // namespace ivra
