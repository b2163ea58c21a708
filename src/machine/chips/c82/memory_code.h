// Lets translated code access the memories of the C82.
#pragma once

#include <cstdint>

#include "jit/emitter.h"
#include "machine/chips/c82/c82.h"

namespace ivra {

struct C82MemoryAccess {
    uint8_t size = 0;  // 0: byte, 1: halfword, 2: word, 3: doubleword
    bool writes = false;
    C82::Reach reach = C82::shared_reach;
    // Cycles that an access to the board's memory subtracts from `cycles_left`.
    uint32_t waits = 0;
    jit::Gp32 cycles_left = jit::ebp;
};

// Writes code that finds `address` in the host's memory. The host address is rdx + rax. An unaligned
// `address` is rounded down to a multiple of the access's size. If the memory can't be accessed directly, the
// code jumps to `elsewhere` and leaves `cycles_left` unchanged. Overwrites rcx.
void write_c82_memory_place(jit::X64Emitter& e, const C82& chip, jit::Gp32 address,
                            const C82MemoryAccess& access, jit::Label& elsewhere);

}  // namespace ivra
