// The calls that a TMP90PH44 makes to its board.
#pragma once

#include <cstdint>

namespace ivra {

class Tmp90ph44Board {
public:
    virtual ~Tmp90ph44Board() = default;

    // Memory outside the chip, at 0x4000 to 0xFDBF.
    virtual uint8_t ext_read(uint16_t address) = 0;
    virtual void ext_write(uint16_t address, uint8_t value) = 0;

    // port_in() returns the levels at a port's pins. port_out() is called when the program writes to a port
    // or sets its directions. Only pins whose bits are set in `direction` are outputs.
    virtual uint8_t port_in(unsigned port) = 0;
    virtual void port_out(unsigned port, uint8_t latch, uint8_t direction) = 0;

    virtual uint8_t analog_in(unsigned channel) = 0;  // channels 0 to 3
    virtual void serial_out(uint8_t byte) = 0;        // called when the byte has been sent
};

}  // namespace ivra
