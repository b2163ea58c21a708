// A magnetic card of the CRP-1231BR-10, and the files that keep cards. A file holds the three tracks one
// after the other: either as the reader stores them (216 bytes), or only their data (207 bytes).
//
// The last good copy of "NAME.card" is "NAME.card.bak".
#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace ivra {

struct CardTrack {
    static constexpr size_t data_bytes = 69;
    static constexpr uint8_t written = 0xFF;

    uint8_t marker = 0;  // 0 in a blank track, otherwise 0xFF (`written`)
    std::array<uint8_t, data_bytes> data{};
    uint8_t end = 0;
    uint8_t check = 0;

    static CardTrack with(std::span<const uint8_t> data);  // pads shorter data with zeros
    bool is_valid() const;                                 // true if its markers and check byte are valid
    bool is_valid_or_blank() const { return is_valid() || *this == CardTrack{}; }

    bool operator==(const CardTrack&) const = default;
    template <class Visitor>
    void visit_state(Visitor& v) {
        v(marker, data, end, check);
    }
};

struct Card {
    std::array<CardTrack, 3> tracks;

    bool is_valid_or_blank() const { return std::ranges::all_of(tracks, &CardTrack::is_valid_or_blank); }
    bool operator==(const Card&) const = default;
};

// Empty if there is no such file. Prints an error line and returns an empty value if the file holds no card.
std::optional<Card> read_card_file(const std::string& path);

// Like read_card_file(), but reads the last good copy if the file is missing or damaged.
std::optional<Card> load_card_file(const std::string& path);

// Prints an error line and returns false if the card was not written. Never replaces a good track with a
// damaged one.
[[nodiscard]] bool write_card_file(const std::string& path, const Card& card);

// The path of the card with this name. It is always inside the folder. Empty if `folder` is empty.
std::string card_file_path(std::string_view folder, std::string_view name);
std::string card_name(const std::string& path);
std::vector<std::string> card_names(const std::string& folder);  // all cards in the folder, sorted by name

}  // namespace ivra
