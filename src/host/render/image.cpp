/*
 * Decodes PNG files with libpng's simplified interface into tightly packed RGBA rows, and turns
 * such an image into a texture with a full chain of smaller levels. Each level is made by
 * half_size() from the one before, down to a single pixel.
 */
#include "host/render/image.h"

#include <png.h>

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <cstring>

#include "platform/slow_file.h"

namespace ivra {

std::optional<Image> read_png(const std::string& file, uint32_t largest, const char* purpose) {
    const auto refuse = [&](const char* reason) {
        std::fprintf(stderr, "ERROR: %s: '%s': %s\n", purpose, file.c_str(), reason);
        return std::nullopt;
    };
    png_image png{};
    // libpng requires the version to be set before reading begins, and otherwise refuses the
    // image.
    png.version = PNG_IMAGE_VERSION;
    const SlowFile opened = open_slow_file(file);
    if (!opened) return refuse(std::strerror(errno));
    if (!png_image_begin_read_from_stdio(&png, opened.get())) return refuse(png.message);
    if (png.width > largest || png.height > largest) {
        // libpng holds memory after a successful start. Finishing the read frees it, but this
        // early return skips that.
        png_image_free(&png);
        return refuse("too large for the graphics card");
    }
    // Makes libpng convert every kind of PNG to four bytes per pixel. PNG_IMAGE_SIZE depends on
    // the format, so this must come first.
    png.format = PNG_FORMAT_RGBA;
    Image image{png.width, png.height, std::vector<uint8_t>(PNG_IMAGE_SIZE(png))};
    if (!png_image_finish_read(&png, nullptr, image.pixels.data(), 0, nullptr)) return refuse(png.message);
    return image;
}

Image half_size(const Image& image) {
    Image half{std::max(image.width / 2, 1U), std::max(image.height / 2, 1U), {}};
    half.pixels.reserve(size_t{4} * half.width * half.height);
    for (uint32_t y = 0; y < half.height; ++y) {
        const size_t above = size_t{2} * y * image.width;
        // The limit matters only for an image one pixel high, where both rows are the same. With
        // an odd height above one, the last row is left out: 5 rows become 2.
        const size_t below = std::min(2 * y + 1, image.height - 1) * size_t{image.width};
        for (uint32_t x = 0; x < half.width; ++x) {
            const size_t left = size_t{2} * x, right = std::min(2 * x + 1, image.width - 1);
            for (size_t part = 0; part < 4; ++part) {
                const auto at = [&](size_t pixel) { return image.pixels[4 * pixel + part]; };
                const int sum = at(above + left) + at(above + right) + at(below + left) + at(below + right);
                // Adding 2 rounds to the nearest value: a sum of 10 gives 3. The largest sum,
                // 1020, gives 255, so the result fits a byte.
                half.pixels.push_back(static_cast<uint8_t>((sum + 2) / 4));
            }
        }
    }
    return half;
}

HostTexture make_texture(Drawing& drawing, const Image& image) {
    std::vector<Image> smaller;
    // An image of 5 by 3 gets the levels 2 by 1 and 1 by 1. `last` is set again after each
    // push_back(), which may move the images.
    for (const Image* last = &image; last->width > 1 || last->height > 1; last = &smaller.back())
        smaller.push_back(half_size(*last));

    const auto level = [](const Image& picture) {
        return TextureLevel{
            .texels = picture.pixels.data(), .width = picture.width, .height = picture.height};
    };
    // The levels only point to the pixels, so `smaller` must stay unchanged until the texture is
    // made.
    std::vector<TextureLevel> levels = {level(image)};
    std::ranges::transform(smaller, std::back_inserter(levels), level);
    return drawing.make_texture(TexelFormat::Rgba8, levels);
}

}  // namespace ivra
