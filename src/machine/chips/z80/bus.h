// The calls that a Z80 makes to its board.
#pragma once

#include <cstdint>

namespace ivra {

class Z80Bus {
public:
    virtual ~Z80Bus() = default;

    // Memory. Unused addresses read as 0xFF.
    virtual uint8_t read(uint16_t address) = 0;
    virtual void write(uint16_t address, uint8_t value) = 0;

    // Ports. Their numbers have 16 bits: BC for IN r,(C), and 256 * A + n for IN A,(n).
    virtual uint8_t io_read(uint16_t port) = 0;
    virtual void io_write(uint16_t port, uint8_t value) = 0;

    // Called when an interrupt is accepted. Returns the byte that the device puts on the data bus, or 0xFF.
    virtual uint8_t acknowledge() = 0;
};

}  // namespace ivra
