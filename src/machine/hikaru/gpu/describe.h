// Describes the records of a display list, for traces and error messages.
#pragma once

#include <string>

#include "machine/hikaru/gpu/display_list.h"

namespace ivra::hikaru {

std::string describe_viewport(const Viewport& viewport);
std::string describe_texhead(const Texhead& texhead);
std::string describe_light(const LightSet& lightset);  // a line for each light that is on

}  // namespace ivra::hikaru
