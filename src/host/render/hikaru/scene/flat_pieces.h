// Text and gauges are flat pieces that face the player. In a finer picture, their edges would not be where
// the board draws them, so they are drawn on the board's own pixels.
#pragma once

#include "machine/hikaru/gpu/display_list.h"

namespace ivra::hikaru {

// True if all of a mesh has the same depth.
bool is_flat_piece(const DisplayList& list, const Mesh& mesh);

// True if a mesh's corners may be moved to the corners of the board's pixels: all lie in front of the eye,
// and no triangle turns over.
bool can_snap(const DisplayList& list, const Mesh& mesh);

}  // namespace ivra::hikaru
