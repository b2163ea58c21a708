// Text and gauges are flat pieces that face the player. In a picture finer than the board's their edges would
// fall elsewhere than on the board, so they are drawn on the board's own pixels.
#pragma once

#include "machine/hikaru/gpu/display_list.h"

namespace ivra::hikaru {

// Whether all of a mesh lies in one depth.
bool is_flat_piece(const DisplayList& list, const Mesh& mesh);

// Whether its corners may be moved to the corners of the board's pixels: all lie before the eye, and no
// triangle turns over.
bool can_snap(const DisplayList& list, const Mesh& mesh);

}  // namespace ivra::hikaru
