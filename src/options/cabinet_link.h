// How a game's cabinet is linked to others.
#pragma once

#include "library/game.h"
#include "options/net_link_settings.h"

namespace ivra {

// The settings' link for a game that links cabinets, or what IVRA_NETBD and its like choose for any game.
NetLinkSettings choose_link(const NetLinkSettings& settings, const Game& game);

}  // namespace ivra
