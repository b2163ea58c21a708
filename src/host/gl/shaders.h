// Compiles shaders, and links them into programs.
#pragma once

#include <optional>
#include <string>

#include "host/gl/object.h"

namespace ivra {

// Compile a shader, or link a program. Empty if this worked, otherwise OpenGL's error log.
std::optional<std::string> gl_compile(const GlShader& shader, const std::string& text);
std::optional<std::string> gl_link(const GlProgram& program);

struct GlProgramText {
    std::string version;                     // the first line of each shader
    std::string vertex, fragment, geometry;  // geometry may be empty
};

// Builds one of Ivra's own programs. An error ends Ivra. `retrievable` lets the caller fetch the program's
// binary from the driver.
GlProgram gl_link_program(const GlProgramText& text, bool retrievable);

}  // namespace ivra
