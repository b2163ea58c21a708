// How a game's cabinet is linked to others.
#pragma once

#include "library/game.h"
#include "options/net_link_settings.h"

namespace ivra {

// Returns the link that the player has chosen in the settings, or no link if the game cannot link cabinets.
// If the environment variable IVRA_NETBD is set, the environment chooses the link instead, even for games
// that cannot link cabinets.
NetLinkSettings choose_link(const NetLinkSettings& settings, const Game& game);

}  // namespace ivra
