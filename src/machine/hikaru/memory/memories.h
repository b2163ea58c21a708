// All memories of the Hikaru. The main board owns them and lends them to its chips. Every size is a power of
// two, so the lower bits of an address are the index into the memory.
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
    Bytes slave_ram = Bytes(32 * mib);  // also read by the graphics chips
    Bytes command_ram = Bytes(4 * mib);
    Bytes framebuffer = Bytes(8 * mib);
    std::array<Bytes, 2> texture_ram = {Bytes(4 * mib), Bytes(4 * mib)};
    std::array<Bytes, 2> wave_ram = {Bytes(8 * mib), Bytes(8 * mib)};
    Bytes mie_ram = Bytes(32 * kib);
    std::array<Bytes, 2> onchip = {Bytes(64 * kib), Bytes(64 * kib)};  // registers of the SH-4s

    Bytes backup_ram = Bytes(64 * kib);  // battery-backed

    void clear();  // clears everything except the ROM and the backup RAM
};

// Returns the part of `memory` from `address` to the end. The upper bits of `address` are ignored.
inline std::span<uint8_t> memory_from(std::span<uint8_t> memory, uint32_t address) {
    return memory.subspan(address % memory.size());
}

// Reads or writes 1 to 8 bytes at the start of `memory`. An access past the end is fatal. `address` is only
// used in the error line.
uint64_t bounded_read(std::span<const uint8_t> memory, uint32_t address, uint32_t size);
void bounded_write(std::span<uint8_t> memory, uint32_t address, uint32_t size, uint64_t value);
[[noreturn]] void memory_range_error(const char* message, uint32_t address, uint32_t size);

}  // namespace ivra::hikaru
