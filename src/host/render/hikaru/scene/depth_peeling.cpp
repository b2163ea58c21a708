/*
 * Blends translucent layers from back to front without shader writes to memory. Each step peels
 * one layer into layer_ and info_, then blends it over the result so far. The two entries of
 * blended_ swap roles at every step, since a pass cannot read the picture that it writes.
 * Occlusion queries tell when no fragments are left, and only then is the result drawn into the
 * caller's picture.
 */
#include "host/render/hikaru/scene/depth_peeling.h"

#include "host/render/whole_picture.h"

namespace ivra::hikaru {

DepthPeeling::DepthPeeling(Drawing& drawing)
    : drawing_(drawing),
      blend_(whole_picture_program(drawing, "peel_blend", "peel_blend.frag")),
      show_(whole_picture_program(drawing, "peel_show", "peel_show.frag")),
      layer_(drawing, TexelFormat::Rgba32F),
      info_(drawing, TexelFormat::Rgba32F),
      depth_(drawing, TexelFormat::Depth32F),
      blended_{Blended(drawing), Blended(drawing)} {}

// Pictures that are attached to the same pass need the same size, so all of them change together.
void DepthPeeling::set_size(const SceneSize& size) {
    for (ResizablePicture* const picture : {&layer_, &info_, &depth_, &blended_[0].colour, &blended_[0].last,
                                            &blended_[1].colour, &blended_[1].last})
        picture->set_size(size.width(), size.height());
}

void DepthPeeling::blend(HostTexture picture, const std::function<void()>& draw) {
    // The first peel reads this picture before any fragment has been blended, so values left from
    // an earlier call must go.
    constexpr std::array<float, 4> nothing_yet = {2, 0, 0, 0};
    drawing_.begin_pass({.colour = {blended_[0].last, LoadOp::Clear, nothing_yet}});
    drawing_.end_pass();

    // any_samples_passed() waits until the card has drawn the layer. To wait less often, several layers are
    // sent to the card before the first call. If a layer is empty, the card itself skips the layers after it.
    constexpr uint32_t layers_at_once = 8;
    uint32_t layers = 0;
    for (bool more = true; more;) {
        std::array<uint32_t, layers_at_once> queries;
        // Step i reads blended_[i % 2] and writes the other one. Since layers_at_once is even,
        // each round ends with blended_[0] written, which is where the next round starts reading.
        // An odd number would break this.
        for (uint32_t i = 0; i < layers_at_once; ++i) {
            const Blended &from = blended_[i % 2], &to = blended_[(i + 1) % 2];
            if (i > 0) drawing_.draw_only_if_passed(queries[i - 1]);
            queries[i] = peel(from.last, draw);
            drawing_.draw_only_if_passed(queries[i]);
            blend_layer(picture, from, to);
            // Lifts the condition, so that the first peel of the next round and the final draw are
            // not skipped.
            drawing_.draw_only_if_passed({});
        }
        // Counts layers up to the first empty one. With three layers, queries 0 to 2 pass and
        // query 3 fails, so layers is 3 and the result is in blended_[1], which step 2 wrote.
        for (const uint32_t query : queries) {
            const bool any = drawing_.any_samples_passed(query);
            more = more && any;
            if (more) ++layers;
        }
    }
    // Without a layer, no colour picture was written in this call, so the caller's picture must
    // stay as it is.
    if (layers == 0) return;

    const Blended& result = blended_[layers % 2];
    // The caller's picture is written only here, because every blend_layer() call reads it as the
    // picture below.
    drawing_.begin_pass({.colour = {picture}});
    drawing_.bind_texture(slot::blended, result.colour, HostSampler::None);
    drawing_.bind_texture(slot::blended_last, result.last, HostSampler::None);
    drawing_.draw({.program = show_}, 0, 3);
    drawing_.end_pass();
}

uint32_t DepthPeeling::peel(HostTexture last, const std::function<void()>& draw) {
    drawing_.begin_pass({.colour = {layer_, LoadOp::DontCare},
                         .second_colour = {info_, LoadOp::Clear},
                         .depth = {depth_, LoadOp::Clear, 0, false}});
    drawing_.bind_texture(slot::peel_last, last, HostSampler::None);
    drawing_.begin_occlusion_query();
    // The callback runs inside this pass and query, so it must not begin a pass of its own, and
    // must leave the texture in slot::peel_last bound.
    draw();
    const uint32_t query = drawing_.end_occlusion_query();
    drawing_.end_pass();
    return query;
}

// `from` and `to` must be different entries of blended_, because this pass reads one while it
// writes the other.
void DepthPeeling::blend_layer(HostTexture below, const Blended& from, const Blended& to) {
    // This pass must not clear `to`. If the layer is empty, the card skips the draw, and `to` may already
    // hold the finished picture.
    drawing_.begin_pass({.colour = {to.colour}, .second_colour = {to.last}});
    drawing_.bind_texture(slot::below, below, HostSampler::None);
    drawing_.bind_texture(slot::blended, from.colour, HostSampler::None);
    drawing_.bind_texture(slot::blended_last, from.last, HostSampler::None);
    drawing_.bind_texture(slot::layer, layer_, HostSampler::None);
    drawing_.bind_texture(slot::layer_info, info_, HostSampler::None);
    drawing_.draw({.program = blend_}, 0, 3);
    drawing_.end_pass();
}

}  // namespace ivra::hikaru
