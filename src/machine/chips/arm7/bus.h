// An ARM7 accesses its board through this class. Only the RAM from Arm7Core::map_ram() is accessed directly.
#pragma once

#include <cstdint>

namespace ivra {

class Arm7Bus {
public:
    virtual ~Arm7Bus() = default;

    // Addresses are aligned. Reads return all ones if nothing answers. During Arm7Core::run(), the state of a
    // device may only change through the ARM7's own accesses.
    virtual uint8_t read8(uint32_t address) = 0;
    virtual uint16_t read16(uint32_t address) = 0;
    virtual uint32_t read32(uint32_t address) = 0;
    virtual void write8(uint32_t address, uint8_t value) = 0;
    virtual void write16(uint32_t address, uint16_t value) = 0;
    virtual void write32(uint32_t address, uint32_t value) = 0;

    // Reads 1 to 8 bytes, little-endian, from a device or from RAM, without side effects.
    virtual uint64_t peek(uint32_t address, uint32_t bytes) = 0;
};

}  // namespace ivra
