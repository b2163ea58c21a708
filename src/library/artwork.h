// Finds the pictures that a player has for a game: GAME_title.png, GAME_logo.png and GAME_bezel.png.
#pragma once

#include <string>
#include <string_view>

namespace ivra {

// Returns the path of the picture for `game`, or else for `fallback_game`, which can be "". Empty if there is
// none. `kind` is "title", "logo" or "bezel". Ignores case in file names.
std::string find_artwork(const std::string& folder, std::string_view game, std::string_view kind,
                         std::string_view fallback_game);

}  // namespace ivra
