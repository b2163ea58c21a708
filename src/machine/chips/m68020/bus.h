// The calls that a 68020 makes to its board.
#pragma once

#include <cstdint>
#include <optional>

namespace ivra {

class M68020Bus {
public:
    virtual ~M68020Bus() = default;

    // Addresses have 24 bits. Every access is aligned, because the core splits unaligned words and longs.
    virtual uint8_t read8(uint32_t address) = 0;
    virtual uint16_t read16(uint32_t address) = 0;
    virtual uint32_t read32(uint32_t address) = 0;
    virtual void write8(uint32_t address, uint8_t value) = 0;
    virtual void write16(uint32_t address, uint16_t value) = 0;
    virtual void write32(uint32_t address, uint32_t value) = 0;

    // Called when an interrupt is accepted. Returns its vector number, or empty for the level's autovector.
    virtual std::optional<uint8_t> acknowledge(unsigned /*level*/) { return {}; }

    // Called by the RESET instruction.
    virtual void reset() {}

    // Called when the program reaches the core's idle address. True if the program is waiting there for an
    // interrupt or another chip.
    virtual bool idle() { return false; }
};

}  // namespace ivra
