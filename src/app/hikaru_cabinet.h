// How a Hikaru's cabinet is set up before it is switched on. Its MIE keeps that in an EEPROM.
#pragma once

#include <cstdint>
#include <span>

#include "library/game.h"
#include "library/settings_block.h"
#include "machine/hikaru/hikaru.h"
#include "options/net_link_settings.h"

namespace ivra::hikaru {

using MieEeprom = std::span<uint8_t, 2 * settings_page_bytes>;

// Gives a cabinet that was never switched on what the games list says.
void set_up_new_cabinet(MieEeprom eeprom, const Game& game);

// Tells the game which place its cabinet has in the link.
void set_up_link(MieEeprom eeprom, const Game& game, const NetLinkSettings& link);

// The same where the game keeps a seat of its own. A game that was never switched on has first to write its
// settings, and to be switched on again; so they must be kept.
void set_up_seat(Hikaru& board, const Game& game, const NetLinkSettings& link, bool keeps_settings);

}  // namespace ivra::hikaru
