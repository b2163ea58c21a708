// The shaders of this folder as parts of the program. A line `#include "name.glsl"` stands for that file.
#pragma once

#include <string>
#include <string_view>

namespace ivra {

std::string_view shader_text(std::string_view file);  // "mesh.frag"; a missing one ends the program
std::string_view shaders_digest();                    // 16 hexadecimal digits of all texts

// All that follows the version line: the prelude, the lines of `defines`, and the shader. A text with a line
// end stands for itself.
std::string whole_shader(std::string_view file_or_text, std::string_view defines);

}  // namespace ivra
