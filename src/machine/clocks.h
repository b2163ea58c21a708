// Converts time between a board's clocks.
#pragma once

#include <cstdint>

namespace ivra {

// Converts clock cycles at `from` Hz to clock cycles at `to` Hz. `rest` carries the remainder over to the
// next call.
template <class Rest>
uint64_t convert_cycles(uint64_t cycles, uint64_t from, uint64_t to, Rest& rest) {
    const uint64_t scaled = cycles * to + rest;
    rest = static_cast<Rest>(scaled % from);
    return scaled / from;
}

}  // namespace ivra
