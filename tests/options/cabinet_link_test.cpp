/*
 * Checks how choose_link() settles the network board from the settings, the game and the
 * environment. The settings hold only for a game that links cabinets, while valid variables enable
 * a board for any game.
 */
#include "options/cabinet_link.h"

#include <gtest/gtest.h>

#include "base/environment_variable.h"

namespace ivra {
namespace {

TEST(CabinetLink, EnvironmentChoosesForAnyGame) {
    Game linked, alone;
    linked.link_cabinets = 4;
    const NetLinkSettings settings{.board = NetBoardMode::Ring, .port = 5, .next = "host", .cabinet = 2};
    EXPECT_EQ(choose_link(settings, linked), settings);
    EXPECT_EQ(choose_link(settings, alone).board, NetBoardMode::None);

    struct Case {
        const char *board, *port, *cabinet;
        NetLinkSettings expected;
    };
    // Expected where the board or the port is wrong: then the other variables do not count either,
    // not even the next host. A wrong cabinet number only becomes 0. A port given as nullptr means
    // 13404 and not the 5 of the settings, but an empty one is an error.
    const NetLinkSettings none{.board = NetBoardMode::None, .port = 13404, .next = "", .cabinet = 0};
    const Case cases[] = {
        {"ring", "2000", "8", {NetBoardMode::Ring, 2000, "x", 8}},
        {"loop", nullptr, nullptr, {NetBoardMode::Loop, 13404, "x", 0}},
        {"loop", nullptr, "9", {NetBoardMode::Loop, 13404, "x", 0}},
        {"none", nullptr, "01", {NetBoardMode::None, 13404, "x", 0}},
        {"Ring", "2000", "8", none},
        {"ring", "70000", "8", none},
        {"ring", "", "8", none},
    };
    for (const auto& [board, port, cabinet, expected] : cases) {
        const EnvironmentVariable chosen[] = {{"IVRA_NETBD", board},
                                              {"IVRA_NETBD_PORT", port},
                                              {"IVRA_NETBD_CABINET", cabinet},
                                              {"IVRA_NETBD_NEXT", "x"}};
        EXPECT_EQ(choose_link(settings, alone), expected) << board;
    }
}

}  // namespace
}  // namespace ivra
