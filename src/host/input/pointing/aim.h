// Where a player points in the game's picture, with a light gun or with the mouse.
#pragma once

#include <array>
#include <optional>

namespace ivra {

struct Aim {
    double x = 0.5, y = 0.5;  // fractions of the picture
    bool off_screen = false;
    std::array<bool, 5> buttons{};  // left, middle, right, side, extra

    bool operator==(const Aim&) const = default;
};
using Aims = std::array<std::optional<Aim>, 2>;  // empty if the player is not pointing

}  // namespace ivra
