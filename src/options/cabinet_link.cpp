/*
 * Decides which network link a game starts with. choose_link() uses the player's settings unless
 * IVRA_NETBD is set; then mode, port, next cabinet and number all come from the environment, and
 * the settings are ignored.
 */
#include "options/cabinet_link.h"

#include <cstdio>
#include <cstdlib>

#include "base/environment.h"
#include "options/setting_values.h"

namespace ivra {

namespace {

std::optional<NetBoardMode> parse_net_board(const std::string& mode) {
    if (mode == "none") return NetBoardMode::None;
    if (mode == "loop") return NetBoardMode::Loop;
    if (mode == "ring") return NetBoardMode::Ring;
    return {};
}

// Returns this cabinet's number in the link. Returns 0 if the number is missing or invalid. The game then
// keeps its own link settings.
uint8_t read_cabinet_number() {
    constexpr int most_cabinets = 8;
    const std::string text_given = env_text("IVRA_NETBD_CABINET");
    const auto number = parse_whole_number(text_given, 1, most_cabinets);
    // The length check refuses longer spellings of a valid number, such as "08".
    if (number && text_given.size() == 1) return static_cast<uint8_t>(*number);
    if (std::getenv("IVRA_NETBD_CABINET")) {
        std::fprintf(stderr, "ERROR: IVRA_NETBD_CABINET=%s: not 1 to %u: settings left as they are\n",
                     text_given.c_str(), most_cabinets);
    }
    return 0;
}

}  // namespace

NetLinkSettings choose_link(const NetLinkSettings& settings, const Game& game) {
    NetLinkSettings none;
    none.cabinet = 0;
    // Cabinet number 0 marks the result for a game that can't link cabinets.
    if (!std::getenv("IVRA_NETBD")) return game.link_cabinets != 0 ? settings : none;
    const std::string mode_text = env_text("IVRA_NETBD"), port_text = env_text("IVRA_NETBD_PORT");
    const auto mode = parse_net_board(mode_text);
    // A missing port means the standard one, but an invalid port isn't replaced: it refuses the
    // whole link, as an unknown mode does.
    const auto port = std::getenv("IVRA_NETBD_PORT") ? parse_port(port_text) : standard_link_port;
    // The cabinet number is read only once mode and port are valid. A wrong number is reported but
    // doesn't prevent the link.
    if (mode && port)
        return {.board = *mode,
                .port = *port,
                .next = env_text("IVRA_NETBD_NEXT"),
                .cabinet = read_cabinet_number()};
    std::fprintf(
        stderr,
        "ERROR: IVRA_NETBD=%s IVRA_NETBD_PORT=%s: not right (none, loop or ring; a port): no network board\n",
        mode_text.c_str(), port_text.c_str());
    return none;
}

}  // namespace ivra
