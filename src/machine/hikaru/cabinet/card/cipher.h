// The encryption of new cards in games that keep players' names on them: a 64-bit block cipher built like
// DES, in cipher feedback mode, and a fixed permutation of the bytes. The tables of both come from the game.
// Ivra does not make such cards yet.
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
    std::array<uint8_t, 64> first_order;  // of the block's bits, before the rounds
    std::array<uint8_t, 64> last_order;   // of the block's bits, after the rounds
    // For each S-box, the numbers of the first and the last of the six bits that it takes from half a block.
    std::array<uint8_t, 16> outer_bits;
    std::array<std::array<uint8_t, 64>, 8> s_boxes;  // 4 rows of 16
    std::array<uint8_t, 32> round_order;             // of the 32 bits that leave the S-boxes
    std::array<uint8_t, 56> key_bits;                // the bits of `key` that are used, in two halves
    std::array<uint8_t, 16> key_rotations;   // by how many bits each round rotates the original halves
    std::array<uint8_t, 48> round_key_bits;  // the bits of the rotated halves that make a round's key
    std::array<uint8_t, 8> key;
    std::array<uint8_t, 8> start;  // the first feedback block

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
