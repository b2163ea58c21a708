// The idle loop in which a slice ended. If nothing has changed when the next slice begins, the loop's rounds
// are skipped at once.
#pragma once

#include <cstdint>
#include <vector>

#include "machine/chips/sh4/registers.h"

namespace ivra {

struct Sh4IdleLoop {
    struct Place {
        uint32_t address;
        uint32_t size;
        uint64_t value;  // what memory held here when the slice ended
        bool operator==(const Place&) const = default;
        auto operator<=>(const Place&) const = default;
    };
    int32_t round = 0;          // cycles; 0: not in a known idle loop
    uint64_t generation = 0;    // the core's generation, which goes up when code may have changed
    Sh4Registers regs{};        // their values when the slice ended
    std::vector<Place> places;  // all that a round reads or writes
};

}  // namespace ivra
