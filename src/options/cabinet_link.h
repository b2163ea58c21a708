// How a game's cabinet is linked to others.
#pragma once

#include "library/game.h"
#include "options/net_link_settings.h"

namespace ivra {

// Returns the link that the player has chosen in the settings, or no link if the game cannot link cabinets.
// If the environment variable IVRA_NETBD is set, the link from the environment replaces the settings for
// every game.
NetLinkSettings choose_link(const NetLinkSettings& settings, const Game& game);

}  // namespace ivra
