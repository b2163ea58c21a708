/*
 * Compares the card cipher with the openssl program: given the tables of standard DES,
 * card_encipher must turn the same key, start value and data into the same bytes as DES in CFB
 * mode. The remaining tests need no outside program. They break one table entry at a time to see
 * is_valid refuse it, follow four bytes through card_data_order, and pick characters out of four
 * 16-byte records with card_name_characters. Both groups that need a key set take a fresh one from
 * standard_keys, which leaves the key and the start value to be filled in by the test.
 */
#include "machine/hikaru/cabinet/card/cipher.h"

#include <gtest/gtest.h>

#include <cstdio>
#include <cstdlib>
#include <random>
#include <vector>

#include "base/files.h"
#include "base/shell.h"

namespace ivra::hikaru {
namespace {

// The tables of standard DES. Bits are numbered from 1 here, and renumbered from 0 below.
CardKeySet standard_keys() {
    // Each S-box is stored as its four rows of 16 in turn, so row 1 begins at index 16. Of the DES
    // expansion only the first and last bit of each group of six is listed, two for each S-box: 32
    // and 5 for the first, 4 and 9 for the second. The key rotations are totals since the start,
    // not steps per round, and end at 28, a full turn of a key half.
    CardKeySet keys{
        .first_order = {58, 50, 42, 34, 26, 18, 10, 2, 60, 52, 44, 36, 28, 20, 12, 4,
                        62, 54, 46, 38, 30, 22, 14, 6, 64, 56, 48, 40, 32, 24, 16, 8,
                        57, 49, 41, 33, 25, 17, 9,  1, 59, 51, 43, 35, 27, 19, 11, 3,
                        61, 53, 45, 37, 29, 21, 13, 5, 63, 55, 47, 39, 31, 23, 15, 7},
        .last_order = {},
        .outer_bits = {32, 5, 4, 9, 8, 13, 12, 17, 16, 21, 20, 25, 24, 29, 28, 1},
        .s_boxes = {{{14, 4,  13, 1, 2,  15, 11, 8, 3, 10, 6, 12, 5,  9,  0,  7,  0,  15, 7,  4,  14, 2,
                      13, 1,  10, 6, 12, 11, 9,  5, 3, 8,  4, 1,  14, 8,  13, 6,  2,  11, 15, 12, 9,  7,
                      3,  10, 5,  0, 15, 12, 8,  2, 4, 9,  1, 7,  5,  11, 3,  14, 10, 0,  6,  13},
                     {15, 1,  8,  14, 6,  11, 3,  4, 9,  7,  2, 13, 12, 0,  5,  10, 3,  13, 4,  7, 15, 2,
                      8,  14, 12, 0,  1,  10, 6,  9, 11, 5,  0, 14, 7,  11, 10, 4,  13, 1,  5,  8, 12, 6,
                      9,  3,  2,  15, 13, 8,  10, 1, 3,  15, 4, 2,  11, 6,  7,  12, 0,  5,  14, 9},
                     {10, 0,  9,  14, 6, 3,  15, 5,  1,  13, 12, 7, 11, 4,  2,  8,  13, 7, 0,  9, 3, 4,
                      6,  10, 2,  8,  5, 14, 12, 11, 15, 1,  13, 6, 4,  9,  8,  15, 3,  0, 11, 1, 2, 12,
                      5,  10, 14, 7,  1, 10, 13, 0,  6,  9,  8,  7, 4,  15, 14, 3,  11, 5, 2,  12},
                     {7, 13, 14, 3, 0, 6,  9, 10, 1,  2, 8,  5, 11, 12, 4,  15, 13, 8,  11, 5, 6, 15,
                      0, 3,  4,  7, 2, 12, 1, 10, 14, 9, 10, 6, 9,  0,  12, 11, 7,  13, 15, 1, 3, 14,
                      5, 2,  8,  4, 3, 15, 0, 6,  10, 1, 13, 8, 9,  4,  5,  11, 12, 7,  2,  14},
                     {2,  12, 4, 1,  7,  10, 11, 6, 8, 5,  3, 15, 13, 0,  14, 9,  14, 11, 2,  12, 4,  7,
                      13, 1,  5, 0,  15, 10, 3,  9, 8, 6,  4, 2,  1,  11, 10, 13, 7,  8,  15, 9,  12, 5,
                      6,  3,  0, 14, 11, 8,  12, 7, 1, 14, 2, 13, 6,  15, 0,  9,  10, 4,  5,  3},
                     {12, 1,  10, 15, 9,  2,  6, 8,  0, 13, 3,  4,  14, 7,  5, 11, 10, 15, 4, 2, 7, 12,
                      9,  5,  6,  1,  13, 14, 0, 11, 3, 8,  9,  14, 15, 5,  2, 8,  12, 3,  7, 0, 4, 10,
                      1,  13, 11, 6,  4,  3,  2, 12, 9, 5,  15, 10, 11, 14, 1, 7,  6,  0,  8, 13},
                     {4, 11, 2,  14, 15, 0,  8,  13, 3, 12, 9,  7, 5,  10, 6,  1,  13, 0,  11, 7,  4, 9,
                      1, 10, 14, 3,  5,  12, 2,  15, 8, 6,  1,  4, 11, 13, 12, 3,  7,  14, 10, 15, 6, 8,
                      0, 5,  9,  2,  6,  11, 13, 8,  1, 4,  10, 7, 9,  5,  0,  15, 14, 2,  3,  12},
                     {13, 2, 8,  4, 6, 15, 11, 1,  10, 9,  3, 14, 5,  0,  12, 7,  1,  15, 13, 8, 10, 3,
                      7,  4, 12, 5, 6, 11, 0,  14, 9,  2,  7, 11, 4,  1,  9,  12, 14, 2,  0,  6, 10, 13,
                      15, 3, 5,  8, 2, 1,  14, 7,  4,  10, 8, 13, 15, 12, 9,  0,  3,  5,  6,  11}}},
        .round_order = {16, 7, 20, 21, 29, 12, 28, 17, 1,  15, 23, 26, 5,  18, 31, 10,
                        2,  8, 24, 14, 32, 27, 3,  9,  19, 13, 30, 6,  22, 11, 4,  25},
        .key_bits = {57, 49, 41, 33, 25, 17, 9,  1,  58, 50, 42, 34, 26, 18, 10, 2,  59, 51, 43,
                     35, 27, 19, 11, 3,  60, 52, 44, 36, 63, 55, 47, 39, 31, 23, 15, 7,  62, 54,
                     46, 38, 30, 22, 14, 6,  61, 53, 45, 37, 29, 21, 13, 5,  28, 20, 12, 4},
        .key_rotations = {1, 2, 4, 6, 8, 10, 12, 14, 15, 17, 19, 21, 23, 25, 27, 28},
        .round_key_bits = {14, 17, 11, 24, 1,  5,  3,  28, 15, 6,  21, 10, 23, 19, 12, 4,
                           26, 8,  16, 7,  27, 20, 13, 2,  41, 52, 31, 37, 47, 55, 30, 40,
                           51, 45, 33, 48, 44, 49, 39, 56, 34, 53, 46, 42, 50, 36, 29, 32},
        .key = {},
        .start = {},
    };
    // Lowers every entry by one in place. Only tables of bit numbers may go through it: S-box
    // entries are output values and rotations are counts, so lowering those would change the
    // cipher. An entry of 0 would wrap to 255.
    const auto count_from_0 = [](auto&... tables) {
        const auto shift = [](auto& table) {
            for (uint8_t& place : table) --place;
        };
        (shift(tables), ...);
    };
    count_from_0(keys.first_order, keys.outer_bits, keys.round_order, keys.key_bits, keys.round_key_bits);
    // The last order undoes the first. This has to follow the renumbering: first_order[0] is 57 by
    // now, so last_order[57] becomes 0, while the unshifted entry 64 would write past the end.
    for (uint8_t i = 0; i < 64; ++i) keys.last_order[keys.first_order[i]] = i;
    return keys;
}

// Writes two lowercase digits for each byte, high half first, so that 0x0A becomes "0a" and the
// openssl options get all 16 digits.
std::string hex_text(const std::array<uint8_t, 8>& bytes) {
    std::string text;
    for (const uint8_t byte : bytes)
        text += "0123456789abcdef"[byte >> 4], text += "0123456789abcdef"[byte & 15];
    return text;
}

TEST(CardCipher, IsDesWithItsTables) {
    if (!is_installed("openssl")) GTEST_SKIP() << "openssl is not installed";
    const TemporaryFolder folder;
    CardKeySet keys = standard_keys();
    ASSERT_TRUE(keys.is_valid());
    // The fixed seed gives the same keys and data in every run, so a failure can be repeated.
    std::mt19937 random(1);
    for (int round = 0; round < 4; ++round) {
        std::vector<uint8_t> data(1024);
        // The spans let one loop fill two arrays and a vector, and the bytes land in the
        // originals.
        for (std::span<uint8_t> bytes :
             {std::span<uint8_t>(keys.key), std::span<uint8_t>(keys.start), std::span<uint8_t>(data)})
            for (uint8_t& byte : bytes) byte = static_cast<uint8_t>(random());
        // The plain data must reach the file before card_encipher overwrites it in place.
        ASSERT_TRUE(write_file_replacing(folder / "plain", data));
        // OpenSSL 3 keeps single DES in its legacy provider, so that has to be named. With -K and
        // -iv the key and start value are used as given, and no salt header is put before the
        // output, which can thus be compared whole.
        const std::string command = "openssl enc -des-cfb -provider legacy -K " + hex_text(keys.key) +
                                    " -iv " + hex_text(keys.start) + " -in plain -out enciphered";
        ASSERT_TRUE(run_in(folder, command));
        card_encipher(keys, data);
        EXPECT_EQ(data, read_file(folder / "enciphered"));
    }
}

TEST(CardCipher, RefusesTablesThatReachBeyond) {
    // Each call changes a new key set, so one bad entry can't hide behind another.
    const auto is_valid_with = [](auto change) {
        CardKeySet keys = standard_keys();
        change(keys);
        return keys.is_valid();
    };
    // Each value is the first one out of range: 64 for a place among 64 bits, 32 for a bit of a
    // 32-bit half, 16 for a 4-bit S-box output and 56 for a bit of the 56-bit key.
    EXPECT_FALSE(is_valid_with([](CardKeySet& keys) { keys.last_order[63] = 64; }));
    EXPECT_FALSE(is_valid_with([](CardKeySet& keys) { keys.outer_bits[0] = 32; }));
    EXPECT_FALSE(is_valid_with([](CardKeySet& keys) { keys.s_boxes[7][63] = 16; }));
    EXPECT_FALSE(is_valid_with([](CardKeySet& keys) { keys.round_key_bits[0] = 56; }));
}

TEST(CardCipher, MovesBytesToTheirPlaces) {
    std::array<uint8_t, 4> buffer = {10, 11, 12, 13};
    // The order tells where each byte goes, not where it comes from: 10 goes to place 2, 11 to
    // place 0, 12 to place 3 and 13 to place 1. Read the other way round, it would give 12, 10,
    // 13, 11.
    card_data_order(std::array<uint8_t, 4>{2, 0, 3, 1}, buffer);
    EXPECT_EQ(buffer, (std::array<uint8_t, 4>{11, 13, 10, 12}));
}

TEST(CardCipher, NameCharactersStandInFourRecords) {
    std::array<uint8_t, 64> records;
    // Each record has 15 characters and a closing zero. The first gives 13 of them and the others
    // 15 each, 58 in all. Character 12 is '!' + 12, a '-', and the next one comes from index 16, a
    // '1'.
    for (uint8_t i = 0; i < 64; ++i) records[i] = i % 16 == 15 ? 0 : '!' + i;
    const auto characters = card_name_characters(records);
    ASSERT_TRUE(characters);
    EXPECT_EQ(characters->size(), 58u);
    EXPECT_EQ(characters->substr(12, 2), "-1");  // the first record's last two characters are left out
    // A single space, the character just below '!', is enough to leave no result at all.
    records[40] = ' ';
    EXPECT_FALSE(card_name_characters(records));
}

}  // namespace
}  // namespace ivra::hikaru
