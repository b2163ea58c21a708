// Finds flat pieces that face the player, such as text and gauges. A finer picture moves their edges a
// little. To avoid this, the player can have flat pieces drawn on the board's own pixels.
#pragma once

#include "machine/hikaru/gpu/display_list.h"

namespace ivra::hikaru {

// True if all of a mesh has the same depth.
bool is_flat_piece(const DisplayList& list, const Mesh& mesh);

// True if a mesh's corners can be rounded to whole pixels of the board. False if a corner is behind the eye,
// or if rounding would flip a triangle over.
bool can_snap(const DisplayList& list, const Mesh& mesh);

}  // namespace ivra::hikaru
