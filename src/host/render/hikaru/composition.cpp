/*
 * Decodes the two control words of a scene into a plan for the kept pictures and a uniform block
 * for the final draw. Both results start from the same two choices and the same blending factor,
 * so they agree on who does the mixing. Two display lists are mixed by the merge, anything with a
 * layer by the composition.
 */
#include "host/render/hikaru/composition.h"

#include "base/bytes.h"

namespace ivra::hikaru {

namespace {

// The game's choice for the front or the back picture. 0 and 1 mean a display list's picture, 2 and 3 mean a
// layer.
struct Choice {
    // Bit 1 selects a layer and bit 0 is the number, so 3 means number 1 of the layers, which
    // source() returns as Layer2.
    explicit Choice(uint32_t choice) : layer(bit(choice, 1)), number(bits(choice, 0, 1)) {}

    Composition::Source source() const {
        if (!layer) return Composition::Source::List;
        return number == 0 ? Composition::Source::Layer1 : Composition::Source::Layer2;
    }

    bool layer;
    uint32_t number;
};

Choice first_choice(const Scene& scene) {
    return Choice(bits(scene.fb_combiner, 16, 2));
}
Choice second_choice(const Scene& scene) {
    return Choice(bits(scene.fb_combiner, 24, 2));
}

// Bit 24 switches mixing on and bits 16 to 23 hold the share: 0x01800000 gives 128, but 0x00800000
// gives 0.
uint32_t blending_factor(const Scene& scene) {
    return bit(scene.fb_blending, 24) ? bits(scene.fb_blending, 16, 8) : 0;
}

}  // namespace

KeepRule keep_rule(const Scene& scene) {
    const Choice first = first_choice(scene), second = second_choice(scene);
    // The first choice that is a display list decides what is replaced. If both are layers, it
    // stays picture 0.
    KeepRule rule = {.keep_into = 0, .merge_from = {}, .merge_mode = blending_factor(scene)};
    if (!first.layer)
        rule.keep_into = first.number;
    else if (!second.layer)
        rule.keep_into = second.number;
    if (!first.layer && !second.layer && rule.merge_mode != 0) rule.merge_from = second.number;
    return rule;
}

Composition composition_of(const Scene& scene, const LayersShown& shown, const SceneSize& size) {
    using Source = Composition::Source;
    const Choice first = first_choice(scene), second = second_choice(scene);
    const auto strength = [&](uint32_t layer) {
        if (!shown[layer]) return 0.0f;
        return scene.layers[layer].format == 0 ? 1.0f : 4.0f;
    };
    const auto strength_of = [&](Source source) {
        return source == Source::List ? 1.0f : strength(source == Source::Layer1 ? 0 : 1);
    };
    const auto is_chosen = [&](Source source) {
        return first.source() == source || second.source() == source;
    };

    Composition c;
    for (size_t i = 0; i < c.clear.size(); ++i) c.clear[i] = scene.clear_colour[i] / 255.0f;
    c.front = first.source();
    c.back = second.source();
    // With two display lists the factor stays 0, because keep_rule() hands their share to the
    // merge and it would otherwise be applied twice.
    if (first.layer || second.layer) c.factor = static_cast<float>(blending_factor(scene)) / 255;
    c.mult_f = strength_of(c.front);
    c.mult_b = strength_of(c.back);
    if (!is_chosen(Source::Layer1)) c.mult_1 = strength(0);
    if (!is_chosen(Source::Layer2)) c.mult_2 = strength(1);
    c.keyed_1 = scene.layers[0].keyed != 0;
    c.keyed_2 = scene.layers[1].keyed != 0;
    c.keyed_3d = scene.keyed_3d;
    c.above_1 = scene.layers[0].above != 0;
    c.above_2 = scene.layers[1].above != 0;
    c.scale = size.scale;
    c.widen = size.widen;
    return c;
}

}  // namespace ivra::hikaru
