// A game's bezel: the artwork around its screen, with a transparent hole where the game's picture goes.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "host/render/image.h"
#include "host/render/placement.h"

namespace ivra {

struct BezelPicture {
    Image image;
    BezelHole hole;
};

// Reads GAME_bezel.png. GAME_bezel.info beside it may describe the hole; otherwise the hole is where the
// picture is transparent. Prints an error line and returns an empty value if a file cannot be read or the
// bezel would hide the game.
std::optional<BezelPicture> load_bezel(const std::string& file, uint32_t largest_texture);

// The transparent area that contains the image's centre. Empty if the centre is not transparent.
std::optional<BezelHole> find_hole(const Image& image);

// Reads the hole from a description: a JSON object with the margins around the hole, `left`, `top`, `right`
// and `bottom`, and the size of the picture in which they were measured, `width` and `height`.
std::optional<BezelHole> described_hole(std::string_view description, const Image& image);

}  // namespace ivra
