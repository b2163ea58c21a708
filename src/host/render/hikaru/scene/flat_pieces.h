// Finds flat pieces that face the player, such as text and gauges. At higher resolutions, their edges move a
// little. Players can choose an upscaling mode that keeps the edges where they are on the board.
#pragma once

#include "machine/hikaru/gpu/display_list.h"

namespace ivra::hikaru {

// True if all corners of a mesh have the same depth.
bool is_flat_piece(const DisplayList& list, const Mesh& mesh);

// True if a mesh's corners can be rounded to whole pixels of the board. False if a corner is behind the eye,
// or if rounding would flip a triangle over.
bool can_snap(const DisplayList& list, const Mesh& mesh);

}  // namespace ivra::hikaru
