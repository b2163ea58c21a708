/*
 * Prepares the settings of a Hikaru cabinet before its game runs. A new cabinet first gets the
 * EEPROM block from the games list, then set_up_link() changes the link role inside that block, so
 * the order matters. The seat is handled apart from the EEPROM, through the board itself.
 */
#include "app/hikaru_cabinet.h"

#include <algorithm>
#include <cstdio>

#include "machine/hikaru/cabinet/network/seat.h"

namespace ivra::hikaru {

namespace {

constexpr unsigned link_byte = 9;
enum LinkRole : uint8_t { NoLink, LinkMaster, LinkSlave };

void set_link_role(MieEeprom eeprom, LinkRole role) {
    set_backup_bits(eeprom, link_byte, 0, 8, role);
}

}  // namespace

void set_up_new_cabinet(MieEeprom eeprom, const Game& game) {
    // The block is copied whole or not at all: any other size, including an empty block, leaves
    // the EEPROM as it is.
    if (game.mie_eeprom.size() != eeprom.size()) return;
    std::ranges::copy(game.mie_eeprom, eeprom.begin());
    std::printf("mie_eeprom: the settings of a new cabinet\n");
}

void set_up_link(MieEeprom eeprom, const Game& game, const NetLinkSettings& link) {
    const unsigned cabinet = seat_number(link);
    if (cabinet == 0 || game.link_cabinets == 0) return;
    if (link.board == NetBoardMode::None) {
        // Without a network board, a cabinet that already has no link needs no write and no
        // message.
        if (eeprom[link_byte] == NoLink) return;
        set_link_role(eeprom, NoLink);
        std::printf("network board: none, the cabinet set back to NO LINK\n");
        return;
    }
    // Cabinet 1 is the master and any higher number a slave, so cabinet 3 gets LinkSlave, which is
    // 2.
    const bool is_master = cabinet == 1;
    set_link_role(eeprom, is_master ? LinkMaster : LinkSlave);
    std::printf("network board: cabinet %u of the link, the %s\n", cabinet, is_master ? "master" : "slave");
}

void set_up_seat(Hikaru& board, const Game& game, const NetLinkSettings& link, bool keeps_settings) {
    const unsigned cabinet = seat_number(link);
    if (link.board == NetBoardMode::None || cabinet == 0 || game.link_cabinets == 0 ||
        game.link_seat.in == SeatStore::None)
        return;
    if (cabinet > game.link_cabinets) {
        std::fprintf(stderr,
                     "ERROR: network board: %s links %u cabinets at most: cabinet %u keeps the seat it had\n",
                     game.title.c_str(), game.link_cabinets, cabinet);
        return;
    }
    // If the seat can be set now, nothing is left to wait for.
    if (board.netboard_set_seat()) return;
    if (!keeps_settings) {
        std::fprintf(stderr, "ERROR: network board: no save folder to keep the seat of cabinet %u in\n",
                     cabinet);
        return;
    }
    board.set_seat_later();
    std::printf("network board: the seat waits for the settings the game makes at its first power-on\n");
}

}  // namespace ivra::hikaru
