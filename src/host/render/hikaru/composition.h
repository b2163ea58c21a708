// How the board makes its finished picture from the display lists' pictures, the two layers of plain pixels
// and the clear colour. Games choose it with two words: one combines pictures, the other blends them.
#pragma once

#include <array>
#include <cstdint>
#include <optional>

#include "host/render/hikaru/scene/blocks.h"
#include "machine/hikaru/gpu/scene.h"

namespace ivra::hikaru {

// What becomes of a display list's picture. A game can keep two pictures.
struct KeepRule {
    uint32_t keep_into = 0;              // the kept picture that it replaces in the next frame
    std::optional<uint32_t> merge_from;  // the kept picture that it is mixed with first
    uint32_t merge_mode = 0;             // 0 to 255: how much of the kept one is in the mixture
};
KeepRule keep_rule(const Scene& scene);

// A front and a back picture become one, which the layers then cover or show behind. The uniform block in
// host/shaders/compose.frag has the same layout.
struct alignas(16) Composition {
    enum class Source : uint32_t { List, Layer1, Layer2 };

    std::array<float, 4> clear{};
    Source front = Source::List, back = Source::List;
    float factor = 0;                   // 0 shows the front, 1 the back
    float mult_f = 1, mult_b = 1;       // layers of 32 bits use a quarter of their range
    float mult_1 = 0, mult_2 = 0;       // 0: this layer neither covers nor shows behind
    uint32_t keyed_1 = 0, keyed_2 = 0;  // covers only where its alpha is set
    uint32_t keyed_3d = 0;              // front and back cover only where something was drawn
    uint32_t above_1 = 0, above_2 = 0;  // the front and back, or else below
    uint32_t scale = 1, widen = 0;      // layers lie in the middle of a widened picture
};

using LayersShown = std::array<bool, 2>;
Composition composition_of(const Scene& scene, const LayersShown& shown, const SceneSize& size);

}  // namespace ivra::hikaru
