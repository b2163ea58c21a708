// The interface between an SH-4 and its board. Addresses are physical, from 0 to 0x1FFFFFFF.
#pragma once

#include <cstdint>
#include <optional>
#include <span>

namespace ivra {

class Sh4Bus {
public:
    virtual ~Sh4Bus() = default;

    // These functions access devices, and all memory that the board hasn't mapped into the core. `size` is 1,
    // 2, 4 or 8 bytes, and values are little-endian. If nothing answers at the address, read() returns empty
    // and write() returns false.
    virtual std::optional<uint64_t> read(uint32_t address, uint32_t size) = 0;
    virtual bool write(uint32_t address, uint32_t size, uint64_t value) = 0;

    // Called after an access that nothing answered, so that the board can log it. Here, `address` can be
    // above 0x1FFFFFFF, because it is the address that the program used.
    virtual void report_unhandled(bool write, uint32_t address, uint32_t size, uint64_t value) = 0;

    // These functions let the DMA controller access the board's memory directly. A span starts at the given
    // address. If it is empty, the controller uses read() and write() instead. After writing to a span, the
    // controller calls written(). The board must then call Sh4Core::memory_changed() for every core that may
    // run code from this memory.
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
