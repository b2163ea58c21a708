/*
 * Checks how the controls of a game description turn a cabinet's switches and analog channels into
 * the four port words and four analog bytes that the board reads. In the JSON, a port such as
 * "2.5" means bit 5 of word 2.
 */
#include "machine/gaelco/port_inputs.h"

#include <gtest/gtest.h>

#include "library/game_fixture.h"

namespace ivra {
namespace {

TEST(PortInputs, HoldWhatTheListSendsThere) {
    GameList games;
    ASSERT_TRUE(load_text(games, list_of(R"({
        "name": "ports", "mach": "gaelco3d", "title": "Ports", "sections": [{}], "grounded": ["3.7", "1.0"],
        "controls": [
            {"name": "Start", "id": "start", "switch": "1P START", "role": "start", "port": "0.2"},
            {"name": "Shot", "id": "shot", "switch": "2P PUSH1", "role": "button1", "player": 2,
             "port": "2.5"},
            {"name": "Gears", "id": "gear", "role": "gear", "port": "0.4", "positions": [
                {"name": "Low", "switches": []}, {"name": "High", "switches": ["1P PUSH8"]}]},
            {"name": "Wheel", "id": "steer", "analog": 1, "low": "left", "role": "steer", "span": [16, 240]},
            {"name": "Brake", "id": "brake", "analog": 3, "low": "released", "role": "brake",
             "span": [255, 0]}]})")));
    const std::optional<Game> game = game_description(games, "ports");
    ASSERT_TRUE(game);
    const auto mask = [&](size_t control) { return game->controls[control].jvs_switch.mask; };

    CabinetInputs cabinet;
    cabinet.analog[0] = 0;  // no control uses this channel
    cabinet.analog[3] = 0;
    PortInputs inputs = port_inputs(*game, cabinet);
    // The grounded inputs "1.0" and "3.7" are set although nothing is pressed: bit 0 of word 1 and
    // bit 7 of word 3.
    EXPECT_EQ(inputs.words, (std::array<uint16_t, 4>{0, 0x01, 0, 0x80}));
    // Channels without a control give 0x80, whatever the cabinet sends. The wheel rests in the
    // middle of 16 to 240, and the released brake at 255.
    EXPECT_EQ(inputs.analog, (std::array<uint8_t, 4>{0x80, 128, 0x80, 255}));

    cabinet.switches[0] = mask(0) | game->controls[2].positions[1].switches[0].mask;
    cabinet.switches[1] = mask(1);
    cabinet.analog[1] = 0xFFFF;
    cabinet.analog[3] = 0x4000;
    inputs = port_inputs(*game, cabinet);
    // 0x14 is Start in bit 2 together with the high gear in bit 4.
    EXPECT_EQ(inputs.words, (std::array<uint16_t, 4>{0x14, 0x01, 0x20, 0x80}));
    // The brake's span runs downwards: a quarter of the way from 255 to 0 is 255 - 64 = 191.
    EXPECT_EQ(inputs.analog, (std::array<uint8_t, 4>{0x80, 240, 0x80, 191}));

    // Player 1 presses PUSH1, and player 2 presses START. This has no effect, because the game uses START
    // only from player 1, and PUSH1 only from player 2.
    cabinet.switches = {mask(1), mask(0)};
    EXPECT_EQ(port_inputs(*game, cabinet).words, (std::array<uint16_t, 4>{0, 0x01, 0, 0x80}));
}

}  // namespace
}  // namespace ivra
