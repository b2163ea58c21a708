// Finds the pictures that a player has for a game: GAME_title.png, GAME_logo.png and GAME_bezel.png.
#pragma once

#include <string>
#include <string_view>

namespace ivra {

// Returns the path of the game's picture. If the game has no such picture, returns the path of the picture
// for `fallback_game`. Returns "" if neither game has a picture. `kind` is "title", "logo" or "bezel".
// `fallback_game` can be "". Ignores case in file names.
std::string find_artwork(const std::string& folder, std::string_view game, std::string_view kind,
                         std::string_view fallback_game);

}  // namespace ivra
