// The calls that a TMS32031 makes to its board.
#pragma once

#include <cstdint>

namespace ivra {

class Tms32031Bus {
public:
    virtual ~Tms32031Bus() = default;

    // Called for words outside the chip. Addresses have 24 bits. The core reads the ROM passed to
    // Tms32031::map_rom() without calling read().
    virtual uint32_t read(uint32_t address) = 0;
    virtual void write(uint32_t address, uint32_t value) = 0;

    // The IACK instruction calls this. Programs use IACK to end a list of polygons. After the call, the core
    // reads from `address`.
    virtual void end_list(uint32_t address) = 0;
};

}  // namespace ivra
