// The icon of Ivra's window, for panels and window lists.
#pragma once

#include <cstdint>
#include <vector>

namespace ivra {

inline constexpr int window_icon_side = 64;

std::vector<uint8_t> window_icon();  // red, green, blue, alpha, top row first

}  // namespace ivra
