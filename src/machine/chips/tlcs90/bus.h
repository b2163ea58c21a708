// What a TLCS-90 calls on the chip around it.
#pragma once

#include <cstdint>

namespace ivra {

class Tlcs90Bus {
public:
    virtual ~Tlcs90Bus() = default;

    virtual uint8_t read(uint16_t address) = 0;
    virtual void write(uint16_t address, uint8_t value) = 0;

    // Asked before every step: the address of the interrupt's handler that is to run now, 0 for none.
    virtual uint16_t acknowledge(bool interrupts_enabled) = 0;
};

}  // namespace ivra
