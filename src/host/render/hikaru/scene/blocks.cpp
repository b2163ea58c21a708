/*
 * Converts the board's viewports, lights and mesh settings into the numbers that the shaders and
 * the scissor use. The functions keep no state, so their results depend on the arguments alone.
 * projection_of() and scissor_of() must treat the widening alike: both place the board's picture
 * `widen` columns in from the left.
 */
#include "host/render/hikaru/scene/blocks.h"

#include <algorithm>
#include <cmath>

#include "base/bytes.h"

namespace ivra::hikaru {

namespace {

constexpr float far_plane = 100000;

// Rounds towards zero. NaN becomes 0, and very large values are clamped.
int32_t whole_part(float value) {
    // Converting a float that doesn't fit an int32_t is undefined, so the value is limited first.
    // The limit also leaves scissor_of() room to multiply by the scale.
    constexpr float most = 1 << 24;
    return std::isnan(value) ? 0 : static_cast<int32_t>(std::clamp(value, -most, most));
}

template <class Number>
Vec3 colour_of(const Number* parts) {
    return {parts[0] / 255.0f, parts[1] / 255.0f, parts[2] / 255.0f};
}

}  // namespace

std::array<Vec4, 4> projection_of(const Viewport& v, uint32_t widen) {
    const float width = static_cast<float>(screen_width + 2 * widen), height = screen_height;
    const float near = v.clip_n;
    std::array<Vec4, 4> columns{};
    columns[0][0] = 2 * v.clip_f / width;
    columns[1][1] = 2 * v.clip_f2 / height;
    // The viewport's offset moves the centre of the view: an offset of half the screen gives 0.
    // Depths run from -1 at the near plane to 1 at far_plane.
    columns[2] = {(screen_width - 2 * v.offset[0]) / width, (2 * v.offset[1] - height) / height,
                  -(far_plane + near) / (far_plane - near), -1};
    columns[3][2] = -(2 * far_plane * near) / (far_plane - near);
    return columns;
}

ViewBlock view_block(const Viewport& v, uint32_t widen, bool ambient) {
    ViewBlock block = {.projection = projection_of(v, widen)};
    const float begin = v.clip_n / v.queue_q;
    // Fog starts 1 / queue_p before the cue. With clip_n 10, queue_q 0.5 and queue_p 0.1, `begin`
    // is 20 and the fog starts at 10. Without two positive factors, both stay zero.
    if (v.queue_p > 0 && v.queue_q > 0) {
        block.fog = {begin - 1 / v.queue_p, v.queue_p};
        block.cue = {begin, v.queue_p};
    }
    block.fog_colour = colour_of(v.queue_mask.data());
    if (ambient) block.ambient = colour_of(v.ambient.data());
    return block;
}

LightsBlock lights_block(const LightSet& lightset, const LightTable& tables, bool colours) {
    LightsBlock block;
    for (uint32_t i = 0; i < block.lights.size(); ++i) {
        if (bit(lightset.lights_off(), i)) continue;
        const Light& from = lightset.lights[i];
        LightsBlock::Light& to = block.lights[i];
        to.position = from.position;
        to.direction = from.direction;
        if (colours) to.colour = colour_of(from.diffuse.data());
        to.ambient = static_cast<float>(from.ambient_index()) / 16;
        to.spot = from.spot;
        to.extents = from.attenuation;
        to.cone = from.cone;
        std::ranges::transform(tables[i], to.table.begin(), [](uint16_t entry) { return entry / 1024.0f; });
    }
    return block;
}

std::optional<Area> scissor_of(const Viewport& viewport, const SceneSize& size) {
    const auto [left, right, top, bottom] = viewport.clip;
    if (!(left <= right && top <= bottom)) return {};
    const auto scale = static_cast<int32_t>(size.scale), widen = static_cast<int32_t>(size.widen);
    const auto width = static_cast<int32_t>(size.width()), height = static_cast<int32_t>(size.height());

    // A viewport as wide as the screen also gets the added columns. A narrower one is shifted by
    // them: with scale 2, widen 50 and sides 100 and 300, x0 is 300 and x1 is 700.
    int32_t x0 = 0, x1 = width;
    if (left > 0 || right < screen_width) {
        x0 = scale * (widen + whole_part(left));
        x1 = scale * (widen + whole_part(right));
    }
    // Rows are counted from the opposite edge here, so the viewport's bottom becomes the lower
    // bound.
    const int32_t y0 = scale * (static_cast<int32_t>(screen_height) - whole_part(bottom));
    const int32_t y1 = y0 + scale * whole_part(bottom - top);
    // Outside the picture there is nothing to draw.
    x0 = std::clamp(x0, 0, width);
    x1 = std::clamp(x1, 0, width);
    const int32_t low = std::clamp(y0, 0, height), high = std::clamp(y1, 0, height);
    return Area{x0, low, x1 - x0, high - low};
}

bool is_mirrored(const Viewport& v) {
    // Two negative factors turn the picture by half a turn, which keeps the order of the corners.
    // One alone mirrors it.
    return v.clip_f * v.clip_f2 < 0;
}

int32_t depth_code(const Mesh& mesh) {
    return whole_part(mesh.depth_bias);
}

uint32_t pattern_mask(uint32_t pattern) {
    static constexpr std::array<uint16_t, 32> masks = {
        0xFFFF, 0xFBFE, 0xFAFA, 0x7ADA, 0x5A5A, 0x5258, 0x5050, 0x1040, 0x0000, 0x0401, 0x0505,
        0x8525, 0xA5A5, 0xADA7, 0xAFAF, 0xEFBF, 0xFFFF, 0xFDF7, 0xF5F5, 0xE5B5, 0xA5A5, 0xA4A1,
        0xA0A0, 0x8020, 0x0000, 0x0208, 0x0A0A, 0x1A4A, 0x5A5A, 0x5B5E, 0x5F5F, 0x7FDF};
    return masks[pattern % masks.size()];
}

}  // namespace ivra::hikaru
