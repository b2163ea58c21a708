// Short texts that tell two pictures' display lists apart, for comparing one version of the program with
// another.
#pragma once

#include <string>

#include "machine/hikaru/gpu/scene.h"

namespace ivra::hikaru {

// How pictures are put together; every frame has it.
std::string framebuffer_line(const Scene& scene);

// A line for the whole display list, after one for each of its meshes if they are asked for. Empty for a
// frame without a new picture.
std::string display_list_lines(const Scene& scene, bool each_mesh);

}  // namespace ivra::hikaru
