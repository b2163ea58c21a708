// Finds the area that sorted triangles can cover, and how many fragments they can have there. The graphics
// card must have room for all these fragments before they are drawn.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "host/render/areas.h"
#include "host/render/board_picture.h"
#include "machine/pmx1/scene.h"

namespace ivra::pmx1 {

class SortedPixels {
public:
    SortedPixels(std::span<const Vertex> vertices, std::span<const Batch> batches,
                 const PictureSettings& picture);

    const Area& area() const { return area_; }
    // Returns an upper limit for the number of fragments in `within`.
    uint32_t most_fragments(const Area& within) const;

private:
    struct Triangle {
        Area box;
        uint64_t most_fragments;
    };
    static Triangle triangle(std::span<const Vertex, 3> corners, bool native_2d,
                             const PictureSettings& picture);

    std::vector<Triangle> triangles_;
    Area area_;
};

}  // namespace ivra::pmx1
