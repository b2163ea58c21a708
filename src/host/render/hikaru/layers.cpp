/*
 * Keeps one texture for each of the two layers and writes it only when the format or the shared
 * words change.
 */
#include "host/render/hikaru/layers.h"

#include <algorithm>
#include <bit>
#include <utility>
#include <vector>

#include "host/render/hikaru/scene/blocks.h"
#include "host/render/renderer_fatal.h"

namespace ivra::hikaru {

namespace {

constexpr uint32_t format_16_bits = 0, format_32_bits = 8;

Owned<HostTexture> make_layer(Drawing& drawing, uint32_t format) {
    // Zeroed 32-bit words for the whole screen are enough for either format; 16-bit texels use
    // only half of them.
    const std::vector<uint32_t> black(screen_width * screen_height);
    const TexelFormat texels = format == format_16_bits ? TexelFormat::Rgb5A1 : TexelFormat::Rgb10A2;
    return {drawing, drawing.make_texture(texels, screen_width, screen_height, black.data())};
}

// Each row uses only the first half of its words. A word holds two pixels, with the left pixel in its upper
// half.
std::vector<uint32_t> pixels_of_16_bits(const LayerWords& words) {
    std::vector<uint32_t> pixels(words.size() / 2);
    // Source rows are screen_width words apart, packed rows half of that. Swapping the halves
    // turns 0x11112222 into 0x22221111, so that the left pixel comes first in little-endian
    // memory.
    for (uint32_t y = 0; y < screen_height; ++y)
        std::transform(&words[y * screen_width], &words[y * screen_width] + screen_width / 2,
                       &pixels[y * screen_width / 2], [](uint32_t word) { return std::rotl(word, 16); });
    return pixels;
}

}  // namespace

Layers::Layers(Drawing& drawing) : drawing_(drawing) {
    for (Shown& shown : shown_) shown.texture = make_layer(drawing, shown.format);
}

void Layers::upload(uint32_t number, const Layer& layer, std::shared_ptr<const LayerWords> words) {
    if (layer.format != format_16_bits && layer.format != format_32_bits)
        renderer_fatal("a layer of a format that is not known");
    Shown& shown = shown_[number];
    // The new record has no words, so the comparison below does not take the fresh black texture
    // for one that is already filled.
    if (shown.format != layer.format)
        shown = {.texture = make_layer(drawing_, layer.format), .format = layer.format, .words = {}};
    // This compares pointers, not pixels. Since the record shares ownership of the words, their
    // address cannot be reused for other contents while it is remembered here.
    if (shown.words == words) return;
    shown.words = std::move(words);
    if (layer.format == format_16_bits)
        drawing_.write_texture(shown.texture, pixels_of_16_bits(*shown.words).data());
    else
        drawing_.write_texture(shown.texture, shown.words->data());
}

}  // namespace ivra::hikaru
