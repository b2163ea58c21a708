/*
 * Looks up a kind of board by its exact name in a constant table, so the returned pointer stays
 * valid.
 */
#include "machine/gaelco3d/kind.h"

#include <algorithm>
#include <array>

namespace ivra::gaelco3d {

namespace {
constexpr uint32_t megahertz = 1'000'000;

// Each clock must be a whole number of megahertz, since on_clock() drops the remainder. The
// service button comes before the test button, and the last two flags are the kick chips and the
// woofer.
constexpr std::array<Kind, 4> kinds = {{
    {"gaelco3d", false, 25 * megahertz, 25 * megahertz, {2, 2}, {2, 3}, 4, false, false},
    {"footbpow", false, 25 * megahertz, 25 * megahertz, {2, 2}, {2, 3}, 4, true, false},
    {"surfplnt", true, 15 * megahertz, 30 * megahertz, {2, 2}, {2, 3}, 4, false, false},
    {"speedup", true, 15 * megahertz, 30 * megahertz, {3, 8}, {3, 9}, 2, false, true},
}};
}  // namespace

const Kind* find_kind(std::string_view name) {
    const auto found = std::ranges::find(kinds, name, &Kind::name);
    return found == kinds.end() ? nullptr : &*found;
}

}  // namespace ivra::gaelco3d
