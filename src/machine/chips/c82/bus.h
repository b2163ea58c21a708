// What a TMS320C82 calls on its board. Times are cycles of the chip.
#pragma once

#include <cstdint>

namespace ivra {

class C82Bus {
public:
    virtual ~C82Bus() = default;

    // Brings the board to a time, which never goes back, and gives the next one at which it changes by itself
    // (or all ones). Until then its answers depend only on what is done to it.
    virtual uint64_t advance(uint64_t time) = 0;

    // Big-endian values of 1, 2, 4 or 8 bytes, at aligned addresses that are neither on the chip nor mapped
    // into it. The time is that of the processor that asks. It lies before the next change, but between
    // processors it goes back.
    virtual uint64_t read(uint32_t address, unsigned bytes, uint64_t time) = 0;
    virtual void write(uint32_t address, unsigned bytes, uint64_t value, uint64_t time) = 0;

    // The same for a processor that only waits: all of its reads in a row that were left out. 0 asks what
    // they would give. Only a board that counts reads has to make a difference.
    virtual uint64_t read_again(uint32_t address, unsigned bytes, uint64_t time, uint64_t times) {
        return times != 0 ? 0 : read(address, bytes, time);
    }

    // Transfers between memory and a device that has no address: it takes the doubleword at an address, or
    // gives those bytes of it whose bits are set, bit 0 for the first.
    virtual void peripheral_read(uint32_t address, uint64_t time) = 0;
    virtual void peripheral_write(uint32_t address, uint8_t bytes, uint64_t time) = 0;

    // An external packet transfer that the board asked for has begun, so it may ask again.
    virtual void xpt_begun(unsigned number, uint64_t time) = 0;
};

}  // namespace ivra
