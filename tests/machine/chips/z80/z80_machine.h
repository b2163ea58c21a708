// A machine for testing the Z80. All addresses are RAM, and every bus access is recorded.
#pragma once

#include <array>
#include <cstdio>
#include <initializer_list>
#include <string>

#include "machine/chips/z80/z80.h"

namespace ivra {

class Z80Machine : public Z80Bus {
public:
    // The program begins at 0x8000, and the stack grows down from there.
    explicit Z80Machine(std::initializer_list<uint8_t> program = {}) {
        core.regs.pc = core.regs.sp = 0x8000;
        put(0x8000, program);
    }
    Z80Machine(const Z80Machine&) = delete;

    void put(uint16_t address, std::initializer_list<uint8_t> bytes) {
        for (const uint8_t byte : bytes) memory[address++] = byte;
    }
    uint32_t steps(int count) {
        uint32_t cycles = 0;
        while (count-- > 0) cycles += core.step();
        return cycles;
    }

    uint8_t read(uint16_t address) override { return note('r', address, memory[address]); }
    void write(uint16_t address, uint8_t value) override { memory[address] = note('w', address, value); }
    uint8_t io_read(uint16_t port) override { return note('i', port, port_value); }
    void io_write(uint16_t port, uint8_t value) override { note('o', port, value); }
    uint8_t acknowledge() override { return vector; }

    static std::string access(char kind, uint16_t address, uint8_t value) {
        char line[16];
        std::snprintf(line, sizeof line, "%c %04x %02x\n", kind, address, value);
        return line;
    }

    std::array<uint8_t, 0x10000> memory{};
    uint8_t port_value = 0;
    uint8_t vector = 0xFF;
    std::string accesses;  // a line for each access, such as "r 8000 3e\n"
    Z80Core core{*this};

private:
    uint8_t note(char kind, uint16_t address, uint8_t value) {
        accesses += access(kind, address, value);
        return value;
    }
};

}  // namespace ivra
