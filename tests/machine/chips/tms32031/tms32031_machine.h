// A TMS32031 with a program in ROM. Accesses to memory outside the chip and the ROM are recorded.
#pragma once

#include <cstdio>
#include <cstring>
#include <initializer_list>
#include <string>
#include <vector>

#include "machine/chips/tms32031/tms32031.h"

namespace ivra {

class Tms32031Machine : public Tms32031Bus {
public:
    static constexpr uint32_t program_address = 0x400000;
    static constexpr uint32_t ram = 0x809800, stack = 0x809F00;  // addresses in the chip's RAM
    // The vectors in the boot ROM point to these handlers.
    static constexpr uint32_t handler(unsigned vector) { return program_address + 0x100 * vector; }

    explicit Tms32031Machine(std::initializer_list<uint32_t> program = {}) : core(*this, boot_rom()) {
        core.map_rom(program_address, rom);
        put(program_address, program);
        core.regs.r[tms32031::reg_sp] = stack;
    }
    Tms32031Machine(const Tms32031Machine&) = delete;

    void put(uint32_t address, std::initializer_list<uint32_t> words) {
        for (const uint32_t word : words) rom[address++ - program_address] = word;
    }
    // Returns the cycles that passed.
    uint64_t run(uint64_t cycles) {
        const uint64_t start = core.cycles();
        core.run_until(start + cycles);
        return core.cycles() - start;
    }
    uint32_t& r(unsigned number) { return core.regs.r[number]; }

    uint32_t read(uint32_t address) override {
        note('r', address, device);
        return device;
    }
    void write(uint32_t address, uint32_t value) override { note('w', address, value); }
    void end_list(uint32_t address) override { note('e', address, 0); }

    std::vector<uint32_t> rom = std::vector<uint32_t>(0x5000);
    uint32_t device = 0;   // every read outside the chip and the ROM returns this value
    std::string accesses;  // a line for each access, such as "w c00000 1f\n"
    Tms32031 core;

private:
    static std::vector<uint8_t> boot_rom() {
        std::vector<uint32_t> vectors(0x40);
        for (unsigned vector = 0; vector < vectors.size(); ++vector) vectors[vector] = handler(vector);
        std::vector<uint8_t> bytes(4 * vectors.size());
        std::memcpy(bytes.data(), vectors.data(), bytes.size());
        return bytes;
    }
    void note(char kind, uint32_t address, uint32_t value) {
        char line[32];
        std::snprintf(line, sizeof line, "%c %x %x\n", kind, address, value);
        accesses += line;
    }
};

}  // namespace ivra
