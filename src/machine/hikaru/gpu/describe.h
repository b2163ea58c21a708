// What the graphics chips' traces and messages say of the records of a display list.
#pragma once

#include <string>

#include "machine/hikaru/gpu/display_list.h"

namespace ivra {

std::string describe_viewport(const HikaruViewport& viewport);
std::string describe_texhead(const HikaruTexhead& texhead);
std::string describe_light(const HikaruLightSet& lightset);  // a line for each light that is on

}  // namespace ivra
