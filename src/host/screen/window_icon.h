// The picture of Ivra's window in lists and on panels.
#pragma once

#include <cstdint>
#include <vector>

namespace ivra {

inline constexpr int window_icon_side = 64;

std::vector<uint8_t> window_icon();  // red, green, blue, alpha, top row first

}  // namespace ivra
