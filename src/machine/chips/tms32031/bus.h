// The calls that a TMS32031 makes to its board.
#pragma once

#include <cstdint>

namespace ivra {

class Tms32031Bus {
public:
    virtual ~Tms32031Bus() = default;

    // Called for words outside the chip. Addresses have 24 bits.
    virtual uint32_t read(uint32_t address) = 0;  // not called for ROM passed to Tms32031::map_rom()
    virtual void write(uint32_t address, uint32_t value) = 0;

    // Programs end a list of polygons with the IACK instruction, which calls this and then reads `address`.
    virtual void end_list(uint32_t address) = 0;
};

}  // namespace ivra
