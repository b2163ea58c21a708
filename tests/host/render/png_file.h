// Writes PNG files for tests that read them.
#pragma once

#include <gtest/gtest.h>
#include <png.h>

#include <string>

#include "host/render/image.h"

namespace ivra {

inline void write_png(const std::string& file, const Image& image) {
    png_image png{};
    png.version = PNG_IMAGE_VERSION;
    png.width = image.width;
    png.height = image.height;
    png.format = PNG_FORMAT_RGBA;
    ASSERT_TRUE(png_image_write_to_file(&png, file.c_str(), 0, image.pixels.data(), 0, nullptr))
        << png.message;
}

}  // namespace ivra
