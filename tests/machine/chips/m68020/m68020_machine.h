// A small machine for tests of the 68020: 64 KB of memory, repeated at all addresses, and a list of accesses.
#pragma once

#include <array>
#include <cstdio>
#include <optional>
#include <string>
#include <vector>

#include "base/bytes.h"
#include "machine/chips/m68020/m68020.h"

namespace ivra {

using Words = std::vector<uint16_t>;

// The machine is the core's bus and also its owner: step() on the core calls back into the read
// and write functions below, which all end in `memory`. Tests change registers through `core.regs`
// and can derive from this class to react to an access.
class M68020Machine : public M68020Bus {
public:
    static constexpr uint32_t program_start = 0x1000, operands = 0x2000, stack = 0x8000;
    // The handlers are 16 bytes apart. Vector 28 has its handler at 0x41C0, and the last one, 255,
    // at 0x4FF0, so they lie clear of the program, the operands and the stack.
    static constexpr uint32_t handler(unsigned vector) { return 0x4000 + 16 * vector; }

    // Every vector has a handler of its own.
    explicit M68020Machine(const Words& program = {}) {
        // At reset, a 68020 loads its stack pointer from longword 0 and its program counter from
        // longword 4. Both must be in memory before core.reset(), and the loop for the handlers
        // therefore starts at 2.
        put_long(0, stack);
        put_long(4, program_start);
        for (uint32_t number = 2; number < 256; ++number) {
            put_long(4 * number, handler(number));
            put(handler(number), {0x4E71});  // nop
        }
        put(program_start, program);
        core.reset();
    }
    M68020Machine(const M68020Machine&) = delete;

    void put(uint32_t address, const Words& words) {
        for (const uint16_t word : words) {
            store_be<uint16_t>(at(address), word);
            address += 2;
        }
    }
    void put_long(uint32_t address, uint32_t value) { store_be<uint32_t>(at(address), value); }
    uint16_t word(uint32_t address) { return load_be<uint16_t>(at(address)); }
    uint32_t longword(uint32_t address) { return load_be<uint32_t>(at(address)); }

    // Returns the cycles that the steps took. An interrupt and its handler's first instruction are one step.
    uint64_t steps(int count = 1) {
        // A difference is needed because the reset in the constructor has already advanced the
        // counter.
        const uint64_t start = core.cycles;
        while (count-- > 0) core.step();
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
    bool idle() override {
        ++idle_visits;
        return waits;
    }

    // The 4 extra bytes let a longword that starts at 0xFFFF end inside the array. Such a longword
    // doesn't wrap around to address 0.
    std::array<uint8_t, 0x10004> memory{};
    std::string accesses;  // "r2 001000 4e71\n"; stays empty unless lists_accesses is set
    bool lists_accesses = false;
    // While this is empty, the core takes the autovector of the level, which is 24 + level.
    std::optional<uint8_t> vector;
    unsigned acknowledged = 0, resets = 0, idle_visits = 0;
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
        if (!lists_accesses) return;
        char line[32];
        // The longest line has 21 characters, for an eight-digit address and a longword, so it
        // fits. The value gets two digits for each of its bytes.
        std::snprintf(line, sizeof line, "%c%zu %06x %0*x\n", kind, sizeof value, address,
                      static_cast<int>(2 * sizeof value), unsigned{value});
        accesses += line;
    }
};

}  // namespace ivra
