// The idle loop that a program was in at the end of a slice. If nothing has changed when the next slice
// begins, the core skips the loop without searching for it again.
#pragma once

#include <cstdint>
#include <vector>

#include "machine/chips/sh4/registers.h"

namespace ivra {

struct Sh4IdleLoop {
    struct Place {
        uint32_t address;
        uint32_t size;
        uint64_t value;  // the value at this address when the slice ended
        bool operator==(const Place&) const = default;
        auto operator<=>(const Place&) const = default;
    };
    int32_t round = 0;          // the length of a round in cycles; 0 if the program was not in an idle loop
    uint64_t generation = 0;    // the core's generation, which goes up when code may have changed
    Sh4Registers regs{};        // the registers when the slice ended
    std::vector<Place> places;  // everything that a round reads or writes
};

}  // namespace ivra
