// The part of the picture that polygons can touch. Translucent polygons are collected and blended only there.
#pragma once

#include <span>

#include "host/render/areas.h"
#include "host/render/hikaru/scene/blocks.h"
#include "machine/hikaru/gpu/display_list.h"

namespace ivra::hikaru {

// Returns the part of `within` that triangles with these corners can touch. If a corner is not in front of
// the eye, this is all of `within`.
Area touched_area(std::span<const Vertex> corners, const MeshBlock& mesh,
                  const std::array<Vec4, 4>& projection, const SceneSize& size, const Area& within);

}  // namespace ivra::hikaru
