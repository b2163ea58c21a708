/*
 * Clears the RAM for a reset and gives the chips checked access to spans of memory, where an
 * access that does not fit ends in a fatal error.
 */
#include "machine/hikaru/memory/memories.h"

#include <algorithm>

#include "base/bytes.h"
#include "base/fatal.h"

namespace ivra::hikaru {

void Memories::clear() {
    for (Bytes* memory : {&master_ram, &slave_ram, &command_ram, &framebuffer, &texture_ram[0],
                          &texture_ram[1], &wave_ram[0], &wave_ram[1], &mie_ram, &onchip[0], &onchip[1]})
        std::fill(memory->begin(), memory->end(), uint8_t{0});
}

uint64_t bounded_read(std::span<const uint8_t> memory, uint32_t address, uint32_t size) {
    // `memory` already begins at the address, so its size is what is left: at 0x7FFE of a 32 KiB
    // memory, 2 bytes fit and 4 are fatal.
    if (size > memory.size()) memory_range_error("a read past the end of a memory", address, size);
    return load_le_value(memory.data(), size);
}

void bounded_write(std::span<uint8_t> memory, uint32_t address, uint32_t size, uint64_t value) {
    if (size > memory.size()) memory_range_error("a write past the end of a memory", address, size);
    std::memcpy(memory.data(), &value, size);
}

void memory_range_error(const char* message, uint32_t address, uint32_t size) {
    fatal("%s (%u bytes at %08X)", message, size, address);
}

}  // namespace ivra::hikaru
