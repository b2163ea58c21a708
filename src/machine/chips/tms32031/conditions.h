// Checks the conditions of instructions such as BEQ.
#pragma once

#include <array>
#include <cstdint>
#include <iterator>

#include "base/bytes.h"
#include "machine/chips/tms32031/registers.h"

namespace ivra::tms32031 {

constexpr bool condition_exists(uint32_t condition) {
    return condition <= 20 && condition != 11;
}

// Returns a mask with a bit for each condition that holds.
constexpr uint32_t conditions_of(uint32_t flags) {
    const bool c = flags & flag_c, v = flags & flag_v, z = flags & flag_z, n = flags & flag_n;
    const bool uf = flags & flag_uf, lv = flags & flag_lv, luf = flags & flag_luf;
    const bool holds[] = {true,  c,  c || z, !c && !z, !c, z,   !z, n,    n || z, !n && !z, !n,
                          false, !v, v,      !uf,      uf, !lv, lv, !luf, luf,    z || uf};
    uint32_t mask = 0;
    for (size_t condition = 0; condition < std::size(holds); ++condition)
        mask |= uint32_t{holds[condition]} << condition;
    return mask;
}

inline constexpr auto condition_masks = [] {
    std::array<uint32_t, 128> masks{};  // indexed by the seven flags
    for (uint32_t flags = 0; flags < masks.size(); ++flags) masks[flags] = conditions_of(flags);
    return masks;
}();
inline bool condition_holds(uint32_t status, uint32_t condition) {
    return bit(condition_masks[status % condition_masks.size()], condition);
}

}  // namespace ivra::tms32031
