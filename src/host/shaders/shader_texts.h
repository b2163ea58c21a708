// The texts of this folder's shaders, as the build puts them into the program.
#pragma once

#include <string_view>

namespace ivra {

std::string_view shader_text(std::string_view file);  // "mesh.frag"; a missing one ends the program

}  // namespace ivra
