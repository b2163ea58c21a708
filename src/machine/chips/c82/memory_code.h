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
    // Cycles that an access to the board's memory subtracts from `cycles_left`.
    uint32_t waits = 0;
    jit::Gp32 cycles_left = jit::ebp;
};

// Writes code that finds the value at `address`, rounded down to a multiple of its size, in host memory: at
// [rdx + rax]. If the value isn't in host memory, the code jumps to `elsewhere` without taking cycles. RCX is
// lost.
void write_c82_memory_place(jit::X64Emitter& e, const C82& chip, jit::Gp32 address,
                            const C82MemoryAccess& access, jit::Label& elsewhere);

}  // namespace ivra
