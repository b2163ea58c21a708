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

// Reads a bezel from GAME_bezel.png. If there is a GAME_bezel.info next to this file, it describes the hole.
// Otherwise, the hole is where the picture is transparent. Prints an error line and returns an empty value if
// a file cannot be read or the bezel would hide the game.
std::optional<BezelPicture> load_bezel(const std::string& file, uint32_t largest_texture);

// The transparent area that contains the image's centre. Empty if the centre is not transparent.
std::optional<BezelHole> find_hole(const Image& image);

// Reads the hole from the text of GAME_bezel.info, a JSON object. `left`, `top`, `right` and `bottom` are the
// margins around the hole. `width` and `height` are the size of the whole bezel, in the same units.
std::optional<BezelHole> described_hole(std::string_view description, const Image& image);

}  // namespace ivra
