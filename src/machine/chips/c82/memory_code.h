// Host code that finds the C82's memories, for the translators of its processors.
#pragma once

#include <cstdint>

#include "jit/emitter.h"
#include "machine/chips/c82/c82.h"

namespace ivra {

struct C82MemoryAccess {
    uint8_t size = 0;  // 0 a byte, 1 a halfword, 2 a word, 3 a doubleword
    bool writes = false;
    C82::Reach reach = C82::shared_reach;
    // What the board's memory takes from the cycles that are left.
    uint32_t waits = 0;
    jit::Gp32 cycles_left = jit::ebp;
};

// The place is [rdx + rax], at the multiple of the size that the address lies in. The code leads to
// `elsewhere` where it takes more than a look into memory; then nothing has changed. RCX is lost.
void write_c82_memory_place(jit::X64Emitter& e, const C82& chip, jit::Gp32 address,
                            const C82MemoryAccess& access, jit::Label& elsewhere);

}  // namespace ivra
