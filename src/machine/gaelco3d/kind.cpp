#include "machine/gaelco3d/kind.h"

#include <algorithm>
#include <array>

namespace ivra::gaelco3d {

namespace {
constexpr uint32_t MHz = 1'000'000;
constexpr std::array<Kind, 4> kinds = {{
    {.name = "gaelco3d",
     .has_68000 = false,
     .main_clock = 25 * MHz,
     .geometry_clock = 25 * MHz,
     .has_kick_chips = false,
     .has_woofer = false},
    {.name = "footbpow",
     .has_68000 = false,
     .main_clock = 25 * MHz,
     .geometry_clock = 25 * MHz,
     .has_kick_chips = true,
     .has_woofer = false},
    {.name = "speedup",
     .has_68000 = true,
     .main_clock = 15 * MHz,
     .geometry_clock = 30 * MHz,
     .has_kick_chips = false,
     .has_woofer = true},
    {.name = "surfplnt",
     .has_68000 = true,
     .main_clock = 15 * MHz,
     .geometry_clock = 30 * MHz,
     .has_kick_chips = false,
     .has_woofer = false},
}};
}  // namespace

const Kind* find_kind(std::string_view name) {
    const auto found = std::ranges::find(kinds, name, &Kind::name);
    return found == kinds.end() ? nullptr : &*found;
}

}  // namespace ivra::gaelco3d
