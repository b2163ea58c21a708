// Keeps the ranges that a driving game learns for its analog controls. Reads them from the game's RAM, and
// writes them back when the game runs again.
#pragma once

#include <optional>

#include "machine/gaelco/control_range.h"
#include "machine/gaelco3d/known_programs.h"
#include "machine/gaelco3d/ram.h"

namespace ivra::gaelco3d {

class LearnedRanges {
public:
    explicit LearnedRanges(const std::optional<RangeRecord>& record) : record_(record) {}

    void end_frame(Ram& ram);

    // The ranges to keep. Null until there are any.
    const ControlRanges* kept() const { return has_kept_ ? &kept_ : nullptr; }
    void restore(const ControlRanges& ranges) {
        before_ = kept_ = ranges;
        has_kept_ = true;
    }

private:
    std::optional<RangeRecord> record_;
    std::optional<ControlRanges> before_;  // the ranges that were learned in earlier runs
    bool has_kept_ = false;
    ControlRanges kept_{};
};

}  // namespace ivra::gaelco3d
