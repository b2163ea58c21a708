// How a game's cabinet is linked to others.
#pragma once

#include "library/game.h"
#include "options/net_link_settings.h"

namespace ivra {

// If IVRA_NETBD is set, returns the link that it and related variables choose, even for a game that cannot
// link cabinets. Otherwise returns the link in the settings, or no link if the game cannot link cabinets.
NetLinkSettings choose_link(const NetLinkSettings& settings, const Game& game);

}  // namespace ivra
