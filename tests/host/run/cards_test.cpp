#include "host/run/cards.h"

#include <gtest/gtest.h>

#include <filesystem>

#include "base/temporary_folder.h"

namespace ivra {
namespace {

// The game's side: a command without a right check byte would be refused.
void ask(CardReader& reader, uint8_t command, const std::string& data) {
    const auto length = static_cast<uint8_t>(data.size() + 6);
    uint8_t check = length ^ command ^ 0x03;
    for (const uint8_t byte : {uint8_t{0x02}, length, command, uint8_t{0}, uint8_t{0}, uint8_t{0}})
        reader.receive(byte);
    for (const char byte : data) {
        reader.receive(static_cast<uint8_t>(byte));
        check ^= static_cast<uint8_t>(byte);
    }
    for (const uint8_t byte : {uint8_t{0x03}, check, uint8_t{0x05}}) reader.receive(byte);
}

TEST(Cards, KeyMovesTheCardThatTheSettingsName) {
    const TemporaryFolder folder;
    ASSERT_TRUE(write_card_file(folder / "pilot.card", {}));
    Settings settings;
    settings.sections["players.game"] = {{"card", "pilot"}, {"card", "gone"}};

    EXPECT_EQ(move_card(nullptr), "No card reader on this cabinet");
    CardReader reader;
    EXPECT_EQ(move_card(&reader), "No card in hand: choose one in FILE > Card in hand");
    hand_out_card(&reader, folder.path(), settings, "game");
    EXPECT_EQ(move_card(&reader), "The card slot is closed");
    ask(reader, 0xD0, "1");
    EXPECT_EQ(move_card(&reader), "Card inserted: pilot");
    EXPECT_EQ(move_card(&reader), "Card removed: pilot");

    std::filesystem::remove(folder / "pilot.card");
    EXPECT_EQ(move_card(&reader), "The card pilot cannot be read");
    ask(reader, 0xB0, "");
    EXPECT_EQ(move_card(&reader), "The card is inside the reader");
    ask(reader, 0x80, "");
    EXPECT_EQ(move_card(&reader), "Card removed: card-1");
}

}  // namespace
}  // namespace ivra
