// Finds the translated code for jumps whose target is only known at run time. The cache remembers recent
// targets.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>

#include "jit/emitter.h"

namespace ivra::jit {

// A place is a number, usually the address of an instruction. Neighbouring places are `step` apart. `nowhere`
// marks an unused row.
template <class Place, Place nowhere, uint32_t step, uint32_t count>
struct BlockLookupCache {
    struct Row {
        Place place = nowhere;
        const uint8_t* code = nullptr;
    };
    std::array<Row, count> rows;

    Row& at(Place place) { return rows[place / step % count]; }

    // The register `place` contains a place in the program. Writes a jump to the translated code for it, or
    // to `elsewhere` if the cache does not contain this code. The cache is at `base` + `offset`. Overwrites
    // RDX.
    static void write_jump(X64Emitter& e, Gp<8 * sizeof(Place)> place, Gp64 base, size_t offset,
                           const uint8_t* elsewhere) {
        static_assert(sizeof(Row) == 16);
        e.mov(edx, Gp32(place));
        e.and_(edx, (count - 1) * step);
        const Address row = base + rdx * (16 / step) + static_cast<int64_t>(offset);
        e.cmp(Mem<8 * sizeof(Place)>{row + offsetof(Row, place)}, place);
        e.jcc(Cond::NotEqual, elsewhere);
        e.jmp(qword[row + offsetof(Row, code)]);
    }
};

}  // namespace ivra::jit
