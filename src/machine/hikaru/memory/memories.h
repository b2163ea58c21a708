// All memories of the Hikaru, which its main board owns and lends to its chips. Their sizes are powers of
// two, so that an address without its upper bits is an index into them.
#pragma once

#include <array>
#include <cstdint>
#include <span>

#include "base/zeroed_memory.h"

namespace ivra::hikaru {

struct Memories {
    using Bytes = ZeroedVector<uint8_t>;
    static constexpr uint32_t kib = 1 << 10, mib = 1 << 20;

    Bytes boot_rom = Bytes(2 * mib);

    Bytes master_ram = Bytes(32 * mib);
    Bytes slave_ram = Bytes(32 * mib);  // the graphics chips read it, too
    Bytes command_ram = Bytes(4 * mib);
    Bytes framebuffer = Bytes(8 * mib);
    std::array<Bytes, 2> texture_ram = {Bytes(4 * mib), Bytes(4 * mib)};
    std::array<Bytes, 2> wave_ram = {Bytes(8 * mib), Bytes(8 * mib)};
    Bytes mie_ram = Bytes(32 * kib);
    std::array<Bytes, 2> onchip = {Bytes(64 * kib), Bytes(64 * kib)};  // registers of the SH-4s

    Bytes backup_ram = Bytes(64 * kib);  // has a battery

    void clear();  // all but the ROM and the backup RAM
};

// The memory's bytes from an address on.
inline std::span<uint8_t> memory_from(std::span<uint8_t> memory, uint32_t address) {
    return memory.subspan(address % memory.size());
}

// Reads or writes 1 to 8 bytes at the start of `memory`, which begins at `address`. An access past the
// memory's end is fatal.
uint64_t bounded_read(std::span<const uint8_t> memory, uint32_t address, uint32_t size);
void bounded_write(std::span<uint8_t> memory, uint32_t address, uint32_t size, uint64_t value);
[[noreturn]] void memory_range_error(const char* message, uint32_t address, uint32_t size);

}  // namespace ivra::hikaru
