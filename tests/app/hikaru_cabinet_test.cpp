/*
 * Checks how a Hikaru cabinet's stored settings are prepared: its place in the link, its seat, and
 * the first contents of its EEPROM. The link and new-cabinet tests work on a bare 128-byte array,
 * and the link test compares all of it, so a stray write elsewhere fails too. The seat test needs
 * a whole board and judges the outcome by the text that is printed.
 */
#include "app/hikaru_cabinet.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <array>

#include "base/bytes.h"
#include "machine/hikaru/scripted_board.h"

namespace ivra::hikaru {
namespace {

using Eeprom = std::array<uint8_t, 128>;
constexpr unsigned link_byte = 9;

TEST(HikaruCabinet, ItsPlaceInTheLinkStandsInBothPages) {
    using Mode = NetBoardMode;
    // In a ring of 4, cabinet 1 gets the value 1 and cabinet 3 gets 2. Without a network board,
    // cabinet 1 turns a stored 2 into 0, but cabinet 0 leaves the 2 as it was.
    const struct {
        Mode board;
        uint8_t cabinet;
        uint32_t linked_cabinets;
        uint8_t before, after;
    } cases[] = {
        {Mode::Loop, 3, 2, 0, 1}, {Mode::Ring, 1, 4, 0, 1}, {Mode::Ring, 3, 4, 0, 2},
        {Mode::None, 1, 4, 2, 0}, {Mode::None, 0, 4, 2, 2}, {Mode::Ring, 2, 0, 0, 0},  // the game has no link
    };
    for (const auto& [mode, cabinet, linked_cabinets, before, after] : cases) {
        Eeprom eeprom{};
        set_backup_bits(eeprom, link_byte, 0, 8, before);
        Eeprom expected{};
        set_backup_bits(expected, link_byte, 0, 8, after);
        Game game;
        game.link_cabinets = linked_cabinets;
        NetLinkSettings link;
        link.board = mode;
        link.cabinet = cabinet;
        set_up_link(eeprom, game, link);
        EXPECT_EQ(eeprom, expected) << int(mode) << ", cabinet " << int(cabinet);
    }
}

TEST(HikaruCabinet, SeatIsWrittenOrToldWhyNot) {
    const LinkSeat in_eeprom{.in = SeatStore::Mie, .byte = 20}, in_ram{.in = SeatStore::Backup, .byte = 20};
    const struct {
        LinkSeat place;
        uint8_t cabinet;
        bool keeps_settings;
        const char* told;
    } cases[] = {
        {in_eeprom, 2, true, "network board: seat 2\n"},
        {in_eeprom, 3, true, "links 2 cabinets at most: cabinet 3 keeps the seat it had\n"},
        {in_eeprom, 0, true, ""},
        {{}, 2, true, ""},
        {in_ram, 2, true, "the seat waits for the settings the game makes at its first power-on\n"},
        {in_ram, 2, false, "no save folder to keep the seat of cabinet 2 in\n"},
    };
    for (const auto& [place, cabinet, keeps_settings, told] : cases) {
        Game game = scripted_game({});
        game.link_cabinets = 2;
        game.link_seat = place;
        Options options;  // no network board, because set_up_seat() does not need it
        options.link.cabinet = cabinet;
        Hikaru board(game, options);
        // Set only after the board was built, so that the board has no network hardware while
        // set_up_seat() still sees a ring.
        options.link.board = NetBoardMode::Ring;
        testing::internal::CaptureStdout();
        testing::internal::CaptureStderr();
        set_up_seat(board, game, options.link, keeps_settings);
        const std::string text =
            testing::internal::GetCapturedStdout() + testing::internal::GetCapturedStderr();
        // Every text ends with an empty string, so the silent cases also need the comparison of
        // emptiness.
        EXPECT_TRUE(text.ends_with(told) && text.empty() == std::string(told).empty()) << text;
    }
}

TEST(HikaruCabinet, NewOneHasTheSettingsOfTheGamesList) {
    Eeprom eeprom{};
    Game game;
    set_up_new_cabinet(eeprom, game);
    // A game without EEPROM contents in its entry leaves the array untouched.
    EXPECT_EQ(eeprom, Eeprom());
    game.mie_eeprom.assign(128, 7);
    set_up_new_cabinet(eeprom, game);
    EXPECT_EQ(std::ranges::count(eeprom, 7), 128);
}

}  // namespace
}  // namespace ivra::hikaru
