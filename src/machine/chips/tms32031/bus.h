// The calls that a TMS32031 makes to its board.
#pragma once

#include <cstdint>

namespace ivra {

class Tms32031Bus {
public:
    virtual ~Tms32031Bus() = default;

    // Words at 24-bit addresses that are neither on the chip nor in the ROM that the board has mapped.
    virtual uint32_t read(uint32_t address) = 0;
    virtual void write(uint32_t address, uint32_t value) = 0;

    // Called by the IACK instruction. Programs use it to end a list of polygons. The core then reads from the
    // address.
    virtual void end_list(uint32_t address) = 0;
};

}  // namespace ivra
