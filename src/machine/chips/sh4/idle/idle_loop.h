// A program that goes round and round without changing anything. Where it was left it is found again, so the
// next slice need not look at a round once more.
#pragma once

#include <cstdint>
#include <vector>

#include "machine/chips/sh4/registers.h"

namespace ivra {

struct Sh4IdleLoop {
    struct Place {
        uint32_t address;
        uint32_t size;
        uint64_t value;  // when the program was left
        bool operator==(const Place&) const = default;
        auto operator<=>(const Place&) const = default;
    };
    int32_t round = 0;          // cycles; 0: the program is not known to stand still
    uint64_t generation = 0;    // of the core, which tells whether its code may have changed
    Sh4Registers regs{};        // as the program was left
    std::vector<Place> places;  // that a round reads or writes
};

}  // namespace ivra
