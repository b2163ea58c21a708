// The source texts of the shaders in this folder, which are built into the program. Shaders can include other
// files with `#include "name.glsl"`.
#pragma once

#include <string>
#include <string_view>

namespace ivra {

std::string_view shader_text(std::string_view file);  // such as "mesh.frag"; an unknown name ends the program
std::string_view shaders_digest();                    // a checksum of all texts, 16 hexadecimal digits

// Returns a shader's whole text after the version line: the prelude, the lines of `defines`, and the shader
// itself. `file_or_text` is a file's name, such as "mesh.frag". If `file_or_text` contains a line end, it is
// the shader's text.
std::string whole_shader(std::string_view file_or_text, std::string_view defines);

}  // namespace ivra
