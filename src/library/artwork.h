// Finds the pictures that a player has for a game: GAME_title.png, GAME_logo.png and GAME_bezel.png.
#pragma once

#include <string>
#include <string_view>

namespace ivra {

// Returns the path of the game's picture. `kind` is "title", "logo" or "bezel". If the game has no such
// picture, returns the picture of `fallback_game`, which may be empty. Empty if neither exists. Ignores case
// in file names.
std::string find_artwork(const std::string& folder, std::string_view game, std::string_view kind,
                         std::string_view fallback_game);

}  // namespace ivra
