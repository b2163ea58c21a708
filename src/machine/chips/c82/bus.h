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

    // Reads or writes 1, 2, 4 or 8 bytes as a big-endian number. The address is aligned, and is never on the
    // chip or in memory that is mapped into it. `time` can be earlier than in the last call, since each
    // processor has its own time. But it is always before the board's next change.
    virtual uint64_t read(uint32_t address, unsigned bytes, uint64_t time) = 0;
    virtual void write(uint32_t address, unsigned bytes, uint64_t value, uint64_t time) = 0;

    // Lets the chip skip reads in an idle loop. Only a board that counts reads has to override this. If
    // `times` is 0, returns what read() would return, but does not count as a read. Otherwise, `times` reads
    // have been skipped, and the result is ignored.
    virtual uint64_t read_again(uint32_t address, unsigned bytes, uint64_t time, uint64_t times) {
        return times != 0 ? 0 : read(address, bytes, time);
    }

    // Transfers between the board's memory and a device, which has no address of its own. The device reads or
    // writes the doubleword at `address` in memory. `bytes` has a bit for each byte to be written, and bit 0
    // stands for the first byte.
    virtual void peripheral_read(uint32_t address, uint64_t time) = 0;
    virtual void peripheral_write(uint32_t address, uint8_t bytes, uint64_t time) = 0;

    // Called when an external packet transfer that the board asked for has begun. The board may then ask for
    // the next one.
    virtual void xpt_begun(unsigned number, uint64_t time) = 0;
};

}  // namespace ivra
