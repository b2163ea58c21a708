// The calls that a TMS320C82 makes to its board. Times are in cycles of the chip.
#pragma once

#include <cstdint>

namespace ivra {

class C82Bus {
public:
    virtual ~C82Bus() = default;

    // Advances the board to `time`, which never goes backwards. Returns the time at which the board next
    // changes by itself, or all ones if it never does. Until then, only the chip's accesses change what the
    // board returns.
    virtual uint64_t advance(uint64_t time) = 0;

    // Big-endian values of 1, 2, 4 or 8 bytes, at aligned addresses that are neither on the chip nor mapped
    // into it. `time` is the accessing processor's own time. It is always before the board's next change, but
    // may be earlier than another processor's last access.
    virtual uint64_t read(uint32_t address, unsigned bytes, uint64_t time) = 0;
    virtual void write(uint32_t address, unsigned bytes, uint64_t value, uint64_t time) = 0;

    // If `times` is 0, returns the value that read() would return, but does not count as a read. Otherwise,
    // reports that `times` reads were skipped in an idle loop; the result then means nothing. Only a board
    // that counts reads has to override this.
    virtual uint64_t read_again(uint32_t address, unsigned bytes, uint64_t time, uint64_t times) {
        return times != 0 ? 0 : read(address, bytes, time);
    }

    // Transfers between memory and a device without an address. The device reads the doubleword at `address`,
    // or writes only the bytes that `bytes` selects. Bit 0 selects the first byte.
    virtual void peripheral_read(uint32_t address, uint64_t time) = 0;
    virtual void peripheral_write(uint32_t address, uint8_t bytes, uint64_t time) = 0;

    // Called when an external packet transfer that the board asked for has begun. The board may then ask for
    // the next one.
    virtual void xpt_begun(unsigned number, uint64_t time) = 0;
};

}  // namespace ivra
