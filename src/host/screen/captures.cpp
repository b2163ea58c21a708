/*
 * Reads a picture or the window back as RGB pixels, then writes them to a PPM file, prints their
 * fingerprint, or does both. The pixels are read once and shared by both outputs. When neither is
 * wanted for a frame, nothing is read.
 */
#include "host/screen/captures.h"

#include <cstdio>
#include <fstream>
#include <string>
#include <vector>

#include "base/fingerprint.h"
#include "base/text.h"

namespace ivra {

namespace {

// Three bytes per pixel (red, green, blue), with the bottom row first.
using Pixels = std::vector<uint8_t>;

Pixels read_pixels(Drawing& drawing, const PictureInfo& picture) {
    Pixels pixels(size_t{3} * picture.width * picture.height);
    if (picture.texture == HostTexture::None) return pixels;  // a board without a picture shows black
    const std::vector<uint8_t> with_alpha = drawing.read_picture(picture.texture);
    // Drops the fourth byte of each pixel: i = 3, 4 and 5 read bytes 4, 5 and 6, and byte 7 is
    // skipped.
    for (size_t i = 0; i < pixels.size(); ++i) pixels[i] = with_alpha[i / 3 * 4 + i % 3];
    return pixels;
}

// Writes a PPM file. Errors are ignored.
void write_picture(const std::string& file, const Pixels& pixels, const WindowSize& size) {
    std::ofstream stream(file, std::ios::binary);
    stream << "P6\n" << size.width << ' ' << size.height << "\n255\n";
    const size_t row = size_t{3} * size.width;
    // A PPM file starts with the top row, so the rows are written from last to first. For a height
    // of 3, y is 2, 1, 0; the test comes before the decrement, so the unsigned counter ends the
    // loop correctly.
    for (size_t y = size.height; y-- > 0;)
        stream.write(reinterpret_cast<const char*>(&pixels[y * row]), static_cast<std::streamsize>(row));
}

std::string file_name(const std::string& prefix, uint32_t frame) {
    return prefix + format_text("-%06u.ppm", frame);
}

unsigned long long fingerprint(const Pixels& pixels) {
    Fingerprint print;
    print.add_bytes(pixels);
    return print.value();
}

}  // namespace

void Captures::take_picture(Drawing& drawing, const PictureInfo& picture, uint32_t frame) const {
    const bool shoot = is_due(switches_.screenshots, frame);
    if (!shoot && !switches_.picture_fingerprints) return;
    const Pixels pixels = read_pixels(drawing, picture);
    if (shoot)
        write_picture(file_name(switches_.screenshots, frame), pixels, {picture.width, picture.height});
    if (switches_.picture_fingerprints)
        std::fprintf(stderr, "PICFP frame=%u fp=%016llx\n", frame, fingerprint(pixels));
}

void Captures::take_window(HostGraphics& graphics, const WindowSize& size, const char* name,
                           uint32_t frame) const {
    const bool shoot = is_due(switches_.window_screenshots, frame);
    if (!shoot && !switches_.window_fingerprints) return;
    const Pixels pixels = graphics.read_window(size.width, size.height);
    if (switches_.window_fingerprints) {
        std::fprintf(stderr, "WINFP %s frame=%u size=%ux%u fp=%016llx\n", name, frame, size.width,
                     size.height, fingerprint(pixels));
    }
    // With the prefix "shot" and the name "menu", frame 12 is written to shot-menu-000012.ppm.
    if (shoot) write_picture(file_name(switches_.window_screenshots + "-" + name, frame), pixels, size);
}

}  // namespace ivra
