/*
 * Follows one card reader through a single sequence of moves and checks the message that
 * move_card() returns for each. Every step relies on the state that the earlier ones left, so the
 * order matters.
 */
#include "host/run/cards.h"

#include <gtest/gtest.h>

#include <filesystem>

#include "machine/hikaru/cabinet/card/terminal.h"

namespace ivra {
namespace {

TEST(Cards, KeyMovesTheCardThatTheSettingsName) {
    CardTerminal game;
    ASSERT_TRUE(write_card_file(game.folder / "pilot.card", {}));
    std::string kept;
    // Records the name that is passed on when the card in hand changes. It stays empty on
    // insertion and is set on removal.
    const auto move_card = [&](CardReader* reader) {
        return ivra::move_card(reader, [&](const std::string& card) { kept = card; });
    };
    Settings settings;
    // Only the first of the two cards has a file.
    settings.sections["players.game"] = {{"card", "pilot"}, {"card", "gone"}};

    EXPECT_EQ(move_card(nullptr), "No card reader on this cabinet");
    EXPECT_EQ(move_card(&game.reader), "No card in hand: choose one in FILE > Card in hand");
    hand_out_card(&game.reader, game.folder.path(), settings, "game");
    EXPECT_EQ(move_card(&game.reader), "The card slot is closed");
    game.ask(0xD0, "1");
    EXPECT_EQ(move_card(&game.reader), "Card inserted: pilot");
    EXPECT_EQ(kept, "");
    EXPECT_EQ(move_card(&game.reader), "Card removed: pilot");
    EXPECT_EQ(kept, "pilot");

    // The card is still in hand, but inserting it has to read its file again.
    std::filesystem::remove(game.folder / "pilot.card");
    EXPECT_EQ(move_card(&game.reader), "The card pilot cannot be read");
    // The reader now holds a new card, which the player can take only once the game has ejected it
    // with 0x80.
    game.ask(0xB0);
    EXPECT_EQ(move_card(&game.reader), "The card is inside the reader");
    game.ask(0x80);
    EXPECT_EQ(move_card(&game.reader), "Card removed: card-1");
    EXPECT_EQ(kept, "card-1");
}

}  // namespace
}  // namespace ivra
