/*
 * Loads a bezel image and determines where its hole is, as fractions of the bezel's size.
 * load_bezel() takes the hole from the description if one exists, and otherwise searches the image
 * from its centre. Either way, the middle of the resulting hole must be transparent, or the bezel
 * is rejected.
 */
#include "host/render/bezel.h"

#include <algorithm>
#include <cstdio>
#include <filesystem>
#include <vector>

#include "base/files.h"
#include "library/json.h"

namespace ivra {

namespace {

// Tests the fourth byte of a pixel, its alpha. Slightly translucent pixels up to 249 count as
// transparent too.
bool is_transparent(const Image& image, uint32_t x, uint32_t y) {
    return image.pixels[4 * (size_t{y} * image.width + x) + 3] <= 249;
}

// Converts a fraction of the picture's width or height to a pixel. A fraction of 1 gives the last pixel.
uint32_t pixel_at(double fraction, uint32_t length) {
    return std::min(static_cast<uint32_t>(fraction * length), length - 1);
}

// Tests only the pixel in the middle of the hole. With left 0.25 and width 0.5, that is column 960
// of 1920.
bool is_open(const BezelHole& hole, const Image& image) {
    return is_transparent(image, pixel_at(hole.left + hole.width / 2, image.width),
                          pixel_at(hole.top + hole.height / 2, image.height));
}

}  // namespace

std::optional<BezelHole> find_hole(const Image& image) {
    const uint32_t width = image.width, height = image.height;
    if (width < 2 || height < 2 || !is_transparent(image, width / 2, height / 2)) return {};

    // A flood fill with its own stack, so a large hole cannot exhaust the call stack. Pixels are
    // marked when they are pushed, so none is pushed twice.
    std::vector<bool> found(size_t{width} * height);
    std::vector<std::pair<uint32_t, uint32_t>> to_visit;
    const auto find = [&](uint32_t x, uint32_t y) {
        if (x >= width || y >= height || found[size_t{y} * width + x] || !is_transparent(image, x, y)) return;
        found[size_t{y} * width + x] = true;
        to_visit.emplace_back(x, y);
    };
    // These start at the opposite extremes, so the first visited pixel sets all four.
    uint32_t left = width, right = 0, top = height, bottom = 0;
    find(width / 2, height / 2);
    while (!to_visit.empty()) {
        const auto [x, y] = to_visit.back();
        to_visit.pop_back();
        left = std::min(left, x), right = std::max(right, x);
        top = std::min(top, y), bottom = std::max(bottom, y);
        // At column or row 0, the unsigned subtraction wraps to a huge number, which find()
        // rejects as outside the image.
        find(x + 1, y), find(x - 1, y), find(x, y + 1), find(x, y - 1);
    }
    const double w = width, h = height;
    // The edges are inclusive, hence the + 1: columns 2 to 5 are 4 wide.
    return BezelHole{left / w, top / h, (right - left + 1) / w, (bottom - top + 1) / h, w, h};
}

std::optional<BezelHole> described_hole(std::string_view description, const Image& image) {
    const JsonOwner json(json_loadb(description.data(), description.size(), 0, nullptr));
    const auto number = [&](const char* key) {
        return json_number_value(json_object_get(json.get(), key));  // 0 if there is no such number
    };
    const double width = number("width"), height = number("height");
    const double left = number("left"), right = number("right"), top = number("top"),
                 bottom = number("bottom");
    // Unreadable JSON or a missing size gives 0 here, and fails because the margins must sum to
    // less than the size. A missing margin simply counts as 0.
    const bool fits =
        std::min({left, right, top, bottom}) >= 0 && left + right < width && top + bottom < height;
    if (!fits) return {};
    // Dividing cancels the description's units: margins of 240 in a width of 1920 give left 0.125
    // and width 0.75.
    return BezelHole{left / width,
                     top / height,
                     (width - left - right) / width,
                     (height - top - bottom) / height,
                     static_cast<double>(image.width),
                     static_cast<double>(image.height)};
}

std::optional<BezelPicture> load_bezel(const std::string& file, uint32_t largest_texture) {
    std::optional<Image> image = read_png(file, largest_texture, "bezel");
    if (!image) return {};

    const std::string description = std::filesystem::path(file).replace_extension(".info").string();
    std::error_code ignored;
    const bool is_described = std::filesystem::exists(description, ignored);
    std::optional<BezelHole> hole;
    // A description that exists but cannot be used is an error; the image is not searched instead.
    if (!is_described) {
        hole = find_hole(*image);
    } else if (const auto text = read_text(description)) {
        hole = described_hole(*text, *image);
    }
    if (!hole || !is_open(*hole, *image)) {
        std::fprintf(stderr, "ERROR: bezel: '%s' gives no hole\n",
                     (is_described ? description : file).c_str());
        return {};
    }
    return BezelPicture{std::move(*image), *hole};
}

}  // namespace ivra
