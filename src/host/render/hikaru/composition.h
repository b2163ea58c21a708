// How the board makes its finished picture from the display lists' pictures, the two layers of plain pixels
// and the clear colour. Games control this with two words: one chooses the pictures, the other blends them.
#pragma once

#include <array>
#include <cstdint>
#include <optional>

#include "host/render/hikaru/scene/blocks.h"
#include "machine/hikaru/gpu/scene.h"

namespace ivra::hikaru {

// What happens to a display list's picture. A game can keep two such pictures.
struct KeepRule {
    // In the next frame, the list's picture overwrites the kept picture with this number.
    uint32_t keep_into = 0;
    // The kept picture with this number is mixed into the list's picture right after drawing. Empty if the
    // list is not mixed.
    std::optional<uint32_t> merge_from;
    uint32_t merge_mode = 0;  // 0 to 255: the kept picture's share of the mixture
};
KeepRule keep_rule(const Scene& scene);

// How a finished picture is put together. First, a front and a back picture are mixed. Other layers are then
// drawn over the mixture or below it. Below the mixture, a layer is visible only where no polygon was drawn.
// The uniform block in host/shaders/compose.frag has the same layout.
struct alignas(16) Composition {
    enum class Source : uint32_t { List, Layer1, Layer2 };

    std::array<float, 4> clear{};
    Source front = Source::List, back = Source::List;
    float factor = 0;              // 0 shows the front, 1 the back
    float mult_f = 1, mult_b = 1;  // brightness; 4 for 32-bit layers, which use a quarter of their range
    // Each layer's brightness over or below the mixture. 0: the layer is hidden, or is part of the mixture.
    float mult_1 = 0, mult_2 = 0;
    uint32_t keyed_1 = 0, keyed_2 = 0;  // 1: the layer's transparent pixels are not drawn
    uint32_t keyed_3d = 0;              // 1: layers below the mixture are visible where no polygon was drawn
    uint32_t above_1 = 0, above_2 = 0;  // 1: the layer is over the mixture, 0: below it
    uint32_t scale = 1, widen = 0;      // as in SceneSize; layers are in the middle of a widened picture
};

using LayersShown = std::array<bool, 2>;
Composition composition_of(const Scene& scene, const LayersShown& shown, const SceneSize& size);

}  // namespace ivra::hikaru
