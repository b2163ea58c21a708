// How games that name their players protect new cards: a 64-bit block cipher of DES's shape in cipher
// feedback mode, and a fixed new order of the bytes. The tables of both are the game's own. Nothing makes
// such cards yet.
//
// Bits are counted from the highest of the first byte.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <span>
#include <string>

namespace ivra {

struct CardKeySet {
    std::array<uint8_t, 64> first_order;  // of the block's bits, before the rounds
    std::array<uint8_t, 64> last_order;   // and after them
    std::array<uint8_t, 16> outer_bits;   // of a half: the first and the last bit that each S-box takes
    std::array<std::array<uint8_t, 64>, 8> s_boxes;  // 4 rows of 16
    std::array<uint8_t, 32> round_order;             // of the S-boxes' bits
    std::array<uint8_t, 56> key_bits;                // the two halves of the key in use
    std::array<uint8_t, 16> key_rotations;           // of both, counted from the first round
    std::array<uint8_t, 48> round_key_bits;          // of both halves, rotated
    std::array<uint8_t, 8> key;
    std::array<uint8_t, 8> start;  // of the feedback

    bool is_valid() const;  // every entry is one of the bits that there are
};

// In place. The buffer holds whole blocks of 8 bytes; the keys are valid.
void card_encipher(const CardKeySet& keys, std::span<uint8_t> buffer);

// Byte i goes to place order[i]. Both are as long, and every place is in the buffer.
void card_data_order(std::span<const uint8_t> order, std::span<uint8_t> buffer);

// The characters that a game's terminal takes in a name, from its four records of 16 bytes. Nothing when they
// are none.
std::optional<std::string> card_name_characters(std::span<const uint8_t, 64> records);

}  // namespace ivra
