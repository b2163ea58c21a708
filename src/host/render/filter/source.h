// The shader file of a filter's pass becomes the texts of its two stages.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "host/render/filter/preset.h"

namespace ivra {

// "uniform float NAME;" becomes a constant. Otherwise spelled declarations stay uniforms.
std::string filter_inline_parameters(std::string source, const std::vector<FilterParameter>& parameters);

// With "VERTEX" or "FRAGMENT" defined. Errors are told with the file's own line numbers.
std::string filter_prepare_source(std::string source, std::string_view stage);

// A compiler may have pages of objections; the first error tells enough.
std::string filter_first_error(const std::string& log);

}  // namespace ivra
