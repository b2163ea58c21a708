// How a game's cabinet is linked to others.
#pragma once

#include "library/game.h"
#include "options/net_link_settings.h"

namespace ivra {

// Returns the link from the settings, or no link if the game cannot link cabinets. The environment variable
// IVRA_NETBD overrides both.
NetLinkSettings choose_link(const NetLinkSettings& settings, const Game& game);

}  // namespace ivra
