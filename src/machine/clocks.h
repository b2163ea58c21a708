// Time as several clocks of a machine count it.
#pragma once

#include <cstdint>

namespace ivra {

// How many cycles of a clock of `to` Hz pass in some cycles of one of `from` Hz. What is left over stays in
// `rest`, and counts the next time.
template <class Rest>
uint64_t convert_cycles(uint64_t cycles, uint64_t from, uint64_t to, Rest& rest) {
    const uint64_t scaled = cycles * to + rest;
    rest = static_cast<Rest>(scaled % from);
    return scaled / from;
}

}  // namespace ivra
