/*
 * Enciphers card data with a block cipher whose permutations and S-boxes all come from a
 * CardKeySet. card_encipher() derives the sixteen round keys once and then runs the feedback, not
 * the data, through encipher_block(). The tables' entries serve as indices and shift distances
 * without further checks, so CardKeySet::is_valid() must hold beforehand. Reordering bytes and
 * extracting name characters are separate steps that need no keys.
 */
#include "machine/hikaru/cabinet/card/cipher.h"

#include <algorithm>
#include <vector>

#include "base/bytes.h"

namespace ivra {

namespace {

constexpr unsigned half_key_bits = 28;

// Picks bits of `value`, which is `width` bits wide, in the order of `places`. Place 0 is the highest bit.
// For example, {2, 0} turns the three bits abc into ca.
template <size_t count>
uint64_t choose_bits(uint64_t value, unsigned width, const std::array<uint8_t, count>& places) {
    uint64_t chosen = 0;
    // The first place ends up as the highest bit of the result. Places may repeat, but each must
    // be below `width`, or the shift distance wraps.
    for (const uint8_t place : places) chosen = chosen << 1 | (value >> (width - 1 - place) & 1);
    return chosen;
}

uint64_t rotate_half_key(uint64_t half, unsigned count) {
    // `half` must fit in 28 bits. The mask removes what the left shift pushes out: 0x8000001
    // rotated by 1 gives 0x0000003. A count of 28 returns the half unchanged.
    return (half << count | half >> (half_key_bits - count)) & ((1 << half_key_bits) - 1);
}

std::array<uint64_t, 16> round_keys(const CardKeySet& keys) {
    const uint64_t chosen = choose_bits(load_be<uint64_t>(keys.key.data()), 64, keys.key_bits);
    const uint64_t left = chosen >> half_key_bits, right = chosen & ((1 << half_key_bits) - 1);
    std::array<uint64_t, 16> rounds;
    // The rotations are totals, not steps: after entries 1 and 2, the second round's halves are
    // rotated by 2, not by 3.
    std::ranges::transform(keys.key_rotations, rounds.begin(), [&](uint8_t rotation) {
        const uint64_t both =
            rotate_half_key(left, rotation) << half_key_bits | rotate_half_key(right, rotation);
        return choose_bits(both, 2 * half_key_bits, keys.round_key_bits);
    });
    return rounds;
}

uint32_t run_round(const CardKeySet& keys, uint32_t half, uint64_t round_key) {
    const auto bit_of_half = [half](unsigned place) { return half >> (31 - place) & 1; };
    uint32_t substituted = 0;
    for (unsigned box = 0; box < 8; ++box) {
        const uint32_t middle = half >> (28 - 4 * box) & 15;
        const uint32_t six = bit_of_half(keys.outer_bits[2 * box]) << 5 | middle << 1 |
                             bit_of_half(keys.outer_bits[2 * box + 1]);
        // The 48-bit round key supplies six bits for each box, starting with the highest six for
        // box 0.
        const auto mixed = static_cast<uint32_t>(six ^ (round_key >> (42 - 6 * box) & 63));
        // The outer two bits select the row and the inner four the column. For example, 100110
        // gives row 2 and column 3, which is entry 35.
        const uint32_t row = (mixed >> 4 & 2) | (mixed & 1), column = mixed >> 1 & 15;
        substituted = substituted << 4 | keys.s_boxes[box][16 * row + column];
    }
    return static_cast<uint32_t>(choose_bits(substituted, 32, keys.round_order));
}

uint64_t encipher_block(const CardKeySet& keys, const std::array<uint64_t, 16>& rounds, uint64_t block) {
    const uint64_t ordered = choose_bits(block, 64, keys.first_order);
    auto left = static_cast<uint32_t>(ordered >> 32), right = static_cast<uint32_t>(ordered);
    for (const uint64_t round_key : rounds) {
        left ^= run_round(keys, right, round_key);
        std::swap(left, right);
    }
    // The loop also swaps after the last round. Joining the halves with `right` first undoes that
    // swap.
    return choose_bits(uint64_t{right} << 32 | left, 64, keys.last_order);
}

}  // namespace

bool CardKeySet::is_valid() const {
    const auto all_below = [](const auto& table, unsigned limit) {
        return std::ranges::all_of(table, [limit](uint8_t entry) { return entry < limit; });
    };
    // Only ranges are checked, not duplicates. A rotation of 28 is allowed because it is a full
    // turn.
    return all_below(first_order, 64) && all_below(last_order, 64) && all_below(outer_bits, 32) &&
           std::ranges::all_of(s_boxes, [&](const auto& box) { return all_below(box, 16); }) &&
           all_below(round_order, 32) && all_below(key_bits, 64) &&
           all_below(key_rotations, half_key_bits + 1) && all_below(round_key_bits, 2 * half_key_bits);
}

void card_encipher(const CardKeySet& keys, std::span<uint8_t> buffer) {
    const auto rounds = round_keys(keys);
    auto feedback = load_be<uint64_t>(keys.start.data());
    for (; buffer.size() >= 8; buffer = buffer.subspan(8)) {
        // The first block uses `start`, and each later one the enciphered block before it, so a
        // changed byte alters all following blocks. Fewer than 8 bytes at the end stay as they
        // are.
        feedback = encipher_block(keys, rounds, feedback) ^ load_be<uint64_t>(buffer.data());
        store_be<uint64_t>(buffer.data(), feedback);
    }
}

void card_data_order(std::span<const uint8_t> order, std::span<uint8_t> buffer) {
    // The copy is needed because a move can overwrite a byte that hasn't been moved yet. The order
    // {2, 0, 1} turns abc into bca.
    const std::vector<uint8_t> before(buffer.begin(), buffer.end());
    for (size_t i = 0; i < before.size(); ++i) buffer[order[i]] = before[i];
}

// A record holds 15 characters and a zero. The last two characters of the first record are not used.
std::optional<std::string> card_name_characters(std::span<const uint8_t, 64> records) {
    constexpr size_t record_bytes = 16, text_bytes = 15, first_bytes = 13;
    std::string characters;
    for (size_t at = 0; at < records.size(); at += record_bytes) {
        const auto text = records.subspan(at, text_bytes);
        const auto is_printable = [](uint8_t code) { return code > ' ' && code <= '~'; };
        // One bad record rejects all four, and a space counts as bad. The first record's two
        // unused characters must be printable too. Valid records give 13 + 3 * 15 = 58 characters.
        if (!std::ranges::all_of(text, is_printable) || records[at + text_bytes] != 0) return {};
        characters.append(text.begin(), text.begin() + (at == 0 ? first_bytes : text_bytes));
    }
    return characters;
}

}  // namespace ivra
