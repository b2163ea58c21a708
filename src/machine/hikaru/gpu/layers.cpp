// Reads the settings of the layers at the end of each frame, and copies their pixels.
#include <cstring>

#include "base/bytes.h"
#include "machine/hikaru/gpu/gpu.h"

namespace ivra::hikaru {

using R = GpuRegisters;

namespace {

// A framebuffer row is 4096 bytes long, but only its first `screen_width` words, counted from the
// layer's left edge, are shown.
constexpr size_t row_bytes = Gpu::Memories::framebuffer_row, shown_row_bytes = screen_width * 4;
// The last row counts with its shown part only, so a layer may end exactly at the end of the
// memory.
constexpr size_t layer_bytes = (screen_height - 1) * row_bytes + shown_row_bytes;

// Compares row by row, because the copy is packed without the gaps between framebuffer rows.
bool holds(const LayerWords& words, const uint8_t* pixels) {
    for (size_t y = 0; y < screen_height; ++y) {
        if (std::memcmp(&words[y * screen_width], pixels + y * row_bytes, shown_row_bytes) != 0) return false;
    }
    return true;
}

}  // namespace

void Gpu::latch_layers() {
    registers_[R::VerticalBlank] |= 1;
    update_display_status();

    for (uint32_t i = 0; i < layers_.size(); ++i) {
        // Layers 0 and 1 share a block of registers, and layers 2 and 3 share the next block.
        const uint32_t pair = R::Layers + 0x80 * (i / 2), second = i % 2;
        const bool wide = bit(registers_[pair + 0x30], 1 + second);
        // The low 9 bits are x in steps of 4 words if `wide`, else 2; the bits above are y. For
        // example, corner 0x1450 has y = 10 and x = 80 steps: word 320 if wide, else 160.
        const auto corner_x = [&](uint32_t corner) { return (corner & 0x1FF) << (wide ? 2 : 1); };
        const uint32_t corner0 = registers_[pair + 0x10 + 8 * second];
        const uint32_t corner1 = registers_[pair + 0x14 + 8 * second];
        layers_[i] = {corner_x(corner0),
                      corner0 >> 9,
                      corner_x(corner1),
                      corner1 >> 9,
                      wide ? 8u : 0u,
                      bits(registers_[pair + 0x34], second, 1),
                      bits(registers_[pair + 0x3C], 1 + second, 1),
                      bits(registers_[pair + 0x38], second, 1)};
    }
    keyed_3d_ = bit(registers_[R::Layers + 0x3C], 0);
}

// Null if the layer is not shown. Copies the layer only if it has changed.
std::shared_ptr<const LayerWords> Gpu::capture_layer(uint32_t number) {
    // `number` must be below 2, the size of `captured_`.
    const Layer& layer = layers_[number];
    const uint32_t combiner = shown_.fb_combiner;
    // The combiner can also use a layer that is not enabled: value 2 in either field selects layer
    // 0, and 3 selects layer 1. Such a layer needs its pixels too.
    const bool selected = bits(combiner, 16, 2) == number + 2 || bits(combiner, 24, 2) == number + 2;
    if (!layer.enabled && !selected) return nullptr;

    const size_t start = layer.y0 * row_bytes + size_t{layer.x0} * 4;
    // Checked before any pixel is read, because the game chooses the corner freely. The call does
    // not return.
    if (start + layer_bytes > memories_.framebuffer.size())
        refuse_display_write("a layer outside the framebuffer RAM", R::Layers + 0x10 + 8 * number,
                             registers_[R::Layers + 0x10 + 8 * number]);
    const uint8_t* pixels = &memories_.framebuffer[start];
    if (captured_[number] && holds(*captured_[number], pixels)) return captured_[number];

    const auto words = layer_words_.take();
    for (size_t y = 0; y < screen_height; ++y)
        std::memcpy(&(*words)[y * screen_width], pixels + y * row_bytes, shown_row_bytes);
    // Keeps the copy for the comparison in the next frame. An unchanged layer then gives the same
    // pointer again.
    return captured_[number] = words;
}

}  // namespace ivra::hikaru
