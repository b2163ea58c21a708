// The cabinet numbers and ports that the player can choose for a link, on the Link page and in the bar.
#pragma once

#include <array>
#include <string_view>

namespace ivra {

inline constexpr std::array<std::string_view, 8> cabinet_numbers = {"1", "2", "3", "4", "5", "6", "7", "8"};
inline constexpr std::array<std::string_view, 8> cabinet_labels = {"1 · master", "2", "3", "4",
                                                                   "5",          "6", "7", "8"};
inline constexpr std::array<std::string_view, 8> usual_ports = {"13404", "13405", "13406", "13407",
                                                                "13408", "13409", "13410", "13411"};

}  // namespace ivra
