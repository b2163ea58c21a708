// The menu's own font, which the build puts into the program.
#pragma once

#include <cstdint>
#include <span>

namespace ivra {

std::span<const uint8_t> menu_font();

}  // namespace ivra
