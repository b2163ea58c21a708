// Encrypts new cards for games that store players' names on cards. So far, only tests use this code, since
// Ivra can't make such cards yet.
//
// The cipher is DES in cipher feedback mode, but with the game's own tables. card_data_order() reorders the
// bytes with another table from the game.
//
// Bits are numbered from 0, which is the highest bit of the first byte.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <span>
#include <string>

namespace ivra {

struct CardKeySet {
    std::array<uint8_t, 64> first_order;  // the order of the block's bits before the rounds
    std::array<uint8_t, 64> last_order;   // the order of the block's bits after the rounds
    // S-box n reads six bits of half a block: bit outer_bits[2n], then bits 4n to 4n + 3, then bit
    // outer_bits[2n + 1].
    std::array<uint8_t, 16> outer_bits;
    std::array<std::array<uint8_t, 64>, 8> s_boxes;  // 4 rows of 16
    std::array<uint8_t, 32> round_order;             // the order of the S-boxes' 32 output bits
    std::array<uint8_t, 56> key_bits;                // which bits of `key` are used: 28 for each half
    std::array<uint8_t, 16> key_rotations;           // how far to rotate the original halves for each round
    std::array<uint8_t, 48> round_key_bits;          // which bits of the rotated halves form a round's key
    std::array<uint8_t, 8> key;
    std::array<uint8_t, 8> start;  // the initialisation vector

    bool is_valid() const;  // true if every entry of the tables is in range
};

// Enciphers the buffer in place. It must hold whole blocks of 8 bytes, and the keys must be valid.
void card_encipher(const CardKeySet& keys, std::span<uint8_t> buffer);

// Moves byte i to index order[i]. `order` must be as long as the buffer, and hold only valid indices.
void card_data_order(std::span<const uint8_t> order, std::span<uint8_t> buffer);

// The characters that a game's terminal accepts in a name, taken from the game's four records of 16 bytes.
// Empty if the records are invalid.
std::optional<std::string> card_name_characters(std::span<const uint8_t, 64> records);

}  // namespace ivra
