/*
 * Checks how write_seat puts a cabinet's number into a game's EEPROM without spoiling the
 * checksums around it. The helpers build a game for up to four cabinets and the settings of one
 * cabinet in a ring. Each test then compares single words before and after a write, because the
 * boards keep the number and its checksum in different ways.
 */
#include "machine/gaelco3d/seat.h"

#include <gtest/gtest.h>

#include <array>

#include "base/bytes.h"

namespace ivra::gaelco3d {
namespace {

using Eeprom = std::array<uint8_t, 512>;

uint16_t word(const Eeprom& eeprom, size_t place) {
    return load_le<uint16_t>(&eeprom[2 * place]);
}
void set(Eeprom& eeprom, size_t place, uint16_t value) {
    store_le<uint16_t>(&eeprom[2 * place], value);
}

Game game_on(const char* board, uint16_t byte) {
    Game game;
    game.mach = board;
    game.link_cabinets = 4;
    game.link_seat = {.in = SeatStore::Eeprom, .byte = byte, .shift = 1, .bits = 3, .first = 0};
    return game;
}
NetLinkSettings ring(uint8_t cabinet) {
    return {.board = NetBoardMode::Ring, .port = 1, .next = "", .cabinet = cabinet};
}

TEST(Gaelco3dSeat, IsWrittenWhereTheSettingsAddUp) {
    // Byte 0x1F1 is the high half of word 248. Cabinet 4 is stored as 3 in bits 1 to 3, so 0xFF
    // becomes 0xF7; a lone cabinet is stored as 0, which gives 0xF1.
    const Game game = game_on("gaelco3d", 0x1F1);
    Eeprom eeprom{};
    set(eeprom, 247, 0x1234);
    set(eeprom, 248, 0xFF55);
    // Word 246 should hold the inverted sum of the settings but is still 0, so the write must be
    // refused.
    const Eeprom unsound = eeprom;
    EXPECT_FALSE(write_seat(eeprom, game, ring(2)));
    EXPECT_EQ(eeprom, unsound);
    EXPECT_TRUE(write_seat(eeprom, game, {})) << "nothing has to wait";

    set(eeprom, 246, static_cast<uint16_t>(~(0x1234 + 0xFF55)));
    EXPECT_TRUE(write_seat(eeprom, game, ring(4)));
    EXPECT_EQ(word(eeprom, 248), 0xF755);
    EXPECT_EQ(word(eeprom, 246), static_cast<uint16_t>(~(0x1234 + 0xF755)));
    const Eeprom fourth = eeprom;
    for (const uint8_t cabinet : {0, 5}) write_seat(eeprom, game, ring(cabinet));
    EXPECT_EQ(eeprom, fourth) << "no cabinet of this game";
    write_seat(eeprom, game, {});
    EXPECT_EQ(word(eeprom, 248), 0xF155) << "it stands alone again";

    write_seat(eeprom, game_on("gaelco3d", 0x1EC), ring(2));
    EXPECT_EQ(word(eeprom, 246), static_cast<uint16_t>(~(0x1234 + 0xF155))) << "the sum is no setting";
}

TEST(Gaelco3dSeat, IsWrittenAsEachBoardsGamesKeepIt) {
    Eeprom eeprom{};
    set(eeprom, 84, 0xFFFF);
    write_seat(eeprom, game_on("speedup", 0x10), ring(3));
    EXPECT_EQ(word(eeprom, 8), 4);
    EXPECT_EQ(word(eeprom, 82), 2);
    // Here 6 is the sum of the 4 and the 2 above, and word 84 is its complement.
    EXPECT_EQ(word(eeprom, 83), 6);
    EXPECT_EQ(word(eeprom, 84), 0xFFF9);

    eeprom = {};
    const Game surf = game_on("surfplnt", 466);
    write_seat(eeprom, surf, ring(3));
    EXPECT_EQ(word(eeprom, 232), 0);
    EXPECT_EQ(word(eeprom, 233), 2);
    write_seat(eeprom, surf, {});
    EXPECT_EQ(word(eeprom, 232), 1);
    EXPECT_EQ(word(eeprom, 233), 1);
    set(eeprom, 232, 0xFFFF);
    write_seat(eeprom, surf, ring(3));
    EXPECT_EQ(word(eeprom, 233), 1) << "the game has written no settings";
}

}  // namespace
}  // namespace ivra::gaelco3d
