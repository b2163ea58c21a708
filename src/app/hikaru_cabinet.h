// Sets up a Hikaru cabinet before it is switched on. The cabinet's MIE keeps the settings in an EEPROM.
#pragma once

#include <cstdint>
#include <span>

#include "library/game.h"
#include "library/settings_block.h"
#include "machine/hikaru/hikaru.h"
#include "options/net_link_settings.h"

namespace ivra::hikaru {

using MieEeprom = std::span<uint8_t, 2 * settings_page_bytes>;

// Writes the settings from the games list. Call this for a cabinet that has never been switched on.
void set_up_new_cabinet(MieEeprom eeprom, const Game& game);

// Writes the cabinet's role in the link: none, master or slave.
void set_up_link(MieEeprom eeprom, const Game& game, const NetLinkSettings& link);

// Writes the cabinet's "seat" into the game's settings. The seat is the cabinet's number in the link.
//
// If the game has not written its settings yet, the board adds the seat later and restarts the game. This
// only works if the settings are saved. If `keeps_settings` is false, prints an error line instead.
void set_up_seat(Hikaru& board, const Game& game, const NetLinkSettings& link, bool keeps_settings);

}  // namespace ivra::hikaru
