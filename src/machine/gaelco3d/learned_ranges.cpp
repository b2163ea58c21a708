#include "machine/gaelco3d/learned_ranges.h"

#include <algorithm>

namespace ivra::gaelco3d {

namespace {
bool is_set_up(const RangeRecord& record, const Ram& ram) {
    const uint32_t high = ram.read<uint16_t>(record.marker);  // it may lie across two longs
    return (high << 16 | ram.read<uint16_t>(record.marker + 2)) == RangeRecord::valid;
}
}  // namespace

LearnedRanges::Range LearnedRanges::Range::with(const Range& other) const {
    if (other.is_empty()) return *this;
    if (is_empty()) return other;
    return {std::min(lowest, other.lowest), std::max(highest, other.highest)};
}

bool LearnedRanges::restore(const Ranges& ranges) {
    const auto is_possible = [](const Range& range) {
        return range.is_empty() || (range.lowest >= 0 && range.highest <= 0xFF);
    };
    if (!std::ranges::all_of(ranges, is_possible)) return false;
    before_ = kept_ = ranges;
    return has_kept_ = true;
}

void LearnedRanges::end_frame(Ram& ram) {
    if (!record_ || !is_set_up(*record_, ram)) return;
    for (uint32_t i = 0; i < kept_.size(); ++i) {
        const uint32_t entry = record_->entries + 4 * i;
        const Range seen = {ram.read<uint8_t>(entry + 1), ram.read<uint8_t>(entry + 2)};
        const Range all = before_ ? seen.with((*before_)[i]) : seen;
        if (all != seen) {
            ram.write<uint8_t>(entry + 1, static_cast<uint8_t>(all.lowest));
            ram.write<uint8_t>(entry + 2, static_cast<uint8_t>(all.highest));
            ram.write<uint8_t>(entry + 3, static_cast<uint8_t>((all.lowest + all.highest) / 2));
        }
        kept_[i] = all;
    }
    has_kept_ = true;
}

}  // namespace ivra::gaelco3d
