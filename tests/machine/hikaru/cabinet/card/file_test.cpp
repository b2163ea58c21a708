/*
 * Checks how cards travel between memory and their files: which file sizes are read, when the
 * ".bak" copy stands in for the card, when a write renews that copy or is refused, and how card
 * names become paths. The fixture gives each test a folder of its own and can plant damaged cards
 * there directly.
 */
#include "machine/hikaru/cabinet/card/file.h"

#include <gtest/gtest.h>

#include <filesystem>

#include "base/temporary_folder.h"

namespace ivra::hikaru {
namespace {

// Different arguments give unequal cards, which shows later which of them a file holds. Track 1
// stays as Card sets it up.
Card card_of(uint8_t first_track) {
    Card card;
    card.tracks[0] = CardTrack::with(std::array{first_track, uint8_t{7}});
    card.tracks[2] = CardTrack::with({});
    return card;
}

// One flipped bit in the check is enough to make the track invalid while its data stays. The card
// is passed by value, so the caller's own is unchanged.
Card damaged(Card card, unsigned track) {
    card.tracks[track].check ^= 1;
    return card;
}

struct CardFile : testing::Test {
    // Stores the card's bytes as they are. Going through write_card_file could refuse a damaged
    // card or create a copy.
    void write(const std::string& name, const Card& card) {
        folder.write(name, {reinterpret_cast<const char*>(&card), sizeof card});
    }

    TemporaryFolder folder;
    // Built from `folder`, so it must be declared after it.
    const std::string path = folder / "pilot.card";
};

TEST_F(CardFile, HoldsTracksOrTheirDataAlone) {
    // 207 bytes are three tracks of 69 data bytes without their checks, which the reader of the
    // file then has to work out.
    folder.write("pilot.card", std::string(207, '\0'));
    const auto card = read_card_file(path);
    ASSERT_TRUE(card);
    for (const CardTrack& track : card->tracks) {
        EXPECT_TRUE(track.is_valid());
        EXPECT_EQ(track.check, 0xFF);
    }
    testing::internal::CaptureStderr();
    // The message speaks of 217 bytes, not 300: one byte beyond the longest valid size is enough
    // to refuse a file.
    folder.write("pilot.card", std::string(300, '\0'));
    EXPECT_FALSE(read_card_file(path));
    EXPECT_EQ(testing::internal::GetCapturedStderr(),
              "card: file '" + path + "' holds 217 bytes, 216 or 207 expected\n");
}

TEST_F(CardFile, CopyStandsInForADamagedCard) {
    write("pilot.card", damaged(card_of(1), 0));
    EXPECT_EQ(load_card_file(path), damaged(card_of(1), 0));  // better than no card
    write("pilot.card.bak", damaged(card_of(2), 1));
    EXPECT_EQ(load_card_file(path), damaged(card_of(1), 0));
    write("pilot.card.bak", card_of(2));
    EXPECT_EQ(load_card_file(path), card_of(2));
    std::filesystem::remove(path);
    EXPECT_EQ(load_card_file(path), card_of(2));
}

TEST_F(CardFile, KeepsTheLastGoodCardAsItsCopy) {
    const auto copy = [this] { return read_card_file(path + ".bak"); };
    ASSERT_TRUE(write_card_file(path, card_of(1)));
    // Writing the same card again must not make a copy. Only the different card 2 moves card 1
    // there.
    ASSERT_TRUE(write_card_file(path, card_of(1)));
    EXPECT_FALSE(copy());
    ASSERT_TRUE(write_card_file(path, card_of(2)));
    EXPECT_EQ(copy(), card_of(1));

    // A damaged card in the file is overwritten but never becomes the copy, so card 1 remains
    // there.
    write("pilot.card", damaged(card_of(3), 0));
    ASSERT_TRUE(write_card_file(path, card_of(4)));
    EXPECT_EQ(copy(), card_of(1));
    EXPECT_EQ(read_card_file(path), card_of(4));
}

TEST_F(CardFile, DamagedTrackReplacesNoGoodOne) {
    write("pilot.card", card_of(1));
    EXPECT_FALSE(write_card_file(path, damaged(card_of(2), 2)));
    EXPECT_EQ(read_card_file(path), card_of(1));

    write("pilot.card", damaged(card_of(1), 2));
    EXPECT_TRUE(write_card_file(path, damaged(card_of(2), 2)));  // the same track was damaged before
    EXPECT_EQ(read_card_file(path), damaged(card_of(2), 2));
}

TEST(CardName, StaysInItsFolder) {
    // A dot is escaped only at the start of a name, a slash anywhere, so "../../x" stays one file
    // name within the folder.
    const std::pair<const char*, const char*> cases[] = {
        {"card-1", "cards/card-1.card"},
        {"A B.C", "cards/A B.C.card"},
        {"../../x", "cards/%2E.%2F..%2Fx.card"},
        {"a:b?", "cards/a%3Ab%3F.card"},
        {"..", "cards/%2E..card"},
    };
    for (const auto& [name, path] : cases) EXPECT_EQ(card_file_path("cards", name), path);
    EXPECT_EQ(card_file_path("", "card-1"), "");
    EXPECT_EQ(card_name("cards/A B.C.card"), "A B.C");
}

}  // namespace
}  // namespace ivra::hikaru
