// A small machine for tests of the ARM7. Its 64 KiB of RAM repeat below 0x100000. Accesses to all other
// addresses are recorded in `accesses`.
#pragma once

#include <cstdio>
#include <initializer_list>
#include <string>
#include <vector>

#include "machine/chips/arm7/arm7.h"

namespace ivra {

class Arm7Machine : public Arm7Bus {
public:
    // The program starts at 0x1000, in the same mode as after a reset.
    explicit Arm7Machine(std::initializer_list<uint32_t> program = {}) {
        core.map_ram(ram, 0x100000);
        core.regs.jump(0x1000);
        put(0x1000, program);
    }
    Arm7Machine(const Arm7Machine&) = delete;

    void put(uint32_t address, std::initializer_list<uint32_t> words) {
        for (const uint32_t word : words) {
            store_le<uint32_t>(&ram[address], word);
            address += 4;
        }
    }
    uint32_t word(uint32_t address) const { return load_le<uint32_t>(&ram[address]); }

    uint8_t read8(uint32_t address) override { return static_cast<uint8_t>(note('r', address, 1, device)); }
    uint16_t read16(uint32_t address) override {
        return static_cast<uint16_t>(note('r', address, 2, device));
    }
    uint32_t read32(uint32_t address) override { return note('r', address, 4, device); }
    void write8(uint32_t address, uint8_t value) override { note('w', address, 1, value); }
    void write16(uint32_t address, uint16_t value) override { note('w', address, 2, value); }
    void write32(uint32_t address, uint32_t value) override {
        note('w', address, 4, value);
        if (address == fiq_register) core.set_fiq(value != 0);
    }
    uint64_t peek(uint32_t, uint32_t) override { return device; }

    static constexpr uint32_t fiq_register = 0x800000;
    std::vector<uint8_t> ram = std::vector<uint8_t>(0x10000);
    uint32_t device = 0xFFFFFFFF;  // the value of every read outside RAM
    std::string accesses;          // a line for each access outside RAM, such as "r 800000 4 ffffffff\n"
    Arm7Core core{*this};

private:
    uint32_t note(char kind, uint32_t address, int bytes, uint32_t value) {
        char line[32];
        std::snprintf(line, sizeof line, "%c %x %d %x\n", kind, address, bytes, value);
        accesses += line;
        return value;
    }
};

}  // namespace ivra
