// A filter's shader file contains a vertex shader and a fragment shader. These functions turn each shader
// into a text for the compiler.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "host/render/filter/preset.h"

namespace ivra {

// Turns each parameter's "uniform float NAME;" into a constant. Declarations that are spelled differently
// stay uniforms.
std::string filter_inline_parameters(std::string source, const std::vector<FilterParameter>& parameters);

// Returns a stage's text for the compiler. `stage` is "VERTEX" or "FRAGMENT", and is defined as a macro in
// the text. Compiler errors still show the line numbers of the filter's file.
std::string filter_prepare_source(std::string source, std::string_view stage);

// The first error in a compiler's log, which may be pages long.
std::string filter_first_error(const std::string& log);

}  // namespace ivra
