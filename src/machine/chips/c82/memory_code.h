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

// Writes code that turns an address of the chip into a host address, which is then rdx + rax. Unaligned
// addresses are rounded down to a multiple of the access's size. The code also overwrites rcx.
//
// If the address can only be accessed through the bus, or not at all, the code jumps to `elsewhere` and
// leaves `cycles_left` unchanged.
void write_c82_memory_place(jit::X64Emitter& e, const C82& chip, jit::Gp32 address,
                            const C82MemoryAccess& access, jit::Label& elsewhere);

}  // namespace ivra
