// The calls that a TMS320C82 makes to its board. Times are in cycles of the chip.
#pragma once

#include <cstdint>

namespace ivra {

class C82Bus {
public:
    virtual ~C82Bus() = default;

    // Runs the board until `time`, which never goes backwards. Returns the time when the board will next
    // change by itself, or C82::never. Before that time, the board may only change when the chip accesses it.
    virtual uint64_t advance(uint64_t time) = 0;

    // Reads or writes 1, 2, 4 or 8 bytes as a big-endian number. `address` is aligned, and lies outside the
    // chip's RAM and the mapped memory. Each processor has its own time, so `time` can be earlier than in the
    // previous call. But `time` is always before the time that advance() last returned.
    virtual uint64_t read(uint32_t address, unsigned bytes, uint64_t time) = 0;
    virtual void write(uint32_t address, unsigned bytes, uint64_t value, uint64_t time) = 0;

    // Called instead of read() while the chip skips an idle loop:
    //
    //     times > 0   tells the board that `times` reads were skipped; the result is ignored
    //     times == 0  returns what read() would return, but doesn't count as a read
    //
    // Only a board that counts reads has to override this.
    virtual uint64_t read_again(uint32_t address, unsigned bytes, uint64_t time, uint64_t times) {
        return times != 0 ? 0 : read(address, bytes, time);
    }

    // Asks the board to copy a doubleword between its memory and a device:
    //
    //     peripheral_read()   copies the doubleword at `address` to the device
    //     peripheral_write()  copies a doubleword from the device to `address`
    //
    // `bytes` has a bit for each byte to write. Bit 0 stands for the first byte.
    virtual void peripheral_read(uint32_t address, uint64_t time) = 0;
    virtual void peripheral_write(uint32_t address, uint8_t bytes, uint64_t time) = 0;

    // Tells the board that its external packet transfer has begun. The board can now request the next
    // transfer.
    virtual void xpt_begun(unsigned number, uint64_t time) = 0;
};

}  // namespace ivra
