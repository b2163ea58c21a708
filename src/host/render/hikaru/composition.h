// How the board makes its finished picture. It combines the display lists' pictures, two layers of plain
// pixels and a clear colour. Games control this with two words: fb_combiner chooses the pictures, and
// fb_blending says how to mix them.
#pragma once

#include <array>
#include <cstdint>
#include <optional>

#include "host/render/hikaru/scene/blocks.h"
#include "machine/hikaru/gpu/scene.h"

namespace ivra::hikaru {

// The board keeps two older pictures, with the numbers 0 and 1. One of them can be mixed into a display
// list's new picture. In the next frame, the new picture replaces one of the two.
struct KeepRule {
    uint32_t keep_into = 0;              // which kept picture is replaced
    std::optional<uint32_t> merge_from;  // which kept picture is mixed in; empty if none is
    uint32_t merge_mode = 0;             // the kept picture's share of the mixture, from 0 to 255
};
KeepRule keep_rule(const Scene& scene);

// How a finished picture is put together. A front and a back picture are mixed. Layers of plain pixels can
// lie over or under this mixture. Under it, a layer is visible only where no polygon was drawn. The uniform
// block in host/shaders/compose.frag has the same layout.
struct alignas(16) Composition {
    enum class Source : uint32_t { List, Layer1, Layer2 };

    std::array<float, 4> clear{};
    Source front = Source::List, back = Source::List;
    float factor = 0;  // from 0 (only the front picture) to 1 (only the back picture)
    // Factors for the colours of the front and the back picture. The factor is 4 for a 32-bit layer, because
    // its colours only reach a quarter of full brightness. It is 0 for a hidden layer.
    float mult_f = 1, mult_b = 1;
    // The same factors for layers 1 and 2. A layer's factor is 0 if the layer is hidden, or is already the
    // front or the back picture.
    float mult_1 = 0, mult_2 = 0;
    uint32_t keyed_1 = 0, keyed_2 = 0;  // 1: the layer's transparent pixels are not drawn
    uint32_t keyed_3d = 0;              // 1: layers below the mixture can be visible, 0: they cannot
    uint32_t above_1 = 0, above_2 = 0;  // 1: the layer is over the mixture, 0: below it
    uint32_t scale = 1, widen = 0;      // as in SceneSize; the layers themselves are not widened
};

using LayersShown = std::array<bool, 2>;
Composition composition_of(const Scene& scene, const LayersShown& shown, const SceneSize& size);

}  // namespace ivra::hikaru
