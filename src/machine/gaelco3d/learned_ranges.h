// The ranges of its analog controls that a driving game has seen. It learns them anew after each start; the
// cabinet keeps them between runs and gives them back.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <span>

#include "machine/gaelco3d/known_programs.h"
#include "machine/gaelco3d/ram.h"

namespace ivra::gaelco3d {

class LearnedRanges {
public:
    // Empty when the highest value lies below the lowest.
    struct Range {
        int32_t lowest = 0, highest = 0;

        bool is_empty() const { return highest < lowest; }
        Range with(const Range& other) const;
        bool operator==(const Range&) const = default;
    };
    using Ranges = std::array<Range, 4>;

    explicit LearnedRanges(const std::optional<RangeRecord>& record) : record_(record) {}

    void end_frame(Ram& ram);

    // What is to be kept: nothing until there is something.
    const Ranges* kept() const { return has_kept_ ? &kept_ : nullptr; }
    bool restore(const Ranges& ranges);  // false when no control has them

private:
    std::optional<RangeRecord> record_;
    std::optional<Ranges> before_;  // this run
    bool has_kept_ = false;
    Ranges kept_{};
};

}  // namespace ivra::gaelco3d
