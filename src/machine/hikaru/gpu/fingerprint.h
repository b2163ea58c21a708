// Short texts that identify a display list. They show whether two versions of Ivra draw the same picture.
#pragma once

#include <string>

#include "machine/hikaru/gpu/scene.h"

namespace ivra::hikaru {

// A line with the settings for combining 3D pictures and layers. Never empty.
std::string framebuffer_line(const Scene& scene);

// Returns a line with a fingerprint of the whole display list. If `each_mesh` is true, the text begins with a
// line for each mesh. Empty if the frame has no new picture.
std::string display_list_lines(const Scene& scene, bool each_mesh);

}  // namespace ivra::hikaru
