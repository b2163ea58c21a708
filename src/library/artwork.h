// The pictures that a player keeps for the games: GAME_title.png, GAME_logo.png, GAME_bezel.png.
#pragma once

#include <string>
#include <string_view>

namespace ivra {

// The path of the game's picture of this kind, or of the fallback game's picture if the game has none. Empty
// if neither exists. Capital and small letters count as the same, and `fallback_game` may be empty.
std::string find_artwork(const std::string& folder, std::string_view game, std::string_view kind,
                         std::string_view fallback_game);

}  // namespace ivra
