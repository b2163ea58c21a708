// The range that the game learns for its wheel.
#pragma once

#include <optional>
#include <span>

#include "machine/gaelco/control_range.h"
#include "machine/rollext/known_program.h"

namespace ivra::rollext {

class LearnedRange {
public:
    // Widens the game's range so that it includes the range from earlier runs. The result is in the game's
    // RAM and in kept().
    void end_frame(std::span<uint8_t> ram) {
        const auto seen = wheel_range(ram);
        if (!seen) return;
        const ControlRange all = seen->with(before_);
        if (all != *seen) set_wheel_range(ram, all);
        kept_ = {all, none, none, none};
    }

    // The ranges to save for the next run. Null if there are none yet.
    const ControlRanges* kept() const { return kept_ ? &*kept_ : nullptr; }
    void restore(const ControlRanges& ranges) {
        kept_ = ranges;
        before_ = ranges.front();
    }

private:
    static constexpr ControlRange none = {1, 0};

    ControlRange before_ = none;
    std::optional<ControlRanges> kept_;
};

}  // namespace ivra::rollext
