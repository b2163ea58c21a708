// A machine for testing the TLCS-90. All addresses are RAM, and every write is recorded.
#pragma once

#include <algorithm>
#include <array>
#include <cstdio>
#include <initializer_list>
#include <string>
#include <utility>

#include "machine/chips/tlcs90/tlcs90.h"

namespace ivra {

class Tlcs90Machine : public Tlcs90Bus {
public:
    // The program begins at 0x8000, and the stack grows down from there.
    explicit Tlcs90Machine(std::initializer_list<uint8_t> program = {}) {
        core.regs.pc = core.regs.sp = 0x8000;
        put(0x8000, program);
    }
    Tlcs90Machine(const Tlcs90Machine&) = delete;

    void put(uint16_t address, std::initializer_list<uint8_t> bytes) {
        std::ranges::copy(bytes, &memory[address]);
    }
    uint32_t steps(int count) {
        uint32_t states = 0;
        while (count-- > 0) states += core.step();
        return states;
    }

    uint8_t read(uint16_t address) override {
        ++reads;
        return memory[address];
    }
    void write(uint16_t address, uint8_t value) override {
        char line[16];
        std::snprintf(line, sizeof line, "%04x %02x\n", address, value);
        writes += line;
        memory[address] = value;
    }
    uint16_t acknowledge(bool interrupts_enabled) override {
        return interrupts_enabled ? std::exchange(interrupt, uint16_t{0}) : 0;
    }

    std::array<uint8_t, 0x10000> memory{};
    uint16_t interrupt = 0;  // the handler's address if an interrupt is requested, otherwise 0
    unsigned reads = 0;
    std::string writes;  // a line for each write, such as "7ffe 34\n"
    Tlcs90Core core{*this};
};

}  // namespace ivra
