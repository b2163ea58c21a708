// The calls that a TMS320C82 makes to its board. Times are in cycles of the chip.
#pragma once

#include <cstdint>

namespace ivra {

class C82Bus {
public:
    virtual ~C82Bus() = default;

    // Runs the board until `time`, which never goes backwards. Returns the time when the board will next
    // change by itself, or C82::never. Until then, only the chip's accesses can change what the board
    // returns.
    virtual uint64_t advance(uint64_t time) = 0;

    // Reads or writes 1, 2, 4 or 8 bytes as a big-endian number. `address` is aligned, and lies outside the
    // chip's RAM and the mapped memory. Each processor has its own time, so `time` can be earlier than in the
    // last call. But `time` is always before the time that advance() has returned.
    virtual uint64_t read(uint32_t address, unsigned bytes, uint64_t time) = 0;
    virtual void write(uint32_t address, unsigned bytes, uint64_t value, uint64_t time) = 0;

    // Replaces read() while the chip skips an idle loop. `times` is the number of skipped reads, and the
    // result is ignored. But if `times` is 0, returns what read() would return, and doesn't count as a read.
    // Only a board that counts reads has to override this.
    virtual uint64_t read_again(uint32_t address, unsigned bytes, uint64_t time, uint64_t times) {
        return times != 0 ? 0 : read(address, bytes, time);
    }

    // Lets a device of the board read or write the doubleword at `address` in the board's memory. The board
    // has to move the data itself. `bytes` has a bit for each byte to write. Bit 0 stands for the first byte.
    virtual void peripheral_read(uint32_t address, uint64_t time) = 0;
    virtual void peripheral_write(uint32_t address, uint8_t bytes, uint64_t time) = 0;

    // Called when the external packet transfer that the board requested has begun. The board can now request
    // the next transfer.
    virtual void xpt_begun(unsigned number, uint64_t time) = 0;
};

}  // namespace ivra
