/*
 * Tests the geometry of a mesh on the processor, before it is drawn. Both tests transform every
 * corner by the modelview of every instance, and a single failing corner or triangle decides for
 * the whole mesh. can_snap() also projects the corners to board pixels and compares each triangle
 * before and after rounding.
 */
#include "host/render/hikaru/scene/flat_pieces.h"

#include <algorithm>
#include <cmath>
#include <span>

#include "host/render/hikaru/scene/blocks.h"

namespace ivra::hikaru {

namespace {

// Three indices into list.vertices for each triangle. The size_t keeps the product from
// overflowing 32 bits.
std::span<const uint32_t> corners_of(const DisplayList& list, const Mesh& mesh) {
    return std::span(list.indices).subspan(mesh.first_index, size_t{3} * mesh.triangles);
}

std::span<const Modelview> modelviews_of(const DisplayList& list, const Mesh& mesh) {
    return std::span(list.modelviews).subspan(mesh.modelview, mesh.instances);
}

// Multiplies the point as a row vector, so rows[3] holds the translation. `axis` goes from 0 to 2.
float coordinate(const Modelview& m, const Vec3& p, size_t axis) {
    return p[0] * m.rows[0][axis] + p[1] * m.rows[1][axis] + p[2] * m.rows[2][axis] + m.rows[3][axis];
}

// Rounds to 1/256 pixel first, then to the nearest whole pixel, with halves going down. 10.5 and
// 10.501 both become 10, while 10.503 becomes 11. The first step keeps tiny errors just above a
// half from moving a corner by a pixel.
float snap(float place) {
    return std::ceil(std::floor(256 * place + 0.5f) / 256 - 0.5f);
}

// Twice the area, negative when the corners run clockwise.
float area(const std::array<Vec2, 3>& p) {
    return (p[1][0] - p[0][0]) * (p[2][1] - p[0][1]) - (p[2][0] - p[0][0]) * (p[1][1] - p[0][1]);
}

}  // namespace

bool is_flat_piece(const DisplayList& list, const Mesh& mesh) {
    const std::span<const uint32_t> corners = corners_of(list, mesh);
    // Without corners there is no first corner to compare with.
    if (corners.empty()) return false;
    return std::ranges::all_of(modelviews_of(list, mesh), [&](const Modelview& modelview) {
        const float depth = coordinate(modelview, list.vertices[corners.front()].position, 2);
        return std::ranges::all_of(corners, [&](uint32_t corner) {
            const Vertex& vertex = list.vertices[corner];
            const float difference = coordinate(modelview, vertex.position, 2) - depth;
            // The tolerance grows with the distance: at depth -100, corners may differ by 0.001.
            // Each instance is compared with its own first corner, so instances may lie at
            // different depths.
            return vertex.bits == 0 && std::abs(difference) <= std::abs(depth) * 0.00001f;
        });
    });
}

bool can_snap(const DisplayList& list, const Mesh& mesh) {
    const std::array<Vec4, 4> projection = projection_of(list.viewports[mesh.viewport], 0);
    const std::span<const uint32_t> corners = corners_of(list, mesh);
    return std::ranges::all_of(modelviews_of(list, mesh), [&](const Modelview& modelview) {
        for (size_t first = 0; first < corners.size(); first += 3) {
            std::array<Vec2, 3> exact, snapped;
            for (size_t i = 0; i < 3; ++i) {
                const Vec3& place = list.vertices[corners[first + i]].position;
                const float depth = -coordinate(modelview, place, 2);
                // Written this way round so that NaN is refused too. It also keeps the division
                // below from dividing by zero.
                if (!(depth > 0)) return false;
                for (size_t axis = 0; axis < 2; ++axis) {
                    const float clip = coordinate(modelview, place, axis) * projection[axis][axis] -
                                       depth * projection[2][axis];
                    const float pixels = axis == 0 ? screen_width : screen_height;
                    // Maps -1 to 1 onto the board's width or height, so 0 lands in the middle.
                    exact[i][axis] = (clip / depth * 0.5f + 0.5f) * pixels;
                    snapped[i][axis] = snap(exact[i][axis]);
                }
            }
            // The product is negative only if the corners' direction has reversed. A triangle that
            // rounding squeezes to zero area still passes.
            if (area(exact) * area(snapped) < 0) return false;
        }
        return true;
    });
}

}  // namespace ivra::hikaru
