// The data that Ivra saves for a Gaelco cabinet: the EEPROM and, if the player wants, the ranges that the
// game has learned for its controls.
#pragma once

#include <algorithm>
#include <optional>
#include <span>
#include <vector>

#include "base/bytes.h"
#include "machine/board.h"
#include "machine/gaelco/control_range.h"

namespace ivra {

template <class LearnedRanges>
std::vector<KeptMemory> gaelco_memories(std::span<const uint8_t> eeprom,
                                        const std::optional<LearnedRanges>& learned) {
    std::vector<KeptMemory> memories = {{"kept", eeprom}};
    if (learned) memories.push_back({"calibration", {}});
    if (learned && learned->kept()) memories.back().bytes = bytes_of(*learned->kept());
    return memories;
}

// False if the cabinet doesn't have this memory, or if the bytes are invalid.
template <class LearnedRanges>
bool restore_gaelco_memory(const KeptMemory& memory, std::span<uint8_t> eeprom,
                           std::optional<LearnedRanges>& learned) {
    if (memory.name == "kept" && memory.bytes.size() >= eeprom.size()) {
        std::ranges::copy(memory.bytes.first(eeprom.size()), eeprom.begin());
        return true;
    }
    const auto ranges = control_ranges_from(memory.bytes);
    if (memory.name != "calibration" || !learned || !ranges) return false;
    learned->restore(*ranges);
    return true;
}

}  // namespace ivra
