// The calls that an ADSP-2115 makes to its board. Addresses have 14 bits.
#pragma once

#include <cstdint>

namespace ivra {

class Adsp2115Bus {
public:
    virtual ~Adsp2115Bus() = default;

    // Memory outside the chip. Program memory has words of 24 bits.
    virtual uint16_t read_data(uint16_t address) = 0;
    virtual void write_data(uint16_t address, uint16_t value) = 0;
    virtual uint32_t read_program(uint16_t address) = 0;
    virtual void write_program(uint16_t address, uint32_t value) = 0;

    // Called after the program has written one of the 32 control registers.
    virtual void control_written(unsigned number, uint16_t value) = 0;

    // Called when the program writes the TX register of serial port 0 or 1, or reads its RX register.
    virtual void autobuffer(unsigned port, uint16_t value) = 0;
    virtual uint16_t receive(unsigned port) = 0;

    // Called when the program reaches the core's idle address. True if the program is waiting there for an
    // interrupt or another chip.
    virtual bool idle() { return false; }
};

}  // namespace ivra
