// Prints the drawing trace to standard output. It lists everything that a frame's picture is made of.
#pragma once

#include <string>

#include "machine/hikaru/gpu/display_list.h"

namespace ivra::hikaru {

[[gnu::format(printf, 1, 2)]] void draw_trace_line(const char* format, ...);

std::string describe_modelview(const Modelview& modelview);
void trace_mesh(const DisplayList& list, const Mesh& mesh);  // prints the mesh and the state that it uses

}  // namespace ivra::hikaru
