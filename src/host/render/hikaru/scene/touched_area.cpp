/*
 * Finds the rectangle of the picture that a set of triangles can touch. Each corner is moved into
 * eye space and projected to pixels, and the bounds of all corners are widened by a margin and cut
 * to the given area. The result may be too large but should not be too small, since translucent
 * drawing is limited to it.
 */
#include "host/render/hikaru/scene/touched_area.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "base/bytes.h"

namespace ivra::hikaru {

namespace {

// The vertex in eye space, computed as in host/shaders/mesh.vert.
Vec3 seen_by_eye(const Vertex& vertex, const MeshBlock& mesh) {
    // Bit 0 chooses the matrix. Bits 6 and 7 switch off its rotation and its translation, which is
    // in the fourth row.
    const auto& rows = (bit(vertex.bits, 0) ? mesh.second_modelview : mesh.modelview).rows;
    const bool turned = !bit(vertex.bits, 6), moved = !bit(vertex.bits, 7);
    Vec3 place = vertex.position;
    for (size_t axis = 0; axis < 3; ++axis) {
        if (turned)
            place[axis] = vertex.position[0] * rows[0][axis] + vertex.position[1] * rows[1][axis] +
                          vertex.position[2] * rows[2][axis];
        if (moved) place[axis] += rows[3][axis];
    }
    return place;
}

}  // namespace

Area touched_area(std::span<const Vertex> corners, const MeshBlock& mesh,
                  const std::array<Vec4, 4>& projection, const SceneSize& size, const Area& within) {
    constexpr float most = std::numeric_limits<float>::max();
    const Vec2 pixels = {static_cast<float>(size.width()), static_cast<float>(size.height())};
    Vec2 low = {most, most}, high = {-most, -most};
    for (const Vertex& vertex : corners) {
        const Vec3 eye = seen_by_eye(vertex, mesh);
        const float depth = -eye[2];
        // Dividing by such a depth gives no usable bounds. Written this way, the test also catches
        // NaN.
        if (!(depth > 0)) return within;
        for (size_t axis = 0; axis < 2; ++axis) {
            // The projection's third row is multiplied by z, which is -depth, so after the
            // division it is subtracted.
            const float place = eye[axis] / depth * projection[axis][axis] - projection[2][axis];
            const float pixel = (place * 0.5f + 0.5f) * pixels[axis];
            low[axis] = std::min(low[axis], pixel);
            high[axis] = std::max(high[axis], pixel);
        }
    }
    // Leaves a margin, because corners may be rounded to the board's pixel grid.
    const float margin = static_cast<float>(size.scale) + 1;
    const auto whole = [&](float pixel, size_t axis) {
        // Clamps before converting, because a float outside the range of int32_t has no defined
        // result.
        return static_cast<int32_t>(std::clamp(pixel, 0.0f, pixels[axis]));
    };
    // The low edges round down and the high edges round up. At scale 1 the margin is 2, so bounds
    // of 10.6 and 20.2 become 8 and 23, a width of 15.
    const int32_t x = whole(low[0] - margin, 0), y = whole(low[1] - margin, 1);
    return common_area(
        within, {x, y, whole(std::ceil(high[0] + margin), 0) - x, whole(std::ceil(high[1] + margin), 1) - y});
}

}  // namespace ivra::hikaru
