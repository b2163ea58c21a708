// What running code looks up at every step, in one piece: translated code reaches all of it from one
// register.
#pragma once

#include <array>
#include <cstdint>

namespace ivra {

struct Sh4Lookups {
    // One for each 4 KiB of the program's addresses: the host's address of the page less its own, so that
    // adding an address to it gives the host's. 0 for none.
    std::array<uintptr_t, 1 << 20> read;
    std::array<uintptr_t, 1 << 20> write;  // without pages that hold decoded code or are tracked
};

}  // namespace ivra
