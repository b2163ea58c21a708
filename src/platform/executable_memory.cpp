#include "platform/executable_memory.h"

#include <sys/mman.h>

namespace ivra {

namespace {

// The memory's distance from the program is a multiple of this number. It is not a round number, so that the
// addresses of several memories differ in their lower bits. Processors predict jumps by these bits. If the
// bits were equal, jumping between two memories would take twice as long.
constexpr intptr_t step = 0x4053000;
// 1.5 GiB. Direct calls reach 2 GiB, and the whole program and the whole memory must fit into that range.
constexpr intptr_t farthest = 0x60000000;

uint8_t* map(intptr_t address, size_t bytes, int flags) {
    void* memory = mmap(reinterpret_cast<void*>(address), bytes, PROT_READ | PROT_WRITE | PROT_EXEC,
                        MAP_PRIVATE | MAP_ANONYMOUS | flags, -1, 0);
    return memory == MAP_FAILED ? nullptr : static_cast<uint8_t*>(memory);
}

uint8_t* map_near_program(size_t bytes) {
    const intptr_t program = reinterpret_cast<intptr_t>(&map_near_program) & ~intptr_t{0xFFFF};
    for (intptr_t distance = step; distance < farthest; distance += step) {
        // Tries the address below the program first, since the heap needs the space above the program.
        if (distance < program) {
            if (uint8_t* memory = map(program - distance, bytes, MAP_FIXED_NOREPLACE)) return memory;
        }
        if (uint8_t* memory = map(program + distance, bytes, MAP_FIXED_NOREPLACE)) return memory;
    }
    return map(0, bytes, 0);
}

}  // namespace

ExecutableMemory::ExecutableMemory(size_t bytes) : data_(map_near_program(bytes)) {
    if (data_ != nullptr) size_ = bytes;
}

ExecutableMemory::~ExecutableMemory() {
    if (data_ != nullptr) munmap(data_, size_);
}

}  // namespace ivra
