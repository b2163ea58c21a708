// Shaders compiled and linked into programs.
#pragma once

#include <optional>
#include <string>

#include "host/gl/object.h"

namespace ivra {

// Compiles the text, or links the program; what OpenGL had against it, if it failed.
std::optional<std::string> gl_compile(const GlShader& shader, const std::string& text);
std::optional<std::string> gl_link(const GlProgram& program);

struct GlProgramText {
    std::string version;                     // the first line of each shader
    std::string vertex, fragment, geometry;  // no geometry: empty
};

// A program of Ivra's own; trouble with it ends Ivra. The binary of a retrievable one can be kept.
GlProgram gl_link_program(const GlProgramText& text, bool retrievable);

}  // namespace ivra
