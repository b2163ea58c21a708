// The wave RAM as the AICA sees it. Addresses wrap at 2 or 8 MiB.
#pragma once

#include <cstdint>

#include "base/bytes.h"

namespace ivra {

struct WaveMemory {
    uint8_t* bytes;
    uint32_t mask;

    uint8_t read8(uint32_t address) const { return bytes[address & mask]; }
    // The address of a 16-bit value must be even.
    uint16_t read16(uint32_t address) const { return load_le<uint16_t>(bytes + (address & mask)); }
    void write16(uint32_t address, uint16_t value) const {
        store_le<uint16_t>(bytes + (address & mask), value);
    }
};

}  // namespace ivra
