// Driving games learn the range of each analog control while the player moves it. They forget the ranges when
// they are switched off, so Ivra saves and restores them.
#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <cstring>
#include <optional>
#include <span>

namespace ivra {

// The range of a control's values. A range without any values has a `highest` below its `lowest`.
struct ControlRange {
    int32_t lowest = 0, highest = 0;

    bool operator==(const ControlRange&) const = default;
    bool is_empty() const { return highest < lowest; }
    bool is_possible() const { return is_empty() || (lowest >= 0 && highest <= 0xFF); }
    ControlRange with(const ControlRange& other) const {
        if (other.is_empty()) return *this;
        if (is_empty()) return other;
        return {std::min(lowest, other.lowest), std::max(highest, other.highest)};
    }
};
using ControlRanges = std::array<ControlRange, 4>;

// Reads the ranges that an earlier run has saved. Empty if `bytes` is invalid.
inline std::optional<ControlRanges> control_ranges_from(std::span<const uint8_t> bytes) {
    ControlRanges ranges;
    if (bytes.size() != sizeof ranges) return std::nullopt;
    std::memcpy(&ranges, bytes.data(), sizeof ranges);
    if (!std::ranges::all_of(ranges, &ControlRange::is_possible)) return std::nullopt;
    return ranges;
}

}  // namespace ivra
