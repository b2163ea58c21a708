// A game's bezel: the artwork around its screen, with a transparent hole where the game's picture goes.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "host/render/placement.h"
#include "host/render/png.h"

namespace ivra {

struct BezelPicture {
    Image image;
    BezelHole hole;
};

// The hole is where the file's description says, GAME_bezel.info, or where the picture is transparent. None,
// after one error line, when the file cannot be read or the bezel would hide the game.
std::optional<BezelPicture> load_bezel(const std::string& file, uint32_t largest_texture);

// The transparent area around the picture's middle.
std::optional<BezelHole> find_hole(const Image& image);
// A description is a JSON object: the size it was measured in, and the margins around the hole.
std::optional<BezelHole> described_hole(std::string_view json, const Image& image);

}  // namespace ivra
