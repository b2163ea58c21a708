// How a game's cabinet is linked to others.
#pragma once

#include "library/game.h"
#include "options/net_link_settings.h"

namespace ivra {

// The link that IVRA_NETBD and related variables choose, for any game. Without IVRA_NETBD, the link in the
// settings, if the game can link cabinets.
NetLinkSettings choose_link(const NetLinkSettings& settings, const Game& game);

}  // namespace ivra
