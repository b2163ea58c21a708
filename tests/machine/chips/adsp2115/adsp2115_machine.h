// An ADSP-2115 on a small board that logs the accesses to its bus.
#pragma once

#include <algorithm>
#include <cstdio>
#include <initializer_list>
#include <string>

#include "machine/chips/adsp2115/adsp2115.h"

namespace ivra {

class Adsp2115Machine : public Adsp2115Bus {
public:
    explicit Adsp2115Machine(std::initializer_list<uint32_t> program = {}) { put(0, program); }
    Adsp2115Machine(const Adsp2115Machine&) = delete;

    void put(uint16_t address, std::initializer_list<uint32_t> words) {
        std::ranges::copy(words, &core.program[address]);
    }
    // Runs one instruction at address 0x300.
    void execute(uint32_t word) {
        core.regs.pc = 0x300;
        core.program[0x300] = word;
        core.run(1);
    }
    uint16_t& r(adsp2115::Register number) { return core.regs.bank.r[number]; }
    uint8_t& astat() { return core.regs.status.astat; }

    uint16_t read_data(uint16_t address) override { return note("r", address, device); }
    void write_data(uint16_t address, uint16_t value) override { note("w", address, value); }
    uint32_t read_program(uint16_t address) override { return note("pr", address, device); }
    void write_program(uint16_t address, uint32_t value) override { note("pw", address, value); }
    void control_written(unsigned number, uint16_t value) override { note("control", number, value); }
    void autobuffer(unsigned port, uint16_t value) override { note("tx", port, value); }
    uint16_t receive(unsigned port) override { return note("rx", port, device); }

    uint16_t device = 0;   // the value of every read outside the chip
    std::string accesses;  // "w 2000 1f\n": a write of 0x1F to 0x2000
    Adsp2115 core{*this};

private:
    uint16_t note(const char* kind, unsigned address, uint32_t value) {
        char line[32];
        std::snprintf(line, sizeof line, "%s %x %x\n", kind, address, value);
        accesses += line;
        return static_cast<uint16_t>(value);
    }
};

}  // namespace ivra
