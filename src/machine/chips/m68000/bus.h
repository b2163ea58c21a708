// The calls that a 68000 makes to its board.
#pragma once

#include <cstdint>
#include <optional>

namespace ivra {

// What an access is for. The processor signals this with each address.
enum class M68000FunctionCode : uint8_t {
    UserData = 1,
    UserProgram = 2,
    SupervisorData = 5,
    SupervisorProgram = 6,
};

class M68000Bus {
public:
    virtual ~M68000Bus() = default;

    // Addresses have 24 bits. Words are always at even addresses. A long is read or written as two words.
    virtual uint16_t read16(uint32_t address, M68000FunctionCode code) = 0;
    virtual uint8_t read8(uint32_t address, M68000FunctionCode code) = 0;
    virtual void write16(uint32_t address, uint16_t value, M68000FunctionCode code) = 0;
    virtual void write8(uint32_t address, uint8_t value, M68000FunctionCode code) = 0;

    // Called when an interrupt is accepted. Returns its vector number, or empty for the level's autovector.
    virtual std::optional<uint8_t> acknowledge(unsigned /*level*/) { return {}; }

    // Called by the RESET instruction.
    virtual void reset() {}

    // Called when the program reaches the core's idle address. True if the program is waiting there for an
    // interrupt or another chip.
    virtual bool idle() { return false; }
};

}  // namespace ivra
