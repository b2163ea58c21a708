// Short texts that identify a picture's display list, to compare two versions of Ivra.
#pragma once

#include <string>

#include "machine/hikaru/gpu/scene.h"

namespace ivra::hikaru {

// A line with the settings for combining 3D pictures and layers. Never empty.
std::string framebuffer_line(const Scene& scene);

// A line for the whole display list. If `each_mesh`, a line for each mesh comes first. Empty for a frame
// without a new picture.
std::string display_list_lines(const Scene& scene, bool each_mesh);

}  // namespace ivra::hikaru
