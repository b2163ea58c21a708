// The interface between an SH-4 and its board. Addresses are physical, from 0 to 0x1FFFFFFF.
#pragma once

#include <cstdint>
#include <optional>
#include <span>

namespace ivra {

class Sh4Bus {
public:
    virtual ~Sh4Bus() = default;

    // For devices, and for memory that the board hasn't mapped into the core. `size` is 1, 2, 4 or 8 bytes,
    // and values are little-endian. Empty or false if nothing answers at the address.
    virtual std::optional<uint64_t> read(uint32_t address, uint32_t size) = 0;
    virtual bool write(uint32_t address, uint32_t size, uint64_t value) = 0;

    // Called after an access that nothing answered. `address` is the program's address, not the physical one.
    virtual void report_unhandled(bool write, uint32_t address, uint32_t size, uint64_t value) = 0;

    // Memory from an address on, for the DMA controller, which uses read() and write() if a span is empty.
    virtual std::span<const uint8_t> read_span(uint32_t) { return {}; }
    virtual std::span<uint8_t> write_span(uint32_t) { return {}; }
    // Called after a write to a span. The board must then call Sh4Core::memory_changed() for every core that
    // may run code from this memory.
    virtual void written(uint32_t /*address*/, size_t /*bytes*/) {}

    // The 16 pins of port A.
    virtual uint16_t port_read() { return 0; }
    virtual void port_write(uint16_t) {}

    // Called when the program reaches the address that the board has set with Sh4Core::set_hook().
    virtual void at_hook() {}
};

}  // namespace ivra
