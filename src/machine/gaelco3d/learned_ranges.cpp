/*
 * Once per frame, combines the control ranges in the game's RAM with those restored from earlier
 * runs, and keeps the result.
 */
#include "machine/gaelco3d/learned_ranges.h"

namespace ivra::gaelco3d {

namespace {
bool is_set_up(const RangeRecord& record, const Ram& ram) {
    const uint32_t high = ram.read<uint16_t>(record.marker);  // the marker is not always aligned to 4 bytes
    return (high << 16 | ram.read<uint16_t>(record.marker + 2)) == RangeRecord::valid;
}
}  // namespace

void LearnedRanges::end_frame(Ram& ram) {
    // Until the marker is valid, the entries are left alone and kept_ still holds what restore()
    // gave it.
    if (!record_ || !is_set_up(*record_, ram)) return;
    for (uint32_t i = 0; i < kept_.size(); ++i) {
        const uint32_t entry = record_->entries + 4 * i;
        const ControlRange seen = {ram.read<uint8_t>(entry + 1), ram.read<uint8_t>(entry + 2)};
        const ControlRange all = before_ ? seen.with((*before_)[i]) : seen;
        if (all != seen) {
            ram.write<uint8_t>(entry + 1, static_cast<uint8_t>(all.lowest));
            ram.write<uint8_t>(entry + 2, static_cast<uint8_t>(all.highest));
            // The middle must match the new ends: 40 and 201 give 120, rounded down.
            ram.write<uint8_t>(entry + 3, static_cast<uint8_t>((all.lowest + all.highest) / 2));
        }
        kept_[i] = all;
    }
    has_kept_ = true;
}

}  // namespace ivra::gaelco3d
