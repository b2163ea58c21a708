// The calls that a TLCS-90 makes to the chip around it.
#pragma once

#include <cstdint>

namespace ivra {

class Tlcs90Bus {
public:
    virtual ~Tlcs90Bus() = default;

    virtual uint8_t read(uint16_t address) = 0;
    virtual void write(uint16_t address, uint8_t value) = 0;

    // Called before every step. Returns the address of the interrupt handler that has to run now, or 0.
    virtual uint16_t acknowledge(bool interrupts_enabled) = 0;
};

}  // namespace ivra
