// A small machine for tests of the 68020: 64 KB of memory everywhere, and a list of what reaches the bus.
#pragma once

#include <array>
#include <cstdio>
#include <initializer_list>
#include <optional>
#include <string>

#include "base/bytes.h"
#include "machine/chips/m68020/m68020.h"

namespace ivra {

class M68020Machine : public M68020Bus {
public:
    static constexpr uint32_t program_start = 0x1000, stack = 0x8000, handlers = 0x4000;

    // Vector n leads to a handler of its own, at handlers + 16 * n.
    explicit M68020Machine(std::initializer_list<uint16_t> program = {}) {
        put_long(0, stack);
        put_long(4, program_start);
        for (uint32_t vector = 2; vector < 256; ++vector) put_long(4 * vector, handlers + 16 * vector);
        put(program_start, program);
        core.reset();
        core.cycles = 0;
        accesses.clear();
    }
    M68020Machine(const M68020Machine&) = delete;

    void put(uint32_t address, std::initializer_list<uint16_t> words) {
        for (const uint16_t word : words) {
            store_be<uint16_t>(at(address), word);
            address += 2;
        }
    }
    void put_long(uint32_t address, uint32_t value) { store_be<uint32_t>(at(address), value); }
    uint16_t word(uint32_t address) { return load_be<uint16_t>(at(address)); }
    uint32_t longword(uint32_t address) { return load_be<uint32_t>(at(address)); }

    // Gives the cycles that they took. An interrupt and its handler's first instruction are one step.
    uint64_t steps(int count = 1) {
        const uint64_t start = core.cycles;
        while (count-- > 0) core.run(core.cycles + 1);
        return core.cycles - start;
    }

    uint8_t read8(uint32_t address) override { return read<uint8_t>(address); }
    uint16_t read16(uint32_t address) override { return read<uint16_t>(address); }
    uint32_t read32(uint32_t address) override { return read<uint32_t>(address); }
    void write8(uint32_t address, uint8_t value) override { write(address, value); }
    void write16(uint32_t address, uint16_t value) override { write(address, value); }
    void write32(uint32_t address, uint32_t value) override { write(address, value); }
    std::optional<uint8_t> acknowledge(unsigned level) override {
        acknowledged = level;
        return vector;
    }
    void reset() override { ++resets; }
    bool idle() override { return waits; }

    std::array<uint8_t, 0x10004> memory{};
    std::string accesses;  // "r2 001000 4e71\n"
    std::optional<uint8_t> vector;
    unsigned acknowledged = 0, resets = 0;
    bool waits = false;
    M68020Core core{*this};

private:
    uint8_t* at(uint32_t address) { return &memory[address & 0xFFFF]; }

    template <class T>
    T read(uint32_t address) {
        const T value = load_be<T>(at(address));
        note('r', address, value);
        return value;
    }
    template <class T>
    void write(uint32_t address, T value) {
        store_be<T>(at(address), value);
        note('w', address, value);
    }
    template <class T>
    void note(char kind, uint32_t address, T value) {
        char line[32];
        std::snprintf(line, sizeof line, "%c%zu %06x %0*x\n", kind, sizeof value, address,
                      static_cast<int>(2 * sizeof value), unsigned{value});
        accesses += line;
    }
};

}  // namespace ivra
