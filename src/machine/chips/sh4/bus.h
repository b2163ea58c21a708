// The calls that an SH-4 makes to its board. Addresses are physical: 29 bits, 0 to 0x1FFFFFFF.
#pragma once

#include <cstdint>
#include <optional>
#include <span>

namespace ivra {

class Sh4Bus {
public:
    virtual ~Sh4Bus() = default;

    // Accesses of 1, 2, 4 or 8 bytes, little-endian, to devices and to anything else that the board did not
    // map into the core. If nothing answers at the address, read() returns empty and write() false.
    virtual std::optional<uint64_t> read(uint32_t address, uint32_t size) = 0;
    virtual bool write(uint32_t address, uint32_t size, uint64_t value) = 0;

    // Called for an access that nothing answered, with the address as the program gave it. The board logs
    // each such access once.
    virtual void report_unhandled(bool write, uint32_t address, uint32_t size, uint64_t value) = 0;

    // These functions let the DMA controller access memory directly. They return the memory from an address
    // on, or an empty span if there is none. After writing to this memory, the controller calls written().
    // The board must then call Sh4Core::memory_changed() for every core that may run code from there.
    virtual std::span<const uint8_t> read_span(uint32_t) { return {}; }
    virtual std::span<uint8_t> write_span(uint32_t) { return {}; }
    virtual void written(uint32_t /*address*/, size_t /*bytes*/) {}

    // The 16 pins of port A.
    virtual uint16_t port_read() { return 0; }
    virtual void port_write(uint16_t) {}

    // Called when the program reaches the address that the board has set with Sh4Core::set_hook().
    virtual void at_hook() {}
};

}  // namespace ivra
