/*
 * Plays both sides of the card reader. The game's side goes through CardTerminal: a command frame
 * is acknowledged, and an ENQ then fetches a result, a status byte and perhaps track data. The
 * player's side puts a card in hand, inserts it and takes it back with direct calls. The tests
 * then look at the card files, some of them only after the reader is gone, because its end also
 * saves cards. The last test feeds it random states and bytes.
 */
#include "machine/hikaru/cabinet/card/reader.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <random>

#include "base/at_once.h"
#include "base/state.h"
#include "machine/hikaru/cabinet/card/terminal.h"

namespace ivra::hikaru {
namespace {

using Bytes = CardTerminal::Bytes;
using Position = CardReader::Position;

// Fills the text up with zero bytes to the length of a track, as tracks are read back in full.
// Longer text would be cut.
std::string padded(std::string text) {
    text.resize(CardTrack::data_bytes);
    return text;
}

// Opens the slot, pushes the card in and reads it.
void push_card_in(CardTerminal& game, const std::string& path) {
    // The order matters: a card can't be inserted before command 0xD0 opens the slot, and it is
    // the read that brings the card inside. A failed ASSERT leaves only this function, so the
    // calling test goes on.
    ASSERT_TRUE(game.reader.set_card_in_hand(path));
    EXPECT_EQ(game.ask(0xD0, "1"), "00");
    ASSERT_TRUE(game.reader.insert_from_hand());
    EXPECT_EQ(game.ask(0x33, "000").substr(0, 2), "00");
    EXPECT_EQ(game.reader.position(), Position::Inside);
}

std::string new_card_file(const CardTerminal& game, const std::string& name, const std::string& text) {
    Card card;
    card.tracks[0] = CardTrack::with(Bytes(text.begin(), text.end()));
    EXPECT_TRUE(write_card_file(game.folder / name, card));
    return game.folder / name;
}

// Returns the whole track with its trailing zeros, to be compared with padded(). An unreadable
// file gives a text that shows up in the failure message.
std::string first_track(const std::string& path) {
    const auto card = read_card_file(path);
    return card ? std::string(card->tracks[0].data.begin(), card->tracks[0].data.end()) : "no card";
}

TEST(CardReader, AnswersFrames) {
    CardTerminal game;
    // An ENQ is answered even before the first command. The last byte is the XOR of those after
    // 0x02: 06 ^ 10 ^ 60 ^ 30 ^ 30 ^ 03 = 75.
    EXPECT_EQ(game.send({CardTerminal::enq}), (Bytes{0x02, 0x06, 0x10, 0x60, 0x30, 0x30, 0x03, 0x75}));
    Bytes damaged = CardTerminal::frame(0x20, "");
    // The right BCC is 06 ^ 20 ^ 03 = 25, so the flipped bit makes it the 24 of the message. Both
    // frames get a NAK, but the message comes only once.
    damaged.back() ^= 1;
    testing::internal::CaptureStderr();
    EXPECT_EQ(game.send(damaged), Bytes{CardTerminal::nak});
    EXPECT_EQ(game.send(damaged), Bytes{CardTerminal::nak});
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "card: bad frame, BCC 24\n");
    // The shortest frame has length 6. After this one the reader must still accept the next
    // command.
    EXPECT_EQ(game.send({0x02, 0x05}), Bytes());  // too short for a frame
    EXPECT_EQ(game.ask(0x20), "00");

    EXPECT_EQ(game.ask(0x40), "02");
    EXPECT_EQ(game.fetch(), "00");  // a repeated answer only reports the status
}

TEST(CardReader, AnswersCommands) {
    CardTerminal game;
    // The rows share one reader and must keep their order, as each starts from what the last one
    // left. The upper two bits of the status follow the slot, 01 closed and 10 open, so closing it
    // turns 0xBC into 0x7C. The same command can thus give two results: 0x80 is refused with the
    // slot closed and accepted once it is open, and a second 0xB0 is refused because a card is
    // already inside.
    const struct {
        uint8_t command;
        std::string data, answer;
        uint8_t status;
    } cases[] = {
        {0x10, "0", "00", 0x60},    {0x1C, "1", "00", 0x60},    {0x10, "", "02", 0x60},
        {0xE0, "x", "00", 0x60},    {0x33, "000", "02", 0x60},  {0x53, "000x", "02", 0x60},
        {0x7A, "\x14", "00", 0x60}, {0x7A, "\x15", "02", 0x60}, {0x7C, "", "02", 0x60},
        {0x80, "", "02", 0x60},     {0xC1, "9", "00", 0x60},    {0xC1, "0", "02", 0x60},
        {0xD0, "1", "00", 0xA0},    {0xD0, "1", "02", 0xA0},    {0xA0, "", "00", 0xA0},
        {0xB0, "", "00", 0xBC},     {0xB0, "", "02", 0xBC},     {0x7C, "", "00", 0xBC},
        {0xD0, "0", "00", 0x7C},    {0x80, "", "02", 0x7C},     {0xD0, "1", "00", 0xBC},
        {0x80, "", "00", 0xA1},     {0x33, "000", "02", 0xA1},  {0x99, "", "02", 0xA1},
    };
    for (const auto& test : cases) {
        EXPECT_EQ(game.ask(test.command, test.data), test.answer)
            << std::hex << int{test.command} << test.data;
        EXPECT_EQ(game.status, test.status) << std::hex << int{test.command} << test.data;
    }
}

TEST(CardReader, ReadsAndWritesTracks) {
    CardTerminal game;
    EXPECT_EQ(game.ask(0xB0), "00");
    EXPECT_EQ(game.ask(0x33, "006"),
              "V0" + padded("") + padded("") + padded(""));  // a new card has only track 1
    EXPECT_EQ(game.status, 0x63);
    EXPECT_EQ(game.ask(0x33, "001"), "10");
    // The first 69 characters fill track 1. The rest go to track 3 and are padded with zeros.
    // Track 2 is still missing, which the read below reports as "R0" with an empty middle track.
    EXPECT_EQ(game.ask(0x53, std::string("004\x01", 4) + std::string(68, 'a') + "third"), "00");
    EXPECT_EQ(game.ask(0x33, "006"), "R0" + ('\x01' + std::string(68, 'a')) + padded("") + padded("third"));
    // 0x01 has one bit set and becomes 0x81; 'a' is 0x61 with three bits set and becomes 0xE1.
    // Reading with "00" in front, as above, gives the characters without that bit.
    EXPECT_EQ(game.ask(0x33, "010"), "00\x81" + std::string(68, '\xE1'));  // bit 7 makes the parity even
    EXPECT_EQ(game.ask(0x53, "000\x80"), "02");                            // not a 7-bit character
    EXPECT_EQ(game.ask(0x53, "010\x80"), "00");
    // 0x80 alone has odd parity, so the 7-bit read fails, while the 8-bit read below returns it as
    // it is.
    EXPECT_EQ(game.ask(0x33, "000"), "10");
    EXPECT_EQ(game.ask(0x33, "010"), "00" + padded("\x80"));
}

TEST(CardReader, WaitsForACard) {
    CardTerminal game;
    const std::string path = new_card_file(game, "pilot.card", "");
    ASSERT_TRUE(game.reader.set_card_in_hand(path));
    EXPECT_FALSE(game.reader.insert_from_hand());  // the slot is closed
    game.ask(0xD0, "1");
    // The read stays open: until a card arrives, each ENQ and even other commands report "04".
    // Inserting the card completes it, and the next ENQ brings the data without a new command.
    EXPECT_EQ(game.ask(0x33, "000"), "04");
    EXPECT_EQ(game.fetch(), "04");
    EXPECT_EQ(game.ask(0x20), "04");
    EXPECT_EQ(game.ask(0xB0), "04");  // ignored while the reader waits
    ASSERT_TRUE(game.reader.insert_from_hand());
    EXPECT_FALSE(game.reader.card_in_hand());
    EXPECT_EQ(game.fetch(), "00" + padded(""));
    EXPECT_EQ(game.status, 0xB8);

    game.ask(0x80);
    EXPECT_EQ(game.reader.take_card(), CardReader::Taken::IntoHand);
    game.ask(0x10, "0");
    EXPECT_EQ(game.ask(0x33, "000"), "04");
    // Picks the two result characters after start, length, command and status. fetch() can't be
    // used here, since it sends an ENQ, and the NAK has to be tried first.
    const auto result = [](const CardTerminal::Bytes& reply) {
        return std::string(reply.begin() + 4, reply.begin() + 6);
    };
    game.send(CardTerminal::frame(0x40, ""));  // cancels the read, but only at the next ENQ
    // A NAK asks for the last answer again and doesn't carry out the waiting command, so the
    // result is still that of the read.
    EXPECT_EQ(result(game.send({CardTerminal::nak})), "04");
    EXPECT_EQ(result(game.send({CardTerminal::enq})), "00");
    EXPECT_EQ(game.fetch(), "00");
}

TEST(CardReader, CardComesBackWithWhatTheGameWrote) {
    CardTerminal game;
    push_card_in(game, new_card_file(game, "pilot.card", ""));
    // While a card is in the reader, no other can be taken in hand.
    EXPECT_FALSE(game.reader.set_card_in_hand(game.folder / "other.card"));
    EXPECT_EQ(game.ask(0x53, "010score"), "00");
    // The file changes as soon as the game writes, not only when the card is taken.
    EXPECT_EQ(first_track(game.folder / "pilot.card"), padded("score"));
    EXPECT_EQ(game.ask(0x10, "1"), "00");
    EXPECT_EQ(game.reader.take_card(), CardReader::Taken::IntoHand);
    EXPECT_TRUE(game.reader.card_in_hand());
    EXPECT_EQ(game.reader.position(), Position::NoCard);
}

TEST(CardReader, CardThatCannotBeWrittenStaysInTheSlot) {
    CardTerminal game;
    push_card_in(game, new_card_file(game, "pilot.card", ""));
    const std::string copy = game.folder / "pilot.card.bak";
    // A folder in the card's place makes writing fail. The file has to be moved away first, since
    // the folder needs its name.
    std::filesystem::rename(game.folder / "pilot.card", copy);
    std::filesystem::create_directory(game.folder / "pilot.card");  // now the card can't be written
    game.ask(0x53, "010score");
    game.ask(0x80);
    EXPECT_EQ(game.reader.take_card(), CardReader::Taken::Refused);
    EXPECT_EQ(game.reader.position(), Position::AtSlot);
    std::filesystem::remove(game.folder / "pilot.card");
    // The reader kept the score after the failed write, so taking the card again writes it.
    EXPECT_EQ(game.reader.take_card(), CardReader::Taken::IntoHand);
    EXPECT_EQ(first_track(game.folder / "pilot.card"), padded("score"));
}

TEST(CardReader, CardThatCouldNotBeWrittenIsWrittenAtTheEnd) {
    const TemporaryFolder saves;
    // The card is left once inside the reader and once at the slot. Either way the end of the
    // reader must save it.
    for (const bool is_ejected : {false, true}) {
        {
            // The inner block ends the reader before the file is checked. The card lies in `saves`
            // because the terminal's own folder is gone by then.
            CardTerminal game;
            const std::string path = saves / "pilot.card";
            // The second round finds the file of the first one and has to replace it.
            std::filesystem::copy_file(new_card_file(game, "pilot.card", ""), path,
                                       std::filesystem::copy_options::overwrite_existing);
            push_card_in(game, path);
            std::filesystem::rename(path, path + ".bak");
            std::filesystem::create_directory(path);  // now the card can't be written
            game.ask(0x53, "010score");
            if (is_ejected) game.ask(0x80);
            // The way must be clear before the block ends, or the last attempt to write would fail
            // too.
            std::filesystem::remove(path);
        }
        EXPECT_EQ(first_track(saves / "pilot.card"), padded("score")) << is_ejected;
    }
}

TEST(CardReader, IvrasThatEndTogetherKeepAllNewCards) {
    const TemporaryFolder saves;
    constexpr int cabinets = 8, rounds = 10;
    for (int i = 0; i < rounds; ++i) {
        // Eight readers dispense a new card each and end without anyone taking it, so all of them
        // look for a free file name at about the same time. Two that chose the same name would
        // leave fewer than 80 cards.
        at_once(cabinets, [&](int) {
            CardReader reader;
            reader.set_card_folder(saves / "cards");
            for (const uint8_t byte : CardTerminal::frame(0xB0, "")) reader.receive(byte);
            // The command is carried out only at this ENQ. Without it there would be no card to
            // save.
            reader.receive(CardTerminal::enq);
            return true;
        });
    }
    size_t cards = 0;
    for (const auto& file : std::filesystem::directory_iterator(saves / "cards"))
        cards += file.path().extension() == ".card";
    EXPECT_EQ(cards, size_t{cabinets * rounds});
}

TEST(CardReader, NewCardsGetFilesOfTheirOwn) {
    const TemporaryFolder saves;
    // The card must be inside before it can be written, and the slot open before 0x80 can eject
    // it.
    const auto dispense = [&](CardTerminal& game, const std::string& text) {
        game.ask(0xB0);
        game.ask(0x53, "010" + text);
        game.ask(0xD0, "1");
    };
    {
        CardTerminal game;
        const std::string old_card = new_card_file(game, "pilot.card", "old");
        ASSERT_TRUE(game.reader.set_card_in_hand(old_card));
        dispense(game, "lost");
        game.ask(0x80);
        EXPECT_EQ(game.reader.take_card(), CardReader::Taken::Lost);  // there is no folder for new cards
        // After the loss the player holds the old card again.
        EXPECT_EQ(game.reader.card_file(), old_card);

        game.reader.set_card_folder(saves / "cards");
        game.ask(0x10, "0");
        dispense(game, "first");
        game.ask(0x80);
        EXPECT_EQ(game.reader.take_card(), CardReader::Taken::IntoHand);
        EXPECT_EQ(game.reader.card_file(), saves / "cards/card-1.card");
        game.ask(0x10, "0");
        // Nobody takes this card, so the end of the block saves it. card-1 exists already, which
        // makes it card-2.
        dispense(game, "left inside");
    }
    EXPECT_EQ(first_track(saves / "cards/card-1.card"), padded("first"));
    EXPECT_EQ(first_track(saves / "cards/card-2.card"), padded("left inside"));
}

TEST(CardReader, CardOfALoadedStateOverwritesNoOther) {
    CardTerminal game;
    game.reader.set_card_folder(game.folder.path());
    push_card_in(game, new_card_file(game, "pilot.card", ""));
    // This state holds the card while it is still empty. The file then moves on to "later".
    const Bytes state = state_of(game.reader);
    EXPECT_EQ(game.ask(0x53, "010later"), "00");

    ASSERT_TRUE(restore_state(game.reader, state));
    // The restored card no longer matches pilot.card, so what is written to it goes to a new file
    // in the card folder and "later" survives.
    EXPECT_EQ(game.ask(0x53, "010other"), "00");
    game.ask(0x80);
    EXPECT_EQ(game.reader.take_card(), CardReader::Taken::IntoHand);
    EXPECT_EQ(first_track(game.folder / "pilot.card"), padded("later"));
    EXPECT_EQ(first_track(game.folder / "card-1.card"), padded("other"));
}

TEST(CardReader, TakesAnyBytes) {
    std::mt19937 random(1);
    CardTerminal game;
    testing::internal::CaptureStderr();
    for (int round = 0; round < 2000; ++round) {
        // Overwrites up to 20 bytes of a real state, which keeps its length. Whether the reader
        // accepts the result doesn't matter, only that it goes on working.
        Bytes state = state_of(game.reader);
        for (int changes = 0; changes < 20; ++changes)
            state[random() % state.size()] = static_cast<uint8_t>(random());
        (void)restore_state(game.reader, state);
        for (int i = 0; i < 600; ++i) {
            // Half of the bytes are ones that matter in frames, such as the start, ENQ and the
            // read and write commands. Purely random bytes would seldom get beyond the start of a
            // frame.
            static constexpr uint8_t frequent[] = {0x02, 0x05, 0x06, 0x15, 0x33, 0x53, '0', 0x03};
            game.reader.receive(random() % 2 ? frequent[random() % 8] : static_cast<uint8_t>(random()));
            // Output is fetched only now and then, also when there is none, so both a filled and
            // an empty queue get tested.
            if (random() % 8 == 0) game.reader.take_output();
        }
    }
    testing::internal::GetCapturedStderr();
    CardTerminal other;
    // Whatever the random bytes did, the state of a new reader must bring this one back to normal.
    ASSERT_TRUE(restore_state(game.reader, state_of(other.reader)));
    EXPECT_EQ(game.ask(0x20), "00");
}

}  // namespace
}  // namespace ivra::hikaru
